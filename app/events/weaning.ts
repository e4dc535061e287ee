/** `changeWeanData`: a weaning that is to be changed. */
import type { WeaningRecord } from '@contract/herd'

export const toChange = (weaning: WeaningRecord) => ({
  ...weaning,
  changeWeanId: weaning.pigId,
  // Ear tags may hold a "-" of their own before that of the litter's number.
  changeWeanEartag: weaning.nestCode.slice(0, weaning.nestCode.lastIndexOf('-')),
  changeWeanDate: weaning.weaningDate.slice(0, 10),
})
export type ChangedWeaning = ReturnType<typeof toChange>
