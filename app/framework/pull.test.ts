// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { setBounceView, usePull } from './pull'

/**
 * The first `usePull` makes the one label and its listeners, which the tests share. With no
 * component scope the bindings stay as well, and the latest active one takes a pull.
 */
const label = () => document.querySelector('.pull')!.textContent
const touch = (type: string, clientY = 0) =>
  document.body.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), { touches: [{ clientY }] }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('reloads when the finger lets go far enough down, and says so', async () => {
  let loaded = () => {}
  const reload = vi.fn(() => new Promise<void>(resolve => (loaded = resolve)))
  usePull({ top: reload })
  touch('touchstart', 100)
  // The label comes out half the way: 50 px give 25, short of the 56 needed.
  touch('touchmove', 150)
  expect(label()).toBe('下拉刷新...')
  touch('touchend')
  expect(reload).not.toHaveBeenCalled()

  touch('touchstart', 100)
  touch('touchmove', 260)
  expect(label()).toBe('释放刷新...')
  touch('touchend')
  expect(label()).toBe('加载中，请稍等')
  touch('touchstart', 100)
  touch('touchmove', 260)
  touch('touchend')
  expect(reload).toHaveBeenCalledTimes(1)
  // Ends the busy state; left busy at the top edge, the shared label would turn down the pulls of
  // the next tests.
  loaded()
})

it('reloads also while more rows are on their way, and shows the later one to its end', async () => {
  const ends: (() => void)[] = []
  const load = () => vi.fn(() => new Promise<void>(resolve => ends.push(resolve)))
  const [more, reload] = [load(), load()]
  usePull({ top: reload, bottom: more })
  const pull = (from: number, to: number) => {
    touch('touchstart', from)
    touch('touchmove', to)
    touch('touchend')
  }
  // happy-dom lays nothing out, so the page counts as being at both edges. The second pull up is
  // ignored while the first loads, but a pull down still gets through.
  pull(400, 100)
  pull(400, 100)
  pull(100, 400)
  expect([more.mock.calls.length, reload.mock.calls.length]).toEqual([1, 1])
  const out = () => document.querySelector<HTMLElement>('.pull')!.style.getPropertyValue('--out')
  // The older load ends here, but `loads` is 2 by now, so the label stays out for the reload.
  ends[0]()
  await vi.advanceTimersByTimeAsync(0)
  expect(out()).toBe('56px')
  ends[1]()
  await vi.advanceTimersByTimeAsync(0)
  expect(out()).toBe('-20px')
})

it('loads more with the wheel, but only in a turn that began at the end of the page', async () => {
  const loadMore = vi.fn()
  const reload = vi.fn()
  setBounceView(loadMore, reload)
  const turn = () => {
    // A notch counts 100 × 0.4 = 40 px, so four make 160 and bring the label out 80. The 200 ms of
    // quiet then outlast the pause of 160 that ends a turn.
    for (let notch = 0; notch < 4; notch++) dispatchEvent(new WheelEvent('wheel', { deltaY: 100 }))
    vi.advanceTimersByTime(200)
  }
  const page = document.documentElement
  vi.spyOn(page, 'scrollHeight', 'get').mockReturnValue(2000)
  turn()
  expect(loadMore).not.toHaveBeenCalled()
  page.scrollTop = 2000
  turn()
  expect([loadMore.mock.calls.length, reload.mock.calls.length]).toEqual([1, 0])
})

it('reloads the list that is shown, and none beneath an open panel', async () => {
  const [litters, sows] = [vi.fn(), vi.fn()]
  const page = { tab: 'litters', panelOpen: false }
  usePull({ top: litters, active: () => page.tab === 'litters' && !page.panelOpen })
  usePull({ top: sows, active: () => page.tab === 'sows' && !page.panelOpen })
  async function pull() {
    touch('touchstart', 100)
    touch('touchmove', 260)
    touch('touchend')
    // Lets `end` get past its await, or the label would still be busy when the next pull begins.
    await Promise.resolve()
    return [litters.mock.calls.length, sows.mock.calls.length]
  }
  // The wheel test left the page at 2000, where no pull down would count.
  document.documentElement.scrollTop = 0
  expect(await pull()).toEqual([1, 0])
  page.panelOpen = true
  expect(await pull()).toEqual([1, 0])
  Object.assign(page, { tab: 'sows', panelOpen: false })
  expect(await pull()).toEqual([1, 1])
})
