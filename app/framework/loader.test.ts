// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { ExLoader } from './loader'

it('uncovers a page as soon as the requests of other windows leave it alone', () => {
  const covered = () => !document.getElementById('Loader')!.classList.contains('uhide')
  const otherWindows = (open: number) => {
    // The browser tells only other windows of a change, so the event is sent by hand.
    localStorage.setItem('RequestCount', String(open))
    dispatchEvent(new Event('storage'))
  }
  ExLoader.Create()
  otherWindows(1)
  expect(covered()).toBe(true)
  otherWindows(3)
  ExLoader.Hide()
  otherWindows(2)
  expect(covered()).toBe(true)
  otherWindows(1)
  expect(covered()).toBe(false)

  otherWindows(3)
  ExLoader.Hide()
  // Covering the page anew cancels the Hide that was still waiting, so even a count of 0 no longer
  // uncovers it.
  ExLoader.Create()
  otherWindows(0)
  expect(covered()).toBe(true)
})
