/** The herd as it is typed in. It stays on the phone, also while the app is closed, until the farm has taken it. */
import { confirm, toast } from '@phone/page'
import { currentFarm, ExStorage, ifRoom, read, write } from '@/framework/storage'
import { isOf, isPen, kinds, upToDate, type DraftKey, type Entry, type GuideSow } from './kinds'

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
const OF_ONE_FARM = [...DRAFTS, 'sowSetUp', 'allAsked', 'sowKindType', 'unheardImport'] as const
export const removeDrafts = () => ExStorage.Remove(...DRAFTS, 'sowSetUp', 'allAsked')

/** Tags that were given to no stage are left over, once the set-up is done. */
export const unsent = () =>
  DRAFTS.flatMap(key => readDraft(key)).filter(
    entry => ExStorage.Get('sowSetUp') || kinds.some(kind => isOf(kind)(entry)),
  )

/** Nothing that was typed in goes without a question. */
export async function mayRemove(entries: Entry[]) {
  if (!entries.length) return true
  const pens = entries.filter(isPen).length
  const sows = entries.length - pens
  const gone = [...(sows ? [`${sows}头母猪`] : []), ...(pens ? [`${pens}栏猪`] : [])].join('和')
  return (await confirm('提示', `还没有提交的${gone}将被删除，确定吗？`, ['删除', '取消'])) === 0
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
