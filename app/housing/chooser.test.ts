// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { farm, open, phone, press } from '@/testPage'
import QX_houseCol_columnlist_content from './pages/QX_houseCol_columnlist_content.vue'
import { usePenChooser, type PenAsker } from './pens'

vi.mock('@phone/page')

/**
 * Without a stage the pen is empty: `isNewBatch` is true and all batch fields are absent. Pen 2
 * with stage 130 gets batch 200 and the code "261201-保1-2".
 */
const pen = (colId: number, milstoneId?: number) => ({
  colId,
  colName: String(colId),
  locName: '保育1舍',
  locTypeId: 4,
  isNewBatch: !milstoneId,
  ...(milstoneId && {
    batchId: colId * 100,
    batchCode: `261201-保1-${colId}`,
    avgAge: 40,
    curQty: 20,
    milstoneId,
    weightMean: 24.5,
  }),
})
const pens = [pen(1, 120), pen(2, 130), pen(3)]

/**
 * Answers every action but listColumns with the one other house, so a test can switch to it. The
 * pens are the same whichever house is asked for.
 */
const twoHouses = ({ action, milestoneId }: Record<string, unknown>) => {
  if (action !== 'listColumns')
    return { data: { locData: [{ locId: 7, locName: '保育2舍', colsQty: 10, batchQty: 1 }] } }
  // A stage in the request also drops the empty pen, whose `milstoneId` is undefined: 130 leaves
  // pen 2 alone.
  const there = pens.filter(one => !milestoneId || one.milstoneId === milestoneId)
  const batchList = there.filter(one => !one.isNewBatch)
  const noBatchList = there.filter(one => one.isNewBatch)
  return { data: { colData: { batchList, noBatchList } } }
}

/**
 * A minus in front marks a row that is shown but cannot be chosen.
 */
const rows = () =>
  [...document.querySelectorAll<HTMLButtonElement>('[role=radio]')].map(
    row => (row.disabled ? '-' : '') + row.textContent!.replace(/\s+/g, ''),
  )
const seen = (...texts: string[]) => vi.waitFor(() => expect(rows()).toEqual(texts))

// The same three pens for three askers, which differ in the wording of a row, in what they disable
// and in the fields of the answer. Only the first offer names a house by `locId`, and there no
// house is pressed.
it.each<{ asker: PenAsker; offer: object; house?: string; shown: string[]; choice: object }>([
  {
    asker: 'houseColEditObj',
    offer: { columnId: 9, locId: 5, locType: [4, 5], milestoneId: 120 },
    shown: ['20头/40日龄保育1舍1', '-20头/40日龄保育1舍2育肥', '空栏保育1舍3'],
    choice: { _colId: '1', _colName: '1', _locFullName: '保育1舍', _locType: '4', _batchId: '100' },
  },
  {
    asker: 'houseColCreBatObj',
    offer: { locType: [4] },
    house: '保育2舍(10栏)',
    shown: ['保育1舍1(20头/40天)', '-保育1舍2(20头/40天)育肥', '保育1舍3(0头/0天)'],
    choice: { _colId: '1', _batchId: '100', _avgAge: '40', _curQty: '20' },
  },
  {
    asker: 'pigLeaveBatchHandel',
    offer: { batLocType: 130 },
    house: '保育2舍(1栏)',
    shown: ['保1-2(20头/40天)'],
    choice: { _batchId: '200', _batchCode: '保1-2', _curQty: '20', _weightMean: '24.5', _milstoneId: '130' },
  },
])('offers $asker what suits, and answers with the pen', async ({ asker, offer, house, shown, choice }) => {
  const sent = farm(twoHouses)
  // The offer is made before the page opens, in the same order as in the app, where the asker
  // opens the chooser.
  usePenChooser(asker, vi.fn())(offer)
  open(QX_houseCol_columnlist_content)
  if (house)
    await vi.waitFor(() => {
      // Pressed twice in a row, like an impatient double tap; the count of listColumns requests
      // below must still be 1.
      void press(house)
      void press(house)
    })
  await seen(...shown)
  expect(sent.filter(({ action }) => action === 'listColumns')).toHaveLength(1)
  document.querySelector<HTMLElement>('[role=radio]')!.click()
  // The answer goes back as a call of the asker's own callback, with the pen as JSON text.
  const [, name, answer] = phone.run.mock.lastCall!
  expect(name).toBe(`${asker}.cbChooseCol`)
  // Numbers arrive as text, such as '100' for batch 100, and the batch code has lost its leading
  // "261201-". Further fields in the answer would not fail this check.
  expect(JSON.parse(answer as string)).toMatchObject(choice)
  expect(phone.closeWindow).toHaveBeenCalled()
})
