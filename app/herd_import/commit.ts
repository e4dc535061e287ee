/** Sends complete entries to the farm, which takes or refuses each for itself, and books it once. */
import type { Booked, GuideFailure } from '@contract/herd'
import { newNumber } from '@phone/http'
import { inform } from '@/framework/messages'
import { parsed, type AnswerText, type AnyReply } from '@/framework/requests'
import { ExStorage } from '@/framework/storage'
import { command, NetWOrk } from './command'
import { keepDraft, readDraft } from './draft'
import { isComplete, nameOf, type DraftKey, type Entry, type Kind } from './kinds'

/** A back-end may leave out which entry of the list is meant. */
export type Failure = Omit<GuideFailure, 'index'> & { index?: number }
/** An empty list may also come as an empty text or not at all. */
export type Failures = Failure[] | string | null
interface Result extends Partial<Record<'failPig' | 'failInfant' | 'failobj', Failures>> {
  booked?: Booked
}
type Answer = AnyReply & { data?: Result | null }

export const listOf = (failures: Failures = []): Failure[] =>
  (typeof failures === 'string' ? JSON.parse(failures || '[]') : failures) ?? []

interface Part {
  keys: DraftKey[]
  failure: string
  send: (entries: Entry[], heard: (text: AnswerText<Answer>) => void, failed: () => void) => boolean
}
export const sows: Part = {
  keys: ['sowPigData'],
  failure: '添加母猪失败',
  send: (sowList, ...callbacks) =>
    NetWOrk.addSowList(
      { sowType: ExStorage.Get('sowKindType'), sowCount: sowList.length, sowList },
      ...callbacks,
    ),
}
export const pens: Part = {
  keys: ['childCareData', 'fattenData'],
  failure: '添加保育、育肥失败',
  send: (batchPigs, ...callbacks) => NetWOrk.addOtherList(batchPigs, ...callbacks),
}

/** Null without an answer; a repeated request is dropped and gets none either. */
const answerTo = ({ send, failure }: Part, entries: Entry[]) =>
  new Promise<AnswerText<Answer> | null>(resolve => {
    const failed = () => {
      void command.connectFail(failure)
      resolve(null)
    }
    if (!send(entries, resolve, failed)) resolve(null)
  })

const isSame = (one?: string, other?: string) => one?.split('.')[0] === other?.split('.')[0]

/** Null when there is nothing to send. "refused" is the request as a whole. */
export async function commit(part: Part, kinds: Kind[]) {
  const drafts = part.keys.map(key => ({ key, entries: readDraft(key) }))
  const sent = kinds.flatMap(kind => drafts.flatMap(({ entries }) => entries.filter(isComplete(kind))))
  if (!sent.length) return null
  const sentFirst = sent.filter(({ number }) => !number)
  for (const entry of sentFirst) entry.number = newNumber()
  if (!drafts.every(({ key, entries }) => keepDraft(key, entries))) return { came: 'refused' as const }

  const text = await answerTo(part, sent)
  if (!text) return { came: 'unanswered' as const }
  const isAccepted = command.IsSuccess(text) === 1
  const { msg, data } = parsed(text) ?? {}
  const result: Result = (isAccepted && data) || {}
  const failures = [result.failPig, result.failInfant, result.failobj].flatMap(listOf)
  const changed: string[] = []

  /** By now somebody may have changed it. */
  function isLeft(entry: Entry) {
    const at = sent.findIndex(({ number }) => isSame(number, entry.number))
    if (at < 0) return true
    if (!isAccepted) {
      if (sentFirst.includes(sent[at])) delete entry.number
      return true
    }
    const heard = result.booked?.find(number => isSame(number, entry.number)) ?? sent[at].number
    const isChanged = entry.number !== heard
    const failure = failures.find(({ index, failEarTag }) =>
      index === undefined ? failEarTag === nameOf(sent[at]) : index === at,
    )
    if (failure) {
      delete entry.number
      if (!isChanged) entry.failMsg = failure.failMsg
    } else if (isChanged) changed.push(nameOf(entry))
    return failure !== undefined
  }
  for (const key of part.keys) keepDraft(key, readDraft(key).filter(isLeft))
  if (isAccepted && msg) ExStorage.Set('pensElsewhere', msg)
  if (changed.length) void inform(`${changed.join('、')}已按上次提交的内容录入，后来的修改没有录入`)
  return isAccepted ? { came: 'accepted' as const, count: sent.length, result } : { came: 'refused' as const }
}
