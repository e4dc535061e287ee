/*
 * Checks the services as a whole against the contract. The first test sends every action the same
 * unsuitable value in its fields and accepts any answer but a server error. The second registers
 * the services on a recorder instead of the real table, to see which kinds of request each way of
 * registering is used for.
 */
import { expect, it } from 'vitest'
import type { Action } from '@contract/action'
import { kindOf } from '@contract/entries'
import type { Actions } from './core/actions'
import { testBackend } from './core/testing'
import { services } from './services'

const contract = import.meta.glob<Record<string, Partial<Action>>>('../contract/*.ts', { eager: true })
/**
 * Contract modules also export codes, names and helpers; only exports with both a method and a
 * path are actions.
 */
const actions = Object.values(contract)
  .flatMap(part => Object.values(part))
  .filter((one): one is Action => Boolean(one?.method && one.path))

it.each([
  ['nothing', ''],
  ['far too much', '9'.repeat(300)],
  ['a page or a day out of reach', '1000000000000000'],
  ['what does not decode', '%'],
  ['a record', { toString: 1 }],
])('no request breaks the back-end when its fields hold %s', async (_name, value) => {
  const back = testBackend(services)
  const { token, farm } = back.login()
  const text = typeof value === 'string' ? value : 'x'
  // A wrong farm would be refused before anything else is looked at.
  const unitId = typeof value === 'string' ? farm : value
  const broken = []
  for (const { method, path, input } of actions) {
    // A list's schema has `items`, the schema of one element; any other input stands in for
    // itself. Comparing the two below therefore tells whether the body must be wrapped in an
    // array.
    const { items = input } = input
    const filled = (value: unknown) =>
      Object.fromEntries(Object.keys(items.properties).map(name => [name, value]))
    const body = { ...filled(value), unitId }
    const { statusCode } = await back.app.inject({
      method,
      url: path.replace(/:\w+/g, encodeURIComponent(text)),
      headers: { token },
      ...(method === 'GET'
        ? { query: { ...filled(text), unitId: String(farm) } }
        : { payload: items === input ? body : [body] }),
    })
    // Paths are gathered instead of failing at the first, so one run names them all.
    if (statusCode >= 500) broken.push(path)
  }
  expect(broken).toEqual([])
})

it('the phone sends no list as a change, and no record that would be booked twice', () => {
  const registered: Record<string, Set<string>> = {}
  // Whatever property a service reads, it gets a function that files the action's kind under that
  // property's name and ignores the handler.
  const on = new Proxy({} as Actions, {
    get:
      (_, way: string) =>
      ({ method, path }: Action) =>
        void (registered[way] ??= new Set()).add(kindOf({ method, address: path })),
  })
  const back = testBackend([])
  for (const service of services) service(on, back.ctx, back.app)
  expect([...registered.read]).toEqual(['asked'])
  const { farmEdit, ownEdit, ownerOnly } = registered
  const eachTime = new Set([...farmEdit, ...ownEdit, ...ownerOnly])
  // Sorted because a set keeps the order of insertion, which here depends on the order of the
  // services.
  expect([...eachTime].sort()).toEqual(['asked', 'order', 'setting'])
})
