/*
 * Builds a whole server over a database in memory and gives a test the means to act as a logged-in
 * user. Requests go in through inject, so no port is opened, and come back as parsed JSON. The
 * variable now is the clock of the context: setDay and wait move it, and later requests see the
 * new time. A login writes account and membership straight into the tables and opens a session,
 * whose token its get and post then send.
 */
import type { RoleCode } from '@contract/codes'
import { makeContext } from './context'
import { openDatabase } from './database'
import { buildServer, type Service } from './server'
import { openSession } from './sessions'

/** A back-end in memory whose day the test sets, and requests without a port. */
export function testBackend(services: Service[], today = '2026-06-15') {
  // The clock below is set at +08:00, so local dates must be worked out in the same zone wherever
  // the tests run.
  process.env.TZ = 'Asia/Shanghai'
  let now = Date.parse(`${today}T10:00:00+08:00`)
  const told: string[] = []
  const ctx = makeContext(
    openDatabase(':memory:'),
    {
      port: 8300,
      host: '127.0.0.1',
      dataFile: ':memory:',
      publicUrl: 'http://127.0.0.1:8300',
      appOrigins: [],
      sampleFarm: false,
      samplePassword: '',
      appUpdate: null,
      storePhone: '',
      appFolder: '',
    },
    () => now,
  )
  ctx.tell = line => told.push(line)
  const app = buildServer(ctx, services)

  async function send(method: 'GET' | 'POST', url: string, token: string, body?: object, headers = {}) {
    const answer = await app.inject({ method, url, payload: body, headers: { token, ...headers } })
    return answer.json()
  }

  /** A bare farm without houses, reminders or vaccines. */
  const newFarm = () =>
    Number(
      ctx.db
        .prepare(
          `insert into farm (name, contact, province, city, district, region, address, lat, lng, created_at)
             values ('测试猪场', '张三', '湖南省', '长沙市', '长沙县', '430121', '星沙', 28.2, 113.1, ?)`,
        )
        .run(now).lastInsertRowid,
    )

  return {
    ctx,
    app,
    farm: newFarm,
    told,
    setDay: (day: string) => void (now = Date.parse(`${day}T10:00:00+08:00`)),
    wait: (ms: number) => void (now += ms),
    /** An account of a new or given farm, logged in. */
    login(role: RoleCode = 'ORG_PG_ADMIN', farm = newFarm()) {
      // The count of accounts makes the number: the first gets 13900000000, the second
      // 13900000001.
      const mobile = `139${String(ctx.db.prepare('select count(*) from account').pluck().get()).padStart(8, '0')}`
      const account = Number(
        ctx.db.prepare('insert into account (mobile, created_at) values (?, ?)').run(mobile, now)
          .lastInsertRowid,
      )
      // A farm of 0 gives an account without a farm, because the default replaces undefined but
      // not 0.
      if (farm) ctx.db.prepare('insert into member values (?, ?, ?)').run(account, farm, role)
      const token = openSession(ctx, account)
      return {
        token,
        account,
        farm,
        mobile,
        get: (url: string, headers = {}) => send('GET', url, token, undefined, headers),
        post: (url: string, body: object = {}, headers = {}) => send('POST', url, token, body, headers),
      }
    },
  }
}
export type TestBackend = ReturnType<typeof testBackend>
