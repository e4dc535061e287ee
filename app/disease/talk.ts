/** What farm and vet say to each other. */
import type { VetMessage } from '@contract/disease'

/** The parts of "2026-06-15 10:00:00" that people need. */
export const dayOf = (time: string) => time.split(' ')[0]
export const hourOf = (time: string) => (time.split(' ')[1] ?? '').slice(0, 5)

const PAUSE = 20
const minuteOf = (time: string) => {
  const [hours, minutes] = hourOf(time).split(':').map(Number)
  return hours * 60 + minutes
}
/** Whether a message comes so long after the one before that it gets a time of its own. */
export const isLater = (time: string, before?: string) =>
  !before || dayOf(time) !== dayOf(before) || Math.abs(minuteOf(time) - minuteOf(before)) > PAUSE

export const By = { Farm: 1, Vet: 2 } as const
export const isSaid = ({ replyStatus }: VetMessage) => replyStatus === By.Farm || replyStatus === By.Vet
