// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { onSlipper } from './slider'

it('shows one picture after the other, and the one whose dot was tapped', () => {
  vi.useFakeTimers()
  document.body.innerHTML = '<div id="s3"></div><div id="dots"><i></i><i></i><i></i></div>'
  const strip = document.getElementById('s3')!
  const dots = [...document.getElementById('dots')!.children] as HTMLElement[]
  const shown = () => [strip.style.transform, dots.findIndex(dot => dot.className === 'insp_box3 clearfix')]
  onSlipper('dots')
  vi.advanceTimersByTime(5000)
  expect(shown()).toEqual(['translateX(-100%)', 1])
  vi.advanceTimersByTime(4000)
  dots[2].click()
  vi.advanceTimersByTime(4000)
  expect(shown()).toEqual(['translateX(-200%)', 2])
  vi.advanceTimersByTime(1000)
  expect(shown()).toEqual(['translateX(0%)', 0])
  vi.useRealTimers()
})
