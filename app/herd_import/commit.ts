/** Sends complete entries to the farm, which takes or refuses each for itself. What it took never comes twice. */
import type { GuideFailure } from '@contract/herd'
import { newNumber } from '@phone/http'
import { inform } from '@/framework/messages'
import { parsed, type AnswerText, type AnyReply } from '@/framework/requests'
import { ifRoom, read, write } from '@/framework/storage'
import { answerIn, command, NetWOrk, REPEAT_MS } from './command'
import { keepDraft, readDraft } from './draft'
import { isPen, upToDate, type DraftKey, type Entry } from './kinds'

interface Sending {
  number: string
  /** The breed of all sows. */
  sowType: string
  entries: Entry[]
}
/** A back-end may leave out which entry of the list is meant. */
export type Failure = Omit<GuideFailure, 'index'> & { index?: number }
/** An empty list may also come as an empty text or not at all. */
export type Failures = Failure[] | string | null
type Answer = AnyReply & {
  /** It was booked before, under this number. */
  repeated?: string
  data?: Partial<Record<'failPig' | 'failInfant' | 'failobj', Failures>> | null
}

export const listOf = (failures: Failures = []): Failure[] =>
  (typeof failures === 'string' ? JSON.parse(failures || '[]') : failures) ?? []

export interface Refused {
  failInfant: Failure[]
  failSowPig: Failure[]
  failOtherPig: Failure[]
}
export interface Outcome {
  /** "refused" is the request as a whole. */
  came: 'accepted' | 'refused' | 'unanswered'
  count: number
  refused: Refused
}
export const together = (outcomes: Outcome[]) => ({
  count: outcomes.reduce((sum, { count }) => sum + count, 0),
  refused: {
    failInfant: outcomes.flatMap(({ refused }) => refused.failInfant),
    failSowPig: outcomes.flatMap(({ refused }) => refused.failSowPig),
    failOtherPig: outcomes.flatMap(({ refused }) => refused.failOtherPig),
  },
})
const ended = (came: 'refused' | 'unanswered'): Outcome => ({ came, ...together([]) })

interface Part {
  name: 'sows' | 'pens'
  keys: DraftKey[]
  failure: string
  send: (sending: Sending, heard: (text: AnswerText<Answer>) => void, failed: () => void) => boolean
}
export const sows: Part = {
  name: 'sows',
  keys: ['sowPigData'],
  failure: '添加母猪失败',
  send: ({ number, sowType, entries }, ...callbacks) =>
    NetWOrk.addSowList({ sowType, sowCount: entries.length, sowList: entries }, number, ...callbacks),
}
export const pens: Part = {
  name: 'pens',
  keys: ['childCareData', 'fattenData'],
  failure: '添加保育、育肥失败',
  send: ({ number, entries }, ...callbacks) => NetWOrk.addOtherList(entries, number, ...callbacks),
}

const allUnheard = () => read<Partial<Record<Part['name'], Sending>>>('unheardImport') ?? {}
function unheard({ name }: Part) {
  const sending = allUnheard()[name]
  return sending && { ...sending, entries: sending.entries.map(upToDate) }
}
const remember = ({ name }: Part, sending?: Sending) =>
  void ifRoom(() => write('unheardImport', { ...allUnheard(), [name]: sending }))

/** A request that follows its like sooner is dropped. */
const aMoment = () => new Promise(resolve => setTimeout(resolve, REPEAT_MS + 1))

/** Null without an answer; a repeated request is dropped and gets none either. */
const answerTo = (part: Part, sending: Sending) =>
  new Promise<AnswerText<Answer> | null>(resolve => {
    const failed = () => {
      void command.connectFail(part.failure)
      resolve(null)
    }
    if (!part.send(sending, resolve, failed)) resolve(null)
  })

/** The reason of a refusal is the phone's own note. */
const plain = ({ failMsg: _, ...entry }: Entry) => entry as Entry
const nameOf = (entry: Entry) => (isPen(entry) ? entry.colName : entry.earTag)
const textOf = (entry: Entry) => JSON.stringify(plain(entry))

