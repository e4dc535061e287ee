/** What a person does on a page, for tests. Their file stands the phone in with `vi.mock('@phone/page')`. */
import { afterEach, beforeEach, vi } from 'vitest'
import { createApp, nextTick, type Component } from 'vue'
import * as page from '@phone/page'
import { dictionaries } from '@contract/codes'
import { write } from './framework/storage'

export const phone = vi.mocked(page)

export let leave = () => {}
/** With the properties that a component's page would give it. */
export function open(page: Component, properties?: Record<string, unknown>) {
  const app = createApp(page, properties)
  app.mount(document.body.appendChild(document.createElement('div')))
  leave = () => {
    app.unmount()
    document.body.innerHTML = ''
  }
}

const named = (selector: string, name: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].find(
    found => found.textContent!.trim() === name || found.getAttribute('aria-label') === name,
  )
/** The input of a form's line, by the words that the line begins with. */
export function field(label: string) {
  const line = [...document.querySelectorAll('.van-field')].find(line => line.textContent!.startsWith(label))
  if (!line) throw new Error(`no line ${label}`)
  return line.querySelector<HTMLInputElement>('input, textarea')!
}
export async function type(texts: Record<string, string>) {
  for (const [label, text] of Object.entries(texts)) {
    field(label).value = text
    field(label).dispatchEvent(new Event('input'))
    await nextTick()
  }
  await nextTick()
}
export function press(name: string) {
  const button = named('button, [role=button]', name)
  if (!button) throw new Error(`no button ${name}`)
  button.click()
  return nextTick()
}
/** The text of the latest toast. */
export const said = () => phone.toast.mock.lastCall?.[0]

/** Another page runs what this one exposes, such as a pick-list with its answer. */
export function runHere(name: string, ...answer: unknown[]) {
  type Exposed = { [name: string]: Exposed } & ((...answer: unknown[]) => unknown)
  const found = phone.expose.mock.calls
    .map(([functions]) => name.split('.').reduce((owner, step) => owner?.[step], functions as Exposed))
    .findLast(Boolean)
  if (!found) throw new Error(`nobody exposes ${name}`)
  found(...answer)
  return nextTick()
}

type Sent = { action: string } & Record<string, unknown>
/** The farm accepts whatever a page sends from now on, and gives this answer; here is what it was sent. An answer that throws is none. */
export function farm(answer: object | ((sent: Sent) => object) = {}) {
  const sent: Sent[] = []
  write('QX_EP', { api: 'http://farm' })
  write('QX_PigRecord', { api: 'http://farm' })
  write('QX_MARK', { api: 'http://farm' })
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    const { pathname, searchParams } = new URL(address)
    const reasons = dictionaries[Number(searchParams.get('keyId'))]
    if (reasons) return new Response(JSON.stringify({ result: 1, data: reasons }))
    const action = pathname.split('/').pop()!.replace('.json', '')
    const one = { action, ...(body ? JSON.parse(String(body)) : Object.fromEntries(searchParams)) }
    sent.push(one)
    const given = await (typeof answer === 'function' ? answer(one) : answer)
    return new Response(JSON.stringify({ result: 1, ...given }))
  })
  return sent
}

export const signInAs = (...roles: string[]) =>
  write('UserInfo', { Role: roles.map(role_code => ({ role_code })) })

beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  signInAs('ORG_PIG_OPR')
})
afterEach(() => {
  leave()
  leave = () => {}
})
