import { get, gives, post } from './action'
import { Id, Ids, IdsUpTo, Links, List, Maybe, NameUpTo, Num, Packed, Rec, Text } from './fields'
import type { Present } from './herd'
import { limits } from './limits'

/** Disease records, the vet's answers to them, and the catalogue of symptoms. */

/** Kinds 1 to 4 are those of `PigKind`; a record speaks of one kind. */
export const DiseaseKind = { All: 0, Sow: 1, Litter: 2, Nursery: 3, Fattening: 4, Boar: 5, Herd: 6 } as const

export interface DiseaseItem {
  diseaseRecId: number
  disObjType: number
  createDate: string
  /** Sows, litters or pens. */
  disObjQty: number
  /** Pigs. */
  disTotalQty: number
  disSymptomName: string[]
  symptomContent: string
  path: string[]
  /** 0 open, 1 closed. */
  status: number
  unReadReplyCount: number
}
export const diseaseList = get(
  '/api/diseases/v1/list/:disObjType',
  { disObjType: Id, page: Id, size: Id },
  gives<{ data: { disObjType: number; pageIndex: number; disData: DiseaseItem[] } }>(),
)

export const addDisease = post(
  '/api/diseases/v1/add',
  {
    /** Sow, litter or pen; 999 is the whole herd. `shownBatch` are the pigs that were in the pen as it was chosen. */
    disObj: List(
      Rec({
        disObjId: Id,
        disObjName: Maybe(Text),
        disObjQty: Num,
        disObjType: Id,
        shownBatch: Maybe(Id),
      }),
    ),
    lastDays: Num,
    symptomId: IdsUpTo(100),
    symptomContent: NameUpTo(limits.note),
    symptomPath: Links,
  },
  gives<Present>(),
)

export interface SickObject {
  /** Its row in the record: unique over all records. */
  disObjId: number
  disObjName: string
  disObjQty: number
  disObjType: number
  /** 0 sick, 1 recovered. */
  objStatus: number
  /** The dam of a litter. */
  parentEartag1: string
}
export interface DiseaseDetail {
  illDate: string
  lastDays: number
  /** Joined by ",", where the list has a list. */
  disSymptomName: string
  symptomContent: string
  symptomPathOne: string
  symptomPathTwo: string
  symptomPathThree: string
  symptomPathFour: string
  disObjQty: number
  disTotalQty: number
  status: number
  disObj: SickObject[]
}
export const diseaseDetail = get(
  '/api/diseases/v1/detail',
  { diseaseRecId: Id, disObjType: Maybe(Id) },
  gives<{ data: DiseaseDetail }>(),
)

export const recoverObject = post(
  '/api/diseases/v1/obj/close',
  { disObjId: Id, objStatus: Maybe(Id) },
  gives<{ data: { disObjId: number; objStatus: number } }>(),
)
export const closeReasons: Record<number, string> = {
  0: '未痊愈',
  1: '已痊愈',
  2: '部分痊愈',
  3: '死亡',
  4: '作废',
}
export const closeDisease = post('/api/diseases/v1/close', { diseaseRecId: Id, closeReason: Id })

export interface Conversation {
  conversationId: number
  diseaseRecId: number
  authorName: string
  authorSource: string
  replyTime: string
  /** URI-encoded, like all messages. */
  replyContent: string
  unReadCount: number
}
export const diseaseConversations = get(
  '/api/diseases/v1/detail/conversation',
  { page: Id, size: Maybe(Id), diseaseRecId: Id },
  gives<{ data: { conversations: Conversation[] } }>(),
)

export interface VetMessage {
  id: number
  /** 1 the farm's question, 2 the vet's answer. */
  replyStatus: number
  replyContent: string
  replyTime: string
  replierName: string
  replierSource: string
}
export const diseaseReplies = get(
  '/api/diseases/v1/detail/replies',
  { page: Id, size: Id, conversationId: Id },
  gives<{ data: { obj: VetMessage[] } }>(),
)
export const askVet = post(
  '/api/diseases/v1/detail/ask',
  { disRecId: Maybe(Id), askContent: Packed, conversationId: Id },
  gives<{ data: { obj: VetMessage } }>(),
)

export const shareDisease = get(
  '/api/diseases/v1/share/detail',
  { diseaseRecId: Id },
  gives<{ data: { title: string; htmlUrl: string } }>(),
)

export interface Symptom {
  symptomId: number
  symptomName: string
  typeId: number
}
export const symptomTypes = get(
  '/api/symptom/v1/type',
  {},
  gives<{ data: { symptomTypeList: { symptomTypeId: number; symptomTypeName: string }[] } }>(),
)
export const symptomList = post(
  '/api/symptom/v1/list',
  { symptomTypeId: Ids },
  /** One list for each type asked for, named by its id. */
  gives<{ data: Record<string, Symptom[]> }>(),
)
