import { expect, it } from 'vitest'
import { isSameSubject } from './entries'

const shown = { qty: 30, avgAge: 40 }
it.each<[about: string, one: object, other: object, isSame: boolean]>([
  ['the boar of a mating', { pigId: 1, malepigid: 'B7' }, { pigId: '1', malepigid: 'B8' }, true],
  ['piglets of another sow', { fromPigId: 1, toPigId: 2 }, { fromPigId: 2, toPigId: 3 }, false],
  ['the nurse of the same piglets', { fromPigId: 1, toPigId: 2 }, { fromPigId: 1, toPigId: 3 }, true],
  ['pigs from another pen', { fromBatchId: 1, toColumnId: 9 }, { fromBatchId: 2, toColumnId: 9 }, false],
  ['some sows less', { pigIds: '1,2,3' }, { pigIds: '1,3' }, true],
  ['other sows of a to-do', { obj: [{ pigId: 1 }] }, { obj: [{ pigId: 2 }] }, false],
  ['the heads that got a vaccine', { objIds: [], objCount: 20 }, { objIds: [], objCount: 21 }, true],
  ['another immunisation', { immuneId: 1, objIds: [5] }, { immuneId: 2, objIds: [5] }, false],
  [
    'a pen for litters',
    { columnId: 1, infants: [{ infantId: 5 }] },
    { columnId: 2, infants: [{ infantId: 5 }] },
    true,
  ],
  ['a count of another pen', { columnId: 1, shown }, { columnId: 2, shown }, false],
  ['the next new pen', { locId: 1, colName: '3' }, { locId: 1, colName: '4' }, false],
  ['the name of a pen', { colId: 1, colName: '3', shown }, { colId: 1, colName: '4', shown }, true],
  ['the next vaccine', { id: 0, vaccineName: 'A' }, { id: 0, vaccineName: 'B' }, false],
])('%s', (_, one, other, isSame) => expect(isSameSubject(one, other)).toBe(isSame))
