/** The herd as it is typed in. It stays on the phone, also while the app is closed, until the farm has taken it. */
import { confirm, toast } from '@phone/page'
import { inform } from '@/framework/messages'
import { currentFarm, ExStorage, ifRoom, read, write } from '@/framework/storage'
import type { OwnKey } from '@/framework/stored'
import { isBegun, isOf, isPen, kinds, upToDate, type DraftKey, type Entry, type GuideSow } from './kinds'

const DRAFTS = ['sowPigData', 'childCareData', 'fattenData'] as const
type AnyDraft = DraftKey | 'leftHerd'

export const readDraft = <E extends Entry = Entry>(key: AnyDraft) => (read<E[]>(key) ?? []).map(upToDate)
/** False without room for it, and the user has been told. */
export function keepDraft(key: AnyDraft, entries: Entry[]) {
  const isKept = ifRoom(() => {
    if (entries.length) write(key, entries)
    else ExStorage.Remove(key)
    return true
  })
  if (!isKept) toast('手机存储已满，没有保存，请注销后重新登录')
  return Boolean(isKept)
}
const OF_ONE_PASS = [...DRAFTS, 'sowSetUp', 'allAsked'] as const
export const removeDrafts = () => ExStorage.Remove(...OF_ONE_PASS)
/** Tags are being given to stages. */
export const isSettingUp = () => Boolean(ExStorage.Get('sowSetUp') && ExStorage.Get('sowPigData'))

/** What still has to be sent. Empty pens needn't be, nor ear tags that have no stage when the set-up is done. */
export const unsent = () =>
  DRAFTS.flatMap(key => readDraft(key)).filter(entry =>
    isPen(entry)
      ? kinds.some(kind => isOf(kind)(entry) && isBegun(kind)(entry))
      : entry.sowType || isSettingUp(),
  )

/** What is unfinished or was refused waits aside while more pigs are typed in. */
export function leaveForLater() {
  const breed = ExStorage.Get('sowKindType')
  return keepDraft(
    'leftHerd',
    unsent().map(entry => (isPen(entry) ? entry : { breed, ...entry })),
  )
}
export function takeUpAgain() {
  const left = readDraft('leftHerd')
  // A breed may have been chosen, without a sow.
  ExStorage.Remove('leftHerd', 'sowSetUp')
  for (const key of DRAFTS) {
    const isOfDraft = (entry: Entry) => kinds.some(kind => kind.key === key && isOf(kind)(entry))
    keepDraft(key, [...readDraft(key), ...left.filter(isOfDraft)])
  }
}

/** Asks before typed entries are removed. Those that were sent and got no answer can't be: the farm may have them. */
export async function mayRemove(entries: Entry[]) {
  if (!entries.length) return true
  if (entries.some(({ number }) => number)) {
    await inform('上次提交后没有收到回复，可能已经录入。请先再提交一次，不会重复录入')
    return false
  }
  const pens = entries.filter(isPen).length
  const sows = entries.length - pens
  const gone = [...(sows ? [`${sows}头母猪`] : []), ...(pens ? [`${pens}栏猪`] : [])].join('和')
  return (await confirm('提示', `还没有提交的${gone}将被删除，确定吗？`, ['删除', '取消'])) === 0
}

const OF_ONE_PERSON = [...OF_ONE_PASS, 'leftHerd', 'sowKindType'] as const
/** Several people may use one phone. Each finds his own herd, also when he has joined another farm meanwhile. */
export function takeOutDrafts() {
  const person = `account ${ExStorage.Get('lastUser')}`
  type Kept = Partial<Record<OwnKey, string>>
  const { owner = person, others = {} } =
    read<{ owner: string; others: Record<string, Kept> }>('draftFarms') ?? {}
  // They once were their farm's.
  const farm = String(currentFarm()?.curPigfarmId)
  if (owner !== person && owner !== farm) {
    others[owner] = Object.fromEntries(OF_ONE_PERSON.map(key => [key, ExStorage.Get(key)]))
    ExStorage.Remove(...OF_ONE_PERSON)
    const own = person in others ? person : farm
    for (const key of OF_ONE_PERSON) if (others[own]?.[key]) ExStorage.Set(key, others[own][key])
    delete others[own]
  }
  write('draftFarms', { owner: person, others })
}

export const sowComm = {
  isContainMilstone: (stage: number, sows: GuideSow[]) => sows.some(({ sowType }) => sowType === stage),
}