/** Takes out of the drafts what the farm has now, and notes why it refused the others. */
function settle({ keys }: Part, sent: Entry[], failures: Failure[]) {
  const reasons = new Map(
    failures.map(({ index, failEarTag, failMsg }) => [
      index ?? sent.findIndex(entry => nameOf(entry) === failEarTag),
      failMsg,
    ]),
  )
  const drafts = keys.map(key => ({ key, entries: readDraft(key) }))
  const open = drafts.flatMap(({ entries }) => entries.map(entry => ({ entry, text: textOf(entry) })))
  const taken = new Set<Entry>()
  const changed: string[] = []
  sent.forEach((entry, index) => {
    const text = textOf(entry)
    const same = open.findIndex(one => one.text === text)
    const at = same < 0 ? open.findIndex(one => nameOf(one.entry) === nameOf(entry)) : same
    const reason = reasons.get(index)
    // One that was refused and changed since stands for itself.
    if (at < 0 || (same < 0 && reason !== undefined)) return
    const [{ entry: found }] = open.splice(at, 1)
    if (reason === undefined) taken.add(found)
    else found.failMsg = reason
    if (same < 0) changed.push(nameOf(entry))
  })
  for (const { key, entries } of drafts)
    keepDraft(
      key,
      entries.filter(entry => !taken.has(entry)),
    )
  if (changed.length) void inform(`${changed.join('、')}已按上次提交的内容录入，后来的修改没有录入`)
}

function accept(part: Part, { entries }: Sending, text: AnswerText<Answer>): Outcome {
  const { failPig, failInfant, failobj } = parsed(text).data ?? {}
  const refused = {
    failInfant: listOf(failInfant),
    failSowPig: listOf(failPig),
    failOtherPig: listOf(failobj),
  }
  remember(part)
  settle(part, entries, Object.values(refused).flat())
  return { came: 'accepted', count: entries.length, refused }
}

/** What became of entries that were sent without an answer; null when the farm has none of them. */
export async function hearOut(part: Part): Promise<Outcome | null> {
  const sending = unheard(part)
  if (!sending) return null
  // An empty list is refused, unless the farm has booked the full one: then it repeats its answer.
  const text = await answerTo(part, { ...sending, entries: [] })
  if (!text) return ended('unanswered')
  const { result } = answerIn(text)
  if (result === 1) return accept(part, sending, text)
  if (result === 0) return null
  command.IsSuccess(text)
  return ended('refused')
}

/** Null when there is nothing to send. */
export async function commit(part: Part, sowType: string, shown: Entry[]): Promise<Outcome | null> {
  const entries = shown.map(entry => plain(upToDate(entry)))
  const earlier = unheard(part)
  const isOther =
    earlier && JSON.stringify([earlier.sowType, earlier.entries]) !== JSON.stringify([sowType, entries])
  if (isOther) {
    const before = await hearOut(part)
    if (before) return before.came === 'accepted' ? sendRest(before) : before
    await aMoment()
  }
  if (!entries.length) return null

  const sending = { number: earlier?.number ?? newNumber(), sowType, entries }
  remember(part, sending)
  const text = await answerTo(part, sending)
  if (!text) return ended('unanswered')
  if (command.IsSuccess(text) !== 1) return ended('refused')
  // The earlier ones were still under way, and have come first.
  if (isOther && answerIn(text).repeated) return sendRest(accept(part, earlier, text))
  return accept(part, sending, text)

  async function sendRest(before: Outcome) {
    const left = part.keys.flatMap(key => readDraft(key)).filter(({ failMsg }) => !failMsg)
    const texts = new Set(left.map(textOf))
    const rest = entries.filter(entry => texts.has(textOf(entry)))
    if (!rest.length) return before
    await aMoment()
    const now = await commit(part, sowType, rest)
    return now?.came === 'accepted' ? { ...now, ...together([before, now]) } : now
  }
}
