/** Sends complete entries to the farm, which takes or refuses each for itself. What it took never comes twice. */
import type { GuideFailure } from '@contract/herd'
import { newNumber } from '@phone/http'
import { inform } from '@/framework/messages'
import { parsed, type AnswerText, type AnyReply } from '@/framework/requests'
import { ExStorage, ifRoom, read, write } from '@/framework/storage'
import { command, NetWOrk, REPEAT_MS } from './command'
import { keepDraft, readDraft } from './draft'
import { isComplete, isPen, penKinds, sowKinds, type DraftKey, type Entry, type Kind } from './kinds'

interface Sending {
  number: string
  /** The breed of all sows. */
  sowType: string
  entries: Entry[]
}
type Failures = Partial<Record<'failPig' | 'failInfant' | 'failobj', GuideFailure[]>>
type Answer = AnyReply & { data: Failures }

export interface Refused {
  failInfant: GuideFailure[]
  failSowPig: GuideFailure[]
  failOtherPig: GuideFailure[]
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
  kinds: Kind[]
  keys: DraftKey[]
  failure: string
  send: (sending: Sending, heard: (text: AnswerText<Answer>) => void, failed: () => void) => boolean
}
export const sows: Part = {
  name: 'sows',
  kinds: sowKinds,
  keys: ['sowPigData'],
  failure: '添加母猪失败',
  send: ({ number, sowType, entries }, ...callbacks) =>
    NetWOrk.addSowList({ sowType, sowCount: entries.length, sowList: entries }, number, ...callbacks),
}
export const pens: Part = {
  name: 'pens',
  kinds: penKinds,
  keys: ['childCareData', 'fattenData'],
  failure: '添加保育、育肥失败',
  send: ({ number, entries }, ...callbacks) => NetWOrk.addOtherList(entries, number, ...callbacks),
}

const unheard = () => read<Partial<Record<Part['name'], Sending>>>('unheardImport') ?? {}
const remember = ({ name }: Part, sending?: Sending) =>
  void ifRoom(() => write('unheardImport', { ...unheard(), [name]: sending }))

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

/** Takes out of the drafts what the farm has now, and notes why it refused the others. */
function settle({ keys }: Part, sent: Entry[], failures: GuideFailure[]) {
  const reasons = new Map(failures.map(({ index, failMsg }) => [index, failMsg]))
  const drafts = keys.map(key => ({ key, entries: readDraft(key) }))
  const open = drafts.flatMap(({ entries }) =>
    entries.map(entry => ({ entry, text: JSON.stringify(plain(entry)) })),
  )
  const taken = new Set<Entry>()
  const changed: string[] = []
  sent.forEach((entry, index) => {
    const text = JSON.stringify(entry)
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
  const { failPig = [], failInfant = [], failobj = [] } = parsed(text).data
  remember(part)
  settle(part, entries, [...failPig, ...failInfant, ...failobj])
  const refused = { failInfant, failSowPig: failPig, failOtherPig: failobj }
  return { came: 'accepted', count: entries.length, refused }
}

const complete = (kinds: Kind[]) => kinds.flatMap(kind => readDraft(kind.key).filter(isComplete(kind)))

/** Null when there is nothing to send. */
export async function commit(part: Part, kinds: Kind[]): Promise<Outcome | null> {
  const sowType = ExStorage.Get('sowKindType')
  const earlier = unheard()[part.name]
  let number = earlier?.number ?? newNumber()
  const ours = kinds.filter(kind => part.kinds.includes(kind))
  let entries = complete(ours)
  let before: Outcome | null = null

  const sameAs = (sending: Sending) =>
    JSON.stringify([sending.sowType, sending.entries]) === JSON.stringify([sowType, entries.map(plain)])
  if (earlier && !sameAs(earlier)) {
    // An empty list is refused, unless the farm has booked the earlier one: then it repeats its answer.
    const text = await answerTo(part, { ...earlier, entries: [] })
    if (!text) return ended('unanswered')
    const { result } = parsed(text)
    if (result === 1) {
      before = accept(part, earlier, text)
      number = newNumber()
      entries = complete(ours).filter(({ failMsg }) => !failMsg)
    } else if (result !== 0) {
      command.IsSuccess(text)
      return ended('refused')
    }
    if (entries.length) await new Promise(resolve => setTimeout(resolve, REPEAT_MS + 1))
  }
  if (!entries.length) return before

  const sending = { number, sowType, entries: entries.map(plain) }
  remember(part, sending)
  const text = await answerTo(part, sending)
  if (!text) return ended('unanswered')
  if (command.IsSuccess(text) !== 1) return ended('refused')
  const now = accept(part, sending, text)
  return { came: 'accepted', ...together(before ? [before, now] : [now]) }
}
