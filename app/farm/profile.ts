/** What the farm's form holds and asks for. */

/** Days of the breeding cycle, in the order in which they are checked; `point` is their number on the server. */
export const cycleDays = [
  {
    field: 'lactationDays',
    of: 'sow',
    point: 90,
    usual: '21',
    label: '断奶天数',
    least: 21,
    most: 35,
    empty: '断奶天数不能为空!',
    few: '断奶天数不能少于21天!',
    many: '断奶天数不能多于35天!',
  },
  {
    field: 'daysAfterLactation',
    of: 'sow',
    point: 30,
    usual: '7',
    label: '空怀天数',
    least: 3,
    most: 9,
    empty: '断奶空胎天数不能为空!',
    few: '断奶空胎天数不能少于3天!',
    many: '断奶空胎天数不能多于9天!',
  },
  {
    field: 'estrusBreedingDays',
    of: 'sow',
    point: 20,
    usual: '160',
    label: '后备天数',
    least: 160,
    most: 250,
    empty: '最小后备天数不能为空!',
    few: '最小后备天数不能少于160!',
    many: '最小后备天数不能大于250!',
  },
  {
    field: 'childCareDays',
    of: 'piglet',
    point: 130,
    usual: '70',
    label: '保育天数',
    least: 42,
    most: 70,
    empty: '保育生长天数不能为空!',
    few: '保育生长天数不能少于42天!',
    many: '保育生长天数不能多于70天!',
  },
  {
    field: 'fattenDays',
    of: 'piglet',
    point: 140,
    usual: '160',
    label: '育肥天数',
    least: 71,
    most: 170,
    empty: '育肥生长天数不能为空!',
    few: '育肥生长天数不能少于71天!',
    many: '育肥生长天数不能多于170天!',
  },
  {
    field: 'pregnantDays',
    of: 'sow',
    point: 60,
    usual: '114',
    label: '妊娠天数',
    least: 112,
    most: 116,
    empty: '妊娠天数不能为空!',
    few: '妊娠天数不能小于112天',
    many: '妊娠天数不能大于116天',
  },
] as const
export type CycleDay = (typeof cycleDays)[number]
type DayField = CycleDay['field']

type BasicField = 'name' | 'contact' | 'area' | 'detail'
export type FarmField = BasicField | DayField
export const basicFields: BasicField[] = ['name', 'contact', 'area', 'detail']
export const dayFields = cycleDays.map(({ field }) => field)
export const allFields = [...basicFields, ...dayFields]

export const NO_PLACE = '请定位您猪场的位置.'
export const NOT_LOCATED = '无法定位您的位置,请点击地址栏重新定位!'

export function dayFault({ least, most, empty, few, many }: CycleDay, days: string) {
  if (!days) return empty
  if (Number(days) < least) return few
  return Number(days) > most ? many : ''
}

/** The first field that keeps the form from being saved, and why. */
export function firstFault(form: Record<FarmField, string>, located: boolean) {
  const faults: [FarmField, string][] = [
    ['name', form.name.trim() ? '' : '请为您的猪场取个名字!'],
    ['contact', form.contact.trim() ? '' : '请填写联系人!'],
    ['area', form.area.trim() ? '' : '请选择联系地址!'],
    ['detail', form.detail.trim() ? '' : '请完善详细地址!'],
    ...cycleDays.map((day): [FarmField, string] => [day.field, dayFault(day, form[day.field])]),
    ['area', located ? '' : NOT_LOCATED],
  ]
  return faults.find(([, text]) => text)
}
