/**
 * The forms' way to operations of many values: a form hands over a record with a name for each, so that two counts
 * can't change places unseen. A farrowing has its own in farrowing.ts.
 */
import type { Input } from '@contract/action'
import type * as asked from '@contract/herd'
import type { addSaleRec, addUnitDeathPig } from '@contract/housing'
import { ask } from '@/framework/requests'
import { bizPigRec } from '@/services/bizPigRec'
import type { Value } from '@/services/operations'

type Values<Fields> = { [Name in keyof Fields]: Value }
type Entry<A> = Values<Omit<Input<A>, 'unitId'>>
/** A field that isn't there travels as an empty one. */
const or = (value?: Value) => value ?? ''

export const sendMating = (mating: Entry<typeof asked.addBreedRec>) =>
  ask(
    new bizPigRec().addBreedList,
    mating.locationId,
    mating.pigId,
    mating.breedDate,
    mating.malepigid,
    or(mating.statusBeforeBreed),
    or(mating.testResult),
    or(mating.abortionReasonId),
  )

export const sendPregnancyTest = (test: Entry<typeof asked.addPregnancyTest>) =>
  ask(
    new bizPigRec().addPregnancyTest,
    test.locationId,
    test.pigId,
    test.pregnancyTestDate,
    test.testResult,
    test.abortionReasonId,
  )

export const sendWeaning = (weaning: Entry<typeof asked.addWeaningRec>) =>
  ask(
    new bizPigRec().addWeaningRec,
    weaning.locationId,
    weaning.pigId,
    weaning.weaningDate,
    weaning.count,
    weaning.totalWeight,
    weaning.deathQty,
    weaning.saleQty,
    weaning.deathReasonId,
    weaning.bornAvgWeight,
  )

export const sendFostering = (fostering: Entry<typeof asked.addBoardRec>) =>
  ask(
    new bizPigRec().addBoardRec,
    fostering.fromPigId,
    fostering.toPigId,
    fostering.boardQty,
    fostering.reason,
    fostering.boardDate,
  )

/** Of a sow or of her piglets. */
export const sendSale = (sale: Entry<typeof asked.addSowSaleRec>) =>
  ask(
    new bizPigRec().addSowSaleRec,
    sale.pigId,
    sale.saleDate,
    or(sale.amount),
    sale.count,
    sale.pigtype,
    or(sale.infantId),
  )
export const sendDeath = (death: Entry<typeof asked.addDeathPig>) =>
  ask(
    new bizPigRec().addMotherDeathRec,
    death.count,
    death.pigId,
    death.ttDate,
    death.reasonId,
    death.pigtype,
    or(death.infantId),
  )

/** Of the pigs in a pen. */
export const sendPenSale = (sale: Entry<typeof addSaleRec>) =>
  ask(
    new bizPigRec().addSaleRec,
    sale.saleDate,
    sale.count,
    or(sale.amount),
    or(sale.pigtype),
    sale.batchId,
    sale.saleWeight,
  )
export const sendPenDeath = (death: Entry<typeof addUnitDeathPig>) =>
  ask(
    new bizPigRec().addUnitDeathRec,
    or(death.pigstate),
    death.batchId,
    death.ttDate,
    death.reasonId,
    death.count,
  )
