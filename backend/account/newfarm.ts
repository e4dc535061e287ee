/**
 * `type` 0 counts from the day an event is expected, 1 from the day the sow's stage began. Texts hold no numbers of
 * days, because the farm can change them.
 */
export const firstReminders = [
  { name: '返情检查', type: 1, event: 3, days: 21, effect: 7, text: '配种后观察母猪是否返情' },
  { name: '孕检', type: 1, event: 3, days: 30, effect: 10, text: '配种后检查母猪是否怀孕' },
  { name: '上产床', type: 0, event: 60, days: -7, effect: 10, text: '预产期前把母猪转入产房' },
  { name: '母猪配种饲料', type: 1, event: 3, days: 1, effect: 7, text: '配种后换用妊娠前期饲料' },
  { name: '母猪增料40天', type: 1, event: 3, days: 40, effect: 7, text: '妊娠前期按膘情增加饲料' },
  { name: '母猪增料60天', type: 1, event: 3, days: 60, effect: 7, text: '妊娠中期按膘情增加饲料' },
  { name: '母猪增料90天', type: 1, event: 3, days: 90, effect: 7, text: '妊娠后期增加饲料' },
  { name: '母猪哺乳料', type: 1, event: 4, days: 1, effect: 7, text: '产仔后换用哺乳饲料' },
]

/** Catalogue vaccines: their number is the position, from 1. */
export const firstVaccines = [
  '猪瘟疫苗',
  '口蹄疫疫苗',
  '伪狂犬疫苗',
  '蓝耳病疫苗',
  '圆环病毒疫苗',
  '细小病毒疫苗',
  '乙型脑炎疫苗',
  '支原体肺炎疫苗',
  '传染性胃肠炎流行性腹泻二联苗',
  '大肠杆菌疫苗',
]
