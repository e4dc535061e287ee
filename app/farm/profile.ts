/** What the farm's form holds and asks for. */
import { cycle } from '@contract/cycle'

/** Days of the breeding cycle, in the order in which they are checked. */
export const cycleDays = [
  {
    field: 'lactationDays',
    ...cycle.lactationDays,
    of: 'sow',
    empty: '断奶天数不能为空!',
    few: `断奶天数不能少于${cycle.lactationDays.least}天!`,
    many: `断奶天数不能多于${cycle.lactationDays.most}天!`,
  },
  {
    field: 'daysAfterLactation',
    ...cycle.daysAfterLactation,
    of: 'sow',
    empty: '断奶空胎天数不能为空!',
    few: `断奶空胎天数不能少于${cycle.daysAfterLactation.least}天!`,
    many: `断奶空胎天数不能多于${cycle.daysAfterLactation.most}天!`,
  },
  {
    field: 'estrusBreedingDays',
    ...cycle.estrusBreedingDays,
    of: 'sow',
    empty: '最小后备天数不能为空!',
    few: `最小后备天数不能少于${cycle.estrusBreedingDays.least}!`,
    many: `最小后备天数不能大于${cycle.estrusBreedingDays.most}!`,
  },
  {
    field: 'childCareDays',
    ...cycle.childCareDays,
    of: 'piglet',
    empty: '保育生长天数不能为空!',
    few: `保育生长天数不能少于${cycle.childCareDays.least}天!`,
    many: `保育生长天数不能多于${cycle.childCareDays.most}天!`,
  },
  {
    field: 'fattenDays',
    ...cycle.fattenDays,
    of: 'piglet',
    empty: '育肥生长天数不能为空!',
    few: `育肥生长天数不能少于${cycle.fattenDays.least}天!`,
    many: `育肥生长天数不能多于${cycle.fattenDays.most}天!`,
  },
  {
    field: 'pregnantDays',
    ...cycle.pregnantDays,
    of: 'sow',
    empty: '妊娠天数不能为空!',
    few: `妊娠天数不能小于${cycle.pregnantDays.least}天`,
    many: `妊娠天数不能大于${cycle.pregnantDays.most}天`,
  },
] as const
/**
 * The const assertion above keeps each field name a literal, so a new entry in cycleDays also
 * becomes a FarmField, and firstFault then demands it of the form.
 */
export type CycleDay = (typeof cycleDays)[number]
type DayField = CycleDay['field']

type BasicField = 'name' | 'contact' | 'area' | 'detail'
export type FarmField = BasicField | DayField
export const basicFields: BasicField[] = ['name', 'contact', 'area', 'detail']
export const dayFields = cycleDays.map(({ field }) => field)
export const allFields = [...basicFields, ...dayFields]

export const NO_PLACE = '请定位您猪场的位置.'
export const NOT_LOCATED = '无法定位您的位置,请点击地址栏重新定位!'

/**
 * Both limits belong to the range: with 21 and 35 as limits, 20 is too few, 36 too many, and 21
 * and 35 give '', which means no fault. Expects digits or an empty text, as NaN is neither below
 * nor above a limit.
 */
export function dayFault({ least, most, empty, few, many }: CycleDay, days: string) {
  if (!days) return empty
  if (Number(days) < least) return few
  return Number(days) > most ? many : ''
}

/** The first field that keeps the form from being saved, and why. */
export function firstFault(form: Record<FarmField, string>, located: boolean) {
  // The order decides what the user is told first: basic fields, then days. The area stands here
  // twice. Its missing text counts early, but a place without a position is mentioned only when
  // everything else is in order. With 20 days of lactation and no position, the lactation is told.
  const faults: [FarmField, string][] = [
    ['name', form.name.trim() ? '' : '请为您的猪场取个名字!'],
    ['contact', form.contact.trim() ? '' : '请填写联系人!'],
    ['area', form.area.trim() ? '' : '请选择联系地址!'],
    ['detail', form.detail.trim() ? '' : '请完善详细地址!'],
    ...cycleDays.map((day): [FarmField, string] => [day.field, dayFault(day, form[day.field])]),
    ['area', located ? '' : NOT_LOCATED],
  ]
  // An empty text is falsy and passed over; a form without a fault gives undefined.
  return faults.find(([, text]) => text)
}
