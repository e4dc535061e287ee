// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { write } from '@/framework/storage'
import { open, phone, runHere } from '@/testPage'
import QX_pig_info_content from './pages/QX_pig_info_content.vue'

// The page module is mocked whole, so toasts land in a mock whose last call `said` can read.
vi.mock('@phone/page')
Object.assign(phone.here, { window: 'QX_pig_info', popover: 'content' })

/**
 * `eartag2` is null on purpose: the form shows it as an empty field, yet it must go back to the
 * farm as null. The record carries the breed by its name alone.
 */
const sow = {
  id: 3,
  eartag1: 'M3',
  eartag2: null,
  fetus: 2,
  estrusReturnTimes: 0,
  varietiesName: '长白猪',
  milestoneName: '哺乳',
}
/**
 * While this holds a text, saves are refused with it; emptied, they succeed again.
 */
let refusal = ''
const saves: object[] = []

beforeEach(() => {
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    const saving = address.includes('updatePigprofile')
    if (saving) saves.push(JSON.parse(String(body)))
    // A refusal touches the save alone. Requests that load her still succeed, so the page can get
    // her own values back.
    const refused = saving && refusal
    return new Response(
      JSON.stringify(
        refused ? { result: 0, msg: refusal } : { result: 1, data: address.includes('Detail1') ? sow : [] },
      ),
    )
  })
  for (const key of ['QX_PigRecord', 'QX_EP'] as const) write(key, { api: 'http://farm' })
  localStorage.setItem('pig_id', '3')
})

it('saves only what has changed, and shows her own values again when that is refused', async () => {
  open(QX_pig_info_content)
  const inputs = () => [...document.querySelectorAll<HTMLInputElement>('input, textarea')]
  const values = () => inputs().map(input => input.value)
  const said = (text: string) => vi.waitFor(() => expect(phone.toast.mock.lastCall?.[0]).toBe(text))
  const type = (field: number, text: string) => {
    inputs()[field].value = text
    inputs()[field].dispatchEvent(new Event('input'))
  }
  // Fields are compared by position and as text: 0 is the ear tag and 2 the number 2 from `fetus`.
  const loaded = ['M3', '', '2', '0', '长白猪']
  await vi.waitFor(() => expect(values()).toEqual(loaded))

  runHere('noamend')
  runHere('saveinfo')
  await said('您未进行任何更改，无需保存')
  expect(saves).toEqual([])

  runHere('noamend')
  type(0, '')
  runHere('saveinfo')
  await said('耳标号不能为空')

  type(0, 'M4')
  refusal = '耳标号已存在'
  runHere('saveinfo')
  await said(refusal)
  await vi.waitFor(() => expect(values()).toEqual(loaded))
  expect(inputs().every(({ readOnly }) => readOnly)).toBe(true)

  refusal = ''
  runHere('noamend')
  type(0, 'M4')
  // A leading zero is dropped on the way out: '07' is saved as '7'.
  type(2, '07')
  runHere('saveinfo')
  await said('母猪信息修改成功')
  expect(saves.at(-1)).toEqual({
    pigId: '3',
    earTag1: 'M4',
    earTag2: null,
    fetus: '7',
    returnTimes: '0',
    varietyId: '5',
    shown: { earTag1: 'M3', earTag2: '', fetus: '2', returnTimes: '0', breed: '长白猪', varietyId: '5' },
  })
  // The stubbed farm still answers M3, so the typed M4 has to give way to the loaded values.
  await vi.waitFor(() => expect(values()).toEqual(loaded))
})
