import type { getImmuneRecDetail, ImmuneRecord } from '@contract/immune'
import type { Reply } from '@contract/action'

/** A record on its way from the list to its page. */
export interface HandedRecord extends ImmuneRecord {
  /** The answer with its animals, as JSON text. */
  detailInfo: string
  pigType: number
}
export type RecordDetail = Reply<typeof getImmuneRecDetail>
