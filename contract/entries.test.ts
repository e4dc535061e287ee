/*
 * Pairs two bodies sent to one path and checks whether the later corrects the earlier or is
 * another entry.
 */
import { expect, it } from 'vitest'
import { isSameSubject } from './entries'

/**
 * Equal in both bodies and not a subject field, so `columnId` alone decides.
 */
const shown = { qty: 30, avgAge: 40 }
// A record needs one shared value, a setting all earlier ones: pigs 1, 2 then 2 differ. Empty
// `objIds` read as one empty text, so they match.
it.each<[about: string, path: string, one: object, other: object, isSame: boolean]>([
  ['the boar of a mating', 'ep/addBreedRec', { pigId: 1, malepigid: 'B7' }, { pigId: '1' }, true],
  [
    'piglets of another sow',
    'ep/addBoardRec',
    { fromPigId: 1, toPigId: 2 },
    { fromPigId: 2, toPigId: 3 },
    false,
  ],
  ['some sows less', 'ep/addTTrec', { pigIds: '1,2,3' }, { pigIds: '1,3' }, true],
  [
    'some sows that move elsewhere',
    'pigrecord/changeLocation',
    { pigs: [{ id: 1 }, { id: 2 }] },
    { pigs: [{ id: 2 }] },
    false,
  ],
  ['other sows of a to-do', 'ep/eventProcess', { obj: [{ pigId: 1 }] }, { obj: [{ pigId: 2 }] }, false],
  [
    'the heads that got a vaccine',
    'immune/v1/addUnplannedImmune',
    { objIds: [], objCount: 20 },
    { objIds: [] },
    true,
  ],
  ['a count of another pen', 'ep/addBatchByType', { columnId: 1, shown }, { columnId: 2, shown }, false],
  ['the next new pen', 'pigrecord/addColumns', { locId: 1, colName: '3' }, { locId: 1, colName: '4' }, false],
  ['several items of a plan', 'immune/v1/updateUnitImmunes', [{ immuneId: 1 }], [{ immuneId: 1 }], true],
  ['another illness that is over', 'diseases/v1/close', { diseaseRecId: 1 }, { diseaseRecId: 2 }, false],
])('%s', (_, path, one, other, isSame) => {
  // Must reduce to "/api/ep/addBreedRec": an unmatched path counts as 'asked', without fields, and
  // any two bodies would be the same.
  const address = `http://farm/api//${path}.json.json?`
  const [first, second] = [one, other].map(body => ({ method: 'POST' as const, address, body }))
  // Order matters: for a setting, 2 then 1, 2 would be the same.
  expect(isSameSubject(first, second)).toBe(isSame)
})
