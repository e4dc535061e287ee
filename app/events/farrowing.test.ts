// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { write } from '@/framework/storage'
import { farrowingSaved, sendFarrowing, type Farrowing } from './farrowing'

/**
 * Hoisted because `vi.mock` runs before the imports and its factory needs this object. Every call
 * lands in the one list `done`, so a case also checks the order between closing, publishing and
 * toasts.
 */
const phone = vi.hoisted(() => {
  const done: string[] = []
  const note =
    (name: string) =>
    (...all: unknown[]) =>
      void done.push([name, ...all].join(' '))
  return {
    done,
    pressed: 0,
    toast: note('toast'),
    publish: note('publish'),
    closeWindow: note('close'),
    // The popover is dropped: a call reads as window, function and arguments, such as
    // "QX_TaskConfirm changeBornState 3".
    run: ({ window }: { window: string }, name: string, ...all: unknown[]) =>
      void done.push([window, name, ...all].join(' ')),
    // `another` takes 0 as "go on" and anything else as "later". The value is read at the moment
    // of the call, so a case can set it beforehand.
    confirm: async (title: string, text: string) => {
      done.push(`ask ${title}${text}`)
      return phone.pressed
    },
    alert: async (_title: string, text: string) => void done.push(`tell ${text}`),
  }
})
vi.mock('@phone/page', () => phone)

const litter: Farrowing = {
  Pigid: 7,
  bornDate: '2026-05-08',
  healthNum: '2',
  weakNum: '1',
  deathNum: '0',
  mumNum: '0',
  locationId: 4,
  waitflag: '0',
  upDataFlag: false,
  recordId: '',
  weights: '',
  shown: null,
}
const shown = {
  birthTypeId: 0,
  bornDate: '2026-05-08',
  normalNumber: 3,
  weakNumber: 1,
  deathNumber: 0,
  mummyNumber: 0,
  childrenWeight: '',
}
/**
 * `alive` gives 0 here, which takes the branch with a toast instead of `prodtcallBack`.
 */
const stillborn = { ...litter, healthNum: '0', weakNum: '0', deathNum: '3' }
const closed = ['close QX_pig_BornAdd', 'close QX_pigBornAddDetail']

// The list is emptied in place, since the notes above hold on to this very array.
beforeEach(() => {
  localStorage.clear()
  phone.done.length = 0
})

it.each([
  {
    from: 'the gestation list',
    stored: 'QX_gestation',
    done: ['QX_gestation TGestation.refreshinfo', 'tell 添加产仔记录成功，返回妊娠期列表', ...closed],
  },
  {
    from: 'the to-do form',
    stored: 'QX_TaskConfirm',
    done: ['QX_TaskConfirm changeBornState 3', 'QX_TaskConfirm prodtcallBack', ...closed],
  },
  {
    from: 'the to-do form, without live piglets',
    stored: 'QX_TaskConfirm',
    record: stillborn,
    done: ['QX_TaskConfirm changeBornState 0', 'toast 新增产仔明细成功', ...closed],
  },
  {
    from: 'the farrowing list, for one more litter',
    done: [
      'ask 继续添加？',
      'publish BornListRefresh',
      'QX_pig_BornAdd emptyContent',
      'close QX_pigBornAddDetail',
    ],
  },
  {
    from: 'the farrowing list, for this one alone',
    pressed: 1,
    done: ['ask 继续添加？', 'publish BornListRefresh', ...closed],
  },
  {
    from: 'a pencil',
    record: { ...litter, upDataFlag: true },
    done: ['toast 修改成功', ...closed, 'publish BornListRefresh'],
  },
])('leads back to $from', async ({ stored, record = litter, pressed = 0, done }) => {
  if (stored) localStorage.setItem('pigBornFrom', stored)
  localStorage.setItem('bornBabyNum', '3')
  // Without this entry `opener()` finds no list, and the farrowing would fall through to the
  // question about one more litter.
  if (stored === 'QX_gestation')
    write('communitDatatWnd', { sourceName: 'QX_gestation', reFreshFunc: 'TGestation.refreshinfo' })
  phone.pressed = pressed
  await farrowingSaved(record, '继续添加？')
  expect(phone.done).toEqual(done)
  // Nothing may stay behind for the next farrowing: neither the counts nor where the form was
  // opened from.
  expect(localStorage).toHaveLength(0)
})

it('sends the weights as they were typed, and their sum', async () => {
  write('QX_EP', { api: 'http://farm' })
  const fetched = vi.fn(async (_address: string, _request: { body: string }) => new Response('{"result":1}'))
  vi.stubGlobal('fetch', fetched)
  // `shown` is what selects the changing operation, not `upDataFlag`. It says 3 healthy piglets
  // where the typed count is 2, so a mix-up of the two would show.
  await sendFarrowing({ ...litter, upDataFlag: true, recordId: 12, shown }, '1', ['1.333', '1.333', '0.9'])
  const [address, { body }] = fetched.mock.lastCall!
  expect(address).toContain('/changePigBirthData')
  // 1.333 + 1.333 + 0.9 = 3.566, sent as 3.57. Rounding each weight first would give 3.56.
  expect(JSON.parse(body)).toMatchObject({
    nestId: 12,
    shown,
    birthTypeId: 1,
    totalWeight: '3.57',
    childrenWeight: '1.333,1.333,0.9',
  })
})
