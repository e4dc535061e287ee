import { Due, Reminds, Stage } from '@contract/codes'

/** `type` 0 counts from the day an event is expected, 1 from the day the sow's stage began. */
const reminder =
  (type: 0 | 1, event: number) => (name: string, days: number, effect: number, text: string) => ({
    name,
    type,
    event,
    days,
    effect,
    text,
  })
const sinceMating = reminder(1, Stage.Pregnant)
const sinceFarrowing = reminder(1, Stage.Lactating)
const toFarrowing = reminder(0, Due.Farrow)

/** Texts hold no numbers of days, because the farm can change them. */
export const firstReminders = [
  sinceMating(Reminds.Return, 21, 7, '配种后观察母猪是否返情'),
  sinceMating(Reminds.PregnancyCheck, 30, 10, '配种后检查母猪是否怀孕'),
  toFarrowing(Reminds.FarrowingHouse, -7, 10, '预产期前把母猪转入产房'),
  sinceMating(Reminds.MatingFeed, 1, 7, '配种后换用妊娠前期饲料'),
  sinceMating(Reminds.EarlyFeed, 40, 7, '妊娠前期按膘情增加饲料'),
  sinceMating(Reminds.MiddleFeed, 60, 7, '妊娠中期按膘情增加饲料'),
  sinceMating(Reminds.LateFeed, 90, 7, '妊娠后期增加饲料'),
  sinceFarrowing(Reminds.NursingFeed, 1, 7, '产仔后换用哺乳饲料'),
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
