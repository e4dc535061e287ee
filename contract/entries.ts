import type { Input, Method } from './action'
import type { Actions } from './all'

/** What becomes of a request whose answer gets lost, or whose person goes on before it comes. */
type AboutThings =
  /** Told on a form, once. It is sent until it is booked; till then its person may correct it. */
  | 'record'
  /** Sets a thing: the latest one holds. It is sent again for some minutes, as others may set the thing too. */
  | 'setting'
  /** Ends a thing. It is sent until that has ended. */
  | 'ending'
type Other =
  /** As a record, but what follows it on its form is another one: what was said can't be corrected. */
  | 'said'
  /** Nobody wants it any more once he has gone on. */
  | 'order'
  /** Nobody would miss it. */
  | 'passing'
  /** Holds a password or a code: the phone keeps no copy. */
  | 'secret'
  /** Changes nothing, or does no harm twice: sent as lists are asked for, more than once if need be. */
  | 'asked'
type Kind = AboutThings | Other

/** Fields of a request; those of its lists as in "obj.pigId". */
type Field<Body> = Body extends readonly (infer Item)[]
  ? Field<Item>
  : {
      [Name in keyof Body & string]-?: NonNullable<Body[Name]> extends readonly (infer Item extends object)[]
        ? `${Name}.${keyof Item & string}`
        : Name
    }[keyof Body & string]
type Row<Name> = readonly [AboutThings, Name | 'nothing', ...Name[]] | readonly [Other]
/** Without the value that ends an address. */
type Plain<Path> = Path extends `${infer Start}/:${string}` ? Start : Path
type Table = {
  [M in Method]: {
    [A in Extract<Actions, { method: M }> as Plain<A['path']>]?: M extends 'GET'
      ? // What it is about stands in its address.
        readonly [Kind]
      : Row<Field<Input<A>>>
  }
}

/**
 * Each request that changes something: the back-end takes no other for a change. Its kind, then the fields that name the
 * animals, pens or things that it is about. With others in them it is another entry, else it corrects the one before.
 */
const entries = {
  POST: {
    '/api/uic/UserLogin': ['secret'],
    '/api/uic/UserLogout': ['passing'],
    '/api/uic/UserRegister': ['secret'],
    '/api/uic/ResetPwd': ['secret'],
    '/api/uic/bindMobile': ['secret'],
    '/api/uic/subAccountRegister': ['record', 'subAccount'],
    '/api/uic/subAccountList': ['asked'],
    '/api/uic/subAccountUpdate': ['setting', 'subAccount'],
    '/api/uic/subAccountDel': ['setting', 'subAccount'],
    '/api/uic/oprHistoryList': ['asked'],
    '/api/uic/updateCustomerManagerCode': ['setting', 'managerId'],
    '/api/pigrecord/UpdateUnits': ['setting', 'nothing'],
    '/api/pigrecord/updateUnitsBreedingTemp': ['setting', 'nothing'],

    '/api/pigrecord/PigReg': ['record', 'earTag1'],
    '/api/pigrecord/addPigGuide': ['record', 'nothing'],
    '/api/pigrecord/updatePigprofile': ['setting', 'pigId'],
    '/api/pigrecord/adjustEarTag': ['setting', 'pigId'],
    '/api/pigrecord/changePigMilestone': ['setting', 'pigId'],
    '/api/pigrecord/changeLocation': ['setting', 'pigs.id'],
    '/api/ep/addBreedRec': ['record', 'pigId'],
    '/api/ep/modifyBreedRec': ['setting', 'pigId'],
    '/api/ep/addPregnancyTest': ['record', 'pigId'],
    '/api/ep/addPigBorn': ['record', 'pigId'],
    '/api/ep/changePigBirthData': ['setting', 'pigId'],
    '/api/ep/addBoardRec': ['record', 'fromPigId'],
    '/api/ep/addWeaningRec': ['record', 'pigId'],
    '/api/ep/changePigWeaningData': ['setting', 'pigId'],
    '/api/ep/addSowSaleRec': ['record', 'pigId', 'infantId'],
    '/api/ep/addDeathPig': ['record', 'pigId', 'infantId'],
    '/api/ep/addTTrec': ['record', 'pigIds'],
    '/api/ep/eventProcess': ['record', 'obj.pigId'],
    '/api/ep/updateUnitRmd': ['setting', 'rmdId'],

    '/api/pigrecord/LocationReg': ['record', 'description'],
    '/api/pigrecord/addLocColumns': ['record', 'roomId'],
    '/api/pigrecord/editPigLocation': ['setting', 'locId'],
    '/api/pigrecord/deletePigLocation': ['ending', 'locId'],
    '/api/pigrecord/addColumns': ['record', 'locId', 'colName'],
    '/api/pigrecord/editColumnsName': ['setting', 'colId'],
    '/api/pigrecord/removeColumns': ['ending', 'colId'],
    '/api/pigrecord/addBatchGuide': ['record', 'nothing'],
    '/api/ep/addBatchByType': ['record', 'columnId'],
    '/api/ep/addBatchByInfant': ['record', 'infants.infantId'],
    '/api/ep/editColumns': ['record', 'fromBatchId'],
    '/api/ep/finishBatch': ['record', 'batchId'],
    '/api/ep/addSaleRec': ['record', 'batchId'],
    '/api/ep/addUnitDeathPig': ['record', 'batchId'],

    '/api/immune/v1/addUnitVaccines': ['record', 'id', 'vaccineName'],
    '/api/immune/v1/addDaysUnitImmunes': ['record', 'vaccineId'],
    '/api/immune/v1/addNormalUnitImmunes': ['record', 'vaccineId'],
    '/api/immune/v1/addSowUnitImmunes': ['record', 'vaccineId'],
    '/api/immune/v1/updateUnitImmunes': ['setting', 'immuneId'],
    '/api/immune/v1/immuneTodoConfirm': ['record', 'immuneId', 'objIds'],
    '/api/immune/v2/immuneTodoConfirm': ['record', 'immuneId', 'objIds'],
    '/api/immune/v1/addUnplannedImmune': ['record', 'objIds'],
    '/api/diseases/v1/add': ['record', 'disObj.disObjId'],
    '/api/diseases/v1/obj/close': ['ending', 'disObjId'],
    '/api/diseases/v1/close': ['ending', 'diseaseRecId'],
    '/api/diseases/v1/detail/ask': ['said'],

    '/api/topic/v1/openTopicAndChart': ['said'],
    '/api/bulletin/v1/save-blog-like': ['passing'],
    '/api/bulletin/v2/save-blog-comment': ['said'],
    '/api/bulletin/v1/delete-blog': ['ending', 'blogId'],
    '/api/bulletin/v2/save-blog-content': ['record', 'nothing'],
    '/api/bulletin/v1/save-article-like': ['passing'],
    '/api/bulletin/v1/save-article-comment': ['said'],
    '/api/qiniu/img-delete': ['asked'],

    '/api/receiver/save': ['record', 'nothing'],
    '/api/receiver/update': ['setting', 'id'],
    '/api/order/generate': ['order'],
    '/api/order/refund': ['order'],
    '/api/order/receive': ['order'],
    '/api/comments/save': ['said'],
    '/pay/notify': ['order'],
    '/api/store/editCart': ['order'],
    '/api/store/OrderSave': ['order'],
    '/api/store/payment': ['order'],
    '/api/store/notification/alipay': ['order'],
    '/api/store/addReceiver': ['record', 'nothing'],
  },
  GET: {
    '/api/uic/SendCodeNew': ['asked'],
    '/api/uic/SendCode': ['asked'],
    '/api/uic/checkOpenId': ['asked'],
    '/wechat/identity': ['asked'],
    '/api/uic/get-env-data': ['asked'],
    '/api/uic/check-update': ['asked'],
    '/api/uic/checkAPPDateTime': ['asked'],
    '/api/uic/getAppQRcodeURL': ['asked'],
    '/api/geocode/geo': ['asked'],
    '/api/geocode/regeo': ['asked'],
    '/api/adv/get-dynamic-cover': ['asked'],
    '/api/immune/v1/deleteVaccine': ['ending'],
    '/api/immune/v1/deleteUnitImmune': ['ending'],
    '/api/immune/v1/blockUnitImmune': ['setting'],
    '/api/immune/v1/unblockUnitImmune': ['setting'],
    '/api/store/addGoodsToCart': ['record'],
    '/api/store/cleanCart': ['setting'],
    '/api/chkin/v1/checkin/flgj': ['setting'],
  },
} as const satisfies Table

