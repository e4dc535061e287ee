/** The herd as it is typed in. It stays on the phone, also while the app is closed, until the farm has taken it. */
import { toast } from '@phone/page'
import { currentFarm, ExStorage, ifRoom, read, write } from '@/framework/storage'
import {
  isBegun,
  isComplete,
  kinds,
  sowKinds,
  upToDate,
  type DraftKey,
  type Entry,
  type GuideSow,
} from './kinds'

const DRAFTS = ['sowPigData', 'childCareData', 'fattenData'] as const

export const readDraft = <E extends Entry = Entry>(key: DraftKey) => (read<E[]>(key) ?? []).map(upToDate)
/** False without room for it, and the user has been told. */
export function keepDraft(key: DraftKey, entries: Entry[]) {
  const isKept = ifRoom(() => {
    if (entries.length) write(key, entries)
    else ExStorage.Remove(key)
    return true
  })
  if (!isKept) toast('手机存储已满，没有保存，请注销后重新登录')
  return Boolean(isKept)
}
/** What was sent without an answer stays known, as the same herd may be entered anew. */
const OF_ONE_FARM = [...DRAFTS, 'isRest', 'sowKindType', 'unheardImport'] as const
export const removeDrafts = () => ExStorage.Remove(...DRAFTS, 'isRest')

/** A herd is offered again once an entry is complete, and what is left of one sent in part as far as it was typed in. */
export function hasUnsent() {
  const isOffered = ExStorage.Get('isRest') ? isBegun : isComplete
  return kinds.some(kind => readDraft(kind.key).some(isOffered(kind)))
}

/** Several farms may be looked after on one phone. Each finds the drafts of its own herd. */
export function takeOutDrafts() {
  const farm = String(currentFarm()?.curPigfarmId ?? '')
  const { owner = farm, others = {} } =
    read<{ owner: string; others: Record<string, Record<string, string>> }>('draftFarms') ?? {}
  if (owner !== farm) {
    others[owner] = Object.fromEntries(OF_ONE_FARM.map(key => [key, ExStorage.Get(key)]))
    ExStorage.Remove(...OF_ONE_FARM)
    for (const key of OF_ONE_FARM) if (others[farm]?.[key]) ExStorage.Set(key, others[farm][key])
    delete others[farm]
  }
  write('draftFarms', { owner: farm, others })
}

export const sowComm = {
  isContainMilstone: (stage: number, sows: GuideSow[]) => sows.some(({ sowType }) => sowType === stage),
}
/** The page that asks next: that of the first stage with sows after the given one, then the pens. */
export function pageAfter(sows: GuideSow[], stage = 0) {
  const next = sowKinds.find(({ code }) => code > stage && sowComm.isContainMilstone(code, sows))
  return next?.window ?? 'childcarePig'
}
