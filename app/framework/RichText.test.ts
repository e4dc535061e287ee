// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import * as page from '@phone/page'
import { createApp } from 'vue'
import RichText from './RichText.vue'

vi.mock('@phone/page')
/**
 * The same mocked module, typed so that its calls can be read.
 */
const phone = vi.mocked(page)

it('keeps what is to be read, and nothing that could act', () => {
  // A script has to vanish with its text, while the unknown marquee loses just its tag and keeps
  // the words.
  const markup = `<h2 onclick="x()">新料</h2><script>x()</script>
    <p style="color:red;position:fixed">每吨<b>3200</b>元</p><marquee>快来</marquee>
    <img src="https://a.example/1.png" onerror="x()"><a href="https://a.example/">更多</a><a href="javascript:x()">别点</a>`
  createApp(RichText, { markup }).mount(document.body)
  const shown = document.querySelector('.rich')!
  expect(shown.textContent!.replace(/\s/g, '')).toBe('新料每吨3200元快来更多别点')
  expect(shown.innerHTML).not.toMatch(/script|onclick|onerror|position/)
  expect(shown.querySelector('img')!.src).toBe('https://a.example/1.png')
  // Both links are clicked, but only the https one may reach the browser, and it does so through
  // the phone.
  for (const link of shown.querySelectorAll('a')) link.click()
  expect(phone.openInBrowser.mock.calls).toEqual([['https://a.example/']])
})
