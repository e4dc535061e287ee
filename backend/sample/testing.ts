/*
 * Builds a back-end with the sample farm and talks to it through injected requests, where each
 * login keeps its token in the closure of the `get` and `post` it returns.
 */
import { testBackend } from '../core/testing'
import { prepareData } from '../firstdata'
import { services } from '../services'

const PASSWORD = 'pigfarm123'
export const OWNER = '13800000001'
export const OPERATOR = '13800000002'

/** A new back-end with the sample farm, and its people, who are logged in by their numbers. */
export function sampleFarm(today = '2026-06-15') {
  const { app, ctx, setDay } = testBackend(services, today)
  // Only this copy of the settings switches the sample farm on; the `ctx` handed back keeps the
  // settings it came with.
  prepareData({ ...ctx, settings: { ...ctx.settings, sampleFarm: true, samplePassword: PASSWORD } })
  const ask = async (method: 'GET' | 'POST', url: string, payload?: object, token = '') =>
    (await app.inject({ method, url, payload, headers: { token } })).json()
  return {
    ctx,
    setDay,
    async login(mobile: string) {
      const { token } = await ask('POST', '/api/uic/UserLogin', { mobile, password: PASSWORD })
      return {
        get: (url: string) => ask('GET', url, undefined, token),
        post: (url: string, body: object = {}) => ask('POST', url, body, token),
      }
    },
  }
}
export type Person = Awaited<ReturnType<ReturnType<typeof sampleFarm>['login']>>