/** What the back-end may take for a change. */
export type Change = {
  [M in Method]: { method: M; path: `${keyof (typeof entries)[M] & string}${'' | `/:${string}`}` }
}[Method]

/** The fields by which requests say what they are about. */
export type Subject = Exclude<
  (typeof entries)['POST'][keyof (typeof entries)['POST']][number],
  Kind | 'nothing'
>

interface Request {
  method?: Method
  address: string
  body?: unknown
}
function rowOf({ method = 'GET', address }: Request): readonly [Kind, ...about: string[]] {
  const rows: Partial<Record<string, readonly [Kind, ...string[]]>> = entries[method]
  // "/farm/api//ep/addBreedRec.json?" and "/api/ep/addBreedRec" are one. A number may end it.
  const path = new URL(address, 'http://app').pathname
    .replace(/\/{2,}/g, '/')
    .replace(/^.*?(?=\/(api|pay|wechat)\/)|(\.json)+$/g, '')
  return rows[path] ?? rows[path.replace(/\/[^/]*$/, '')] ?? ['asked']
}
export const kindOf = (request: Request) => rowOf(request)[0]
/** What corrects the figures that its form has shown: the back-end sees whether they were changed since. */
export const isCorrection = ({ body }: Request) => Boolean((body as { shown?: unknown } | undefined)?.shown)
/** Told once. All other entries set or end a thing, as corrections do. */
export const isRecord = (request: Request) =>
  ['record', 'said'].includes(kindOf(request)) && !isCorrection(request)

/** What a field holds, as texts; that of a list, as in "obj.pigId", in all its rows. Ids may be joined by ",". */
export const valuesOf = (body: unknown, field: string) =>
  field
    .split('.')
    .reduce(
      (found: unknown[], name) => found.flatMap(one => (one as Record<string, unknown>)?.[name]),
      [body].flat(),
    )
    .map(value => (typeof value === 'object' ? '' : value))
    .join()
    .split(',')
/**
 * Of several animals some may have been added or left out. What was set for one that is left out holds, so that is another
 * entry.
 */
export function isSameSubject(one: Request, other: Request) {
  const [[kind, ...about], [, ...others]] = [rowOf(one), rowOf(other)]
  const isSame = (field: string) => {
    const [before, now] = [one, other].map(({ body }) => valuesOf(body, field))
    const isThere = (value: string) => now.includes(value)
    return kind === 'setting' ? before.every(isThere) : before.some(isThere)
  }
  return `${about}` === `${others}` && about.every(isSame)
}
