import { fix } from '@/framework/inputs'
import { formatDate } from '@/framework/dates'

/** YYYY-MM-DD HH:mm:ss on the phone's own clock. */
export function momentText(ms: number) {
  const at = new Date(ms)
  const time = [at.getHours(), at.getMinutes(), at.getSeconds()].map(part => fix(part, 2))
  return `${formatDate(at)} ${time.join(':')}`
}
