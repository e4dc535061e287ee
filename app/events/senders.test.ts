// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { write } from '@/framework/storage'
import * as senders from './senders'

vi.mock('@phone/page')

/**
 * Shared by the sale and the death of a pig. Within one record no two values are alike, so two
 * that change places can't go unseen.
 */
const pig = { pigId: 'sow', pigtype: 'kind', infantId: 'litter', count: 'heads' }
it.each([
  [
    'sendMating',
    {
      locationId: 'house',
      pigId: 'sow',
      breedDate: 'day',
      malepigid: 'boar',
      statusBeforeBreed: 'before',
      testResult: 'result',
      abortionReasonId: 'reason',
    },
  ],
  [
    'sendPregnancyTest',
    {
      locationId: 'house',
      pigId: 'sow',
      pregnancyTestDate: 'day',
      testResult: 'result',
      abortionReasonId: 'reason',
    },
  ],
  [
    'sendWeaning',
    {
      locationId: 'house',
      pigId: 'sow',
      weaningDate: 'day',
      count: 'weaned',
      totalWeight: 'kg',
      deathQty: 'dead',
      saleQty: 'sold',
      deathReasonId: 'reason',
      bornAvgWeight: 'birth kg',
    },
  ],
  ['sendFostering', { fromPigId: 'a', toPigId: 'b', boardQty: 'heads', reason: 'weak', boardDate: 'day' }],
  ['sendSale', { ...pig, saleDate: 'day', amount: 'yuan' }],
  ['sendDeath', { ...pig, ttDate: 'day', reasonId: 'reason' }],
  [
    'sendPenSale',
    { saleDate: 'day', count: 'heads', amount: 'yuan', pigtype: 'kind', batchId: 'batch', saleWeight: 'kg' },
  ],
  [
    'sendPenDeath',
    { pigstate: 'state', batchId: 'batch', ttDate: 'day', reasonId: 'reason', count: 'heads' },
  ],
] as const)('%s puts each value into its own field', async (name, entry) => {
  // Each call makes a new Response, since a body can be read just once. The typed parameters give
  // lastCall its second element.
  const fetched = vi.fn(async (_address: string, _request: RequestInit) => new Response('{"result":1}'))
  vi.stubGlobal('fetch', fetched)
  write('QX_EP', { api: 'http://farm' })
  // The name is one of eight, so TypeScript wants an entry that suits every sender at once; never
  // gets past that.
  await senders[name](entry as never)
  // The senders pass their values by position, and here they are looked up by name in the body.
  // Further fields, such as the unitId that an entry leaves out, don't disturb the match.
  expect(JSON.parse(String(fetched.mock.lastCall![1].body))).toMatchObject(entry)
})
