import type { Symptom } from '@contract/disease'

const catalogue: [type: string, ...symptoms: string[]][] = [
  ['体温', '发热', '体温偏低'],
  ['采食', '食欲减退', '不食', '呕吐'],
  ['呼吸', '咳嗽', '气喘', '打喷嚏', '流鼻涕'],
  ['消化', '腹泻', '便秘', '便血'],
  ['皮肤', '发红', '发紫', '皮疹', '水疱'],
  ['神经与运动', '跛行', '站立不稳', '抽搐'],
  ['繁殖', '流产', '产后无乳', '阴道流脓'],
]

export const types = catalogue.map(([symptomTypeName], index) => ({
  symptomTypeId: index + 1,
  symptomTypeName,
}))

/** Records keep the numbers: type x 100 + position. */
export const symptoms: Symptom[] = catalogue.flatMap(([, ...names], index) =>
  names.map((symptomName, position) => ({
    symptomId: (index + 1) * 100 + position + 1,
    symptomName,
    typeId: index + 1,
  })),
)

const names = new Map(symptoms.map(symptom => [symptom.symptomId, symptom.symptomName]))
export const symptomNames = (ids: number[]) => ids.map(id => names.get(id)!)
export const isSymptom = (id: number) => names.has(id)
