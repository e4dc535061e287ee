/*
 * Everything here is derived once, on load, from one table of symptom groups: the list of groups,
 * the flat list of symptoms with their group, and a lookup by number.
 */
import type { Symptom } from '@contract/disease'

/** Records keep the numbers of the symptoms. */
const catalogue: [id: number, type: string, symptoms: Record<number, string>][] = [
  [1, '体温', { 101: '发热', 102: '体温偏低' }],
  [2, '采食', { 201: '食欲减退', 202: '不食', 203: '呕吐' }],
  [3, '呼吸', { 301: '咳嗽', 302: '气喘', 303: '打喷嚏', 304: '流鼻涕' }],
  [4, '消化', { 401: '腹泻', 402: '便秘', 403: '便血' }],
  [5, '皮肤', { 501: '发红', 502: '发紫', 503: '皮疹', 504: '水疱' }],
  [6, '神经与运动', { 601: '跛行', 602: '站立不稳', 603: '抽搐' }],
  [7, '繁殖', { 701: '流产', 702: '产后无乳', 703: '阴道流脓' }],
]

export const types = catalogue.map(([symptomTypeId, symptomTypeName]) => ({ symptomTypeId, symptomTypeName }))

/**
 * Keys of an object come as strings; without `Number` the map below would never find a numeric id.
 */
export const symptoms: Symptom[] = catalogue.flatMap(([typeId, , names]) =>
  Object.entries(names).map(([id, symptomName]) => ({ symptomId: Number(id), symptomName, typeId })),
)

const names = new Map(symptoms.map(symptom => [symptom.symptomId, symptom.symptomName]))
/**
 * Expects ids that `isSymptom` accepts; order and duplicates are kept.
 */
export const symptomNames = (ids: number[]) => ids.map(id => names.get(id)!)
export const isSymptom = (id: number) => names.has(id)
