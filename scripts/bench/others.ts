/** How long the owner of another farm waits for the home tab while somebody sends all that he can. */
import { mkdtempSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { addDays } from '../../backend/core/dates'
import { openDatabase } from '../../backend/core/database'
import { PASSWORD, System } from '../../tests/system'
import { backToGilts, LONGEST, many, newPen, newSow } from './backend'
import { OWNER, writeFarm } from './farm'
import type { Measured } from './measured'

const SOWS = 2500
const NEIGHBOUR = String(Number(OWNER) + 1)
const HOME = '/api/ep/getHomeSummary.json'

const wholeHerdIsSick = {
  disObj: [{ disObjId: 999, disObjQty: 1, disObjType: 6 }],
  lastDays: 1,
  symptomId: [101],
  symptomPath: [],
}

/** What one account leaves behind, and lists and figures are made of. */
const LEFT = `
create temp table n as with recursive n(i) as (select 1 union all select i + 1 from n where i < 20000) select i from n;
insert into post (account_id, region, place, tag, content, pictures, at)
  select account_id, region, region, 1060000, replace(hex(zeroblob(100)), '0', '猪'), '[]', i
  from n, member join farm on farm.id = farm_id where i <= 1000 and role = 'ORG_PG_ADMIN';
insert into remark (target, target_id, account_id, text, at)
  select 'post', (select min(id) from post where account_id = 1), (select max(account_id) from member), '好', i from n;
insert into plan_item (farm, vaccine_id, kind, type, month_day, dose, valid_days)
  select 1, 1, 1, 2, strftime('%m-%d', '2025-01-01', i || ' days'), 1, 999 from n where i <= 190;
insert into store_receiver (account_id, name, mobile, addr, province_id, city_id)
  select account_id, '张三', '13900000001', '星沙', 430000, 430100 from member where farm_id = 1;
`

interface Load {
  path: string
  /** A text is a form's body. */
  body?: (round: number) => object | string
  /** Sent without a log-in. */
  open?: true
  /** What others do meanwhile; else they look at the home tab. */
  othersLogIn?: true
  times: number
  atOnce: number
}

const loads: Record<string, Load> = {
  'the home tab': { path: HOME, times: 200, atOnce: 50 },
  '1000 sows of the pig list': {
    path: '/api/pigrecord/ListPig_v2.json',
    body: () => ({ pageIndex: 0, pageSize: 1000 }),
    times: 100,
    atOnce: 50,
  },
  'the calendar': { path: '/api/ep/getTodoCalendar.json', times: 200, atOnce: 50 },
  'lists without end': {
    path: '/api/pigrecord/addPigGuide.json',
    body: () => ({ sowList: many(330_000, () => ({})) }),
    times: 50,
    atOnce: 25,
  },
  '2000 sows with tags of 300 signs': {
    path: '/api/pigrecord/addPigGuide.json',
    body: () => ({ sowType: 1, sowList: many(2000, () => ({ ...newSow(1), earTag: 'x'.repeat(300) })) }),
    times: 20,
    atOnce: 10,
  },
  "500 matings with a boar's tag of 19,000 signs": {
    path: '/api/ep/eventProcess.json',
    body: () => ({
      pigfixeventId: 30,
      obj: many(500, number => ({ pigId: number + 1, todoId: '' })),
      confirmPropResult: JSON.stringify({ malepigid: 'x'.repeat(19_000) }),
      eventOccurDate: '2025-01-01',
    }),
    times: 50,
    atOnce: 25,
  },
  'a disease described with 150,000 signs': {
    path: '/api/diseases/v1/add.json',
    body: () => ({ ...wholeHerdIsSick, symptomContent: '咳'.repeat(150_000) }),
    times: 50,
    atOnce: 25,
  },
  'forms with 500,000 fields': {
    path: '/api/ep/getHomeSummary.json',
    body: () => many(500_000, () => 'a').join('&'),
    times: 50,
    atOnce: 25,
  },
  'points of the map, without a log-in': {
    path: '/api/geocode/regeo.json?latitude=28.2&longitude=113',
    open: true,
    times: 2000,
    atOnce: 400,
  },
  'log-ins with the right password': {
    path: '/api/uic/UserLogin.json',
    body: () => ({ mobile: OWNER, password: PASSWORD }),
    open: true,
    othersLogIn: true,
    times: 600,
    atOnce: 200,
  },
  'codes asked for, without a log-in': {
    path: `/api/uic/SendCode.json?mobile=${OWNER}&type=2`,
    open: true,
    times: 2000,
    atOnce: 400,
  },
  'codes guessed, without a log-in': {
    path: '/api/uic/ResetPwd.json',
    body: round => ({ mobile: OWNER, key: String(round), newPwd: PASSWORD }),
    open: true,
    times: 2000,
    atOnce: 400,
  },
  'wrong passwords, without a log-in': {
    path: '/api/uic/UserLogin.json',
    body: round => ({ mobile: OWNER, password: `guess${round}` }),
    open: true,
    times: 1000,
    atOnce: 400,
  },
  '2000 sows moved': {
    path: '/api/pigrecord/changeLocation.json',
    body: () => ({ locationId: 1, pigs: many(2000, number => ({ id: number + 1 })) }),
    times: 18,
    atOnce: 6,
  },
  '100 sows set back to gilts': {
    path: '/api/pigrecord/changePigMilestone.json',
    body: round =>
      backToGilts(addDays('2025-01-01', round), round ? addDays('2025-01-01', round - 1) : undefined),
    times: 30,
    atOnce: 10,
  },
  '500 pens typed in': {
    path: '/api/pigrecord/addBatchGuide.json',
    body: () => ({ batchPigs: many(500, newPen) }),
    times: 20,
    atOnce: 5,
  },
  '2000 sows typed in with their litters': {
    path: '/api/pigrecord/addPigGuide.json',
    body: round => ({ sowType: 1, sowList: many(2000, number => newSow(round * 2000 + number)) }),
    times: 12,
    atOnce: 6,
  },
  'the calendar of 20,000 sows with 190 immunisations a year': {
    path: '/api/ep/getTodoCalendar.json',
    times: 20,
    atOnce: 10,
  },
  'orders of 900 times the same goods': {
    path: '/api/store/OrderSave.json',
    body: () => ({ receiverId: 1, receiverMemo: '', data: many(900, () => ({ goodsId: 1, qty: 1 })) }),
    times: 100,
    atOnce: 25,
  },
  'a list of them': {
    path: '/api/store/ListOrder.json?indexPage=0&pageSize=1&orderStatus=-1',
    times: 100,
    atOnce: 50,
  },
  'comments received, 20,000 of them': {
    path: '/api/bulletin/v1/get-unread-message-list?page=0&size=1000&count=20000&currentTime=',
    times: 50,
    atOnce: 25,
  },
  'a house renamed': {
    path: '/api/pigrecord/editPigLocation.json',
    body: round => {
      const [from, to] = round % 2 ? ['后备2舍', '后备1舍'] : ['后备1舍', '后备2舍']
      return { locId: 1, roomId: to, shown: { roomId: from } }
    },
    times: 20,
    atOnce: 5,
  },
}

function send(system: System, token: string, { path, body, open, times, atOnce }: Load) {
  const bodies = many(times, round => {
    const sent = body?.(round)
    return typeof sent === 'object' ? JSON.stringify(sent) : sent
  })
  const type = typeof body?.(0) === 'string' ? 'x-www-form-urlencoded' : 'json'
  const headers = { ...(!open && { token }), 'content-type': `application/${type}` }
  async function sendSome() {
    while (bodies.length) {
      const body = bodies.shift()
      const answer = await fetch(system.address + path, { method: body ? 'POST' : 'GET', headers, body })
      const text = await answer.text()
      if (!open && text.includes('"result":-1')) throw new Error(`${path}: the session has ended`)
    }
  }
  return Promise.all(many(atOnce, sendSome))
}

const CONNECTIONS = 200
/** Thousands of requests on each connection, without a log-in, and no answer is read. */
async function flood({ address }: System) {
  const requests = 'GET /api/uic/get-env-data.json HTTP/1.1\r\nHost: farm\r\n\r\n'.repeat(5000)
  for (let times = 0; times < CONNECTIONS; times++) {
    const socket = connect(Number(new URL(address).port), '127.0.0.1').on('error', () => {})
    socket.setTimeout(100, () => socket.destroy())
    socket.write(requests)
    await new Promise(done => socket.once('close', done))
  }
}

const LISTS = 95
/** All of them at once, several times. */
async function leaveUnread({ address }: System, token: string) {
  const body = JSON.stringify({ page: 0, size: 1000 })
  const request = [
    'POST /api/bulletin/v1/get-blog-list HTTP/1.1',
    'Host: farm',
    `token: ${token}`,
    'content-type: application/json',
    `content-length: ${body.length}`,
    '',
    body,
  ].join('\r\n')
  for (let times = 0; times < 3; times++) {
    const sockets = many(LISTS, () => connect(Number(new URL(address).port), '127.0.0.1'))
    for (const socket of sockets)
      socket
        .on('error', () => {})
        .pause()
        .write(request)
    await pause(3000)
    for (const socket of sockets) socket.destroy()
  }
}

async function slowest(ask: () => Promise<unknown>, load: Promise<unknown>) {
  let isOver = false
  const work = load.finally(() => (isOver = true))
  let most = 0
  while (!isOver) {
    const from = performance.now()
    await ask()
    most = Math.max(most, performance.now() - from)
  }
  await work
  return most
}

export async function measureOthers(): Promise<Measured[]> {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  const file = join(folder, 'farm.db')
  writeFarm(file, SOWS, 2)
  const db = openDatabase(file)
  db.exec(LEFT)
  db.close()
  const system = new System({ DATA_FILE: file, SAMPLE_FARM: 'off' })
  try {
    await system.start()
    const [busy, neighbour] = [await system.login(OWNER), await system.login(NEIGHBOUR)]
    const lookAtHome = () => system.request(HOME, neighbour.token)
    // The first time its own herd is derived.
    await lookAtHome()
    const rows: Measured[] = []
    const measure = async (what: string, load: Promise<unknown>, ask = lookAtHome) => {
      const most = await slowest(ask, load)
      rows.push({
        what,
        figure: `others wait ${most.toFixed(0)} ms at most`,
        goal: `at most ${LONGEST} ms`,
        met: most <= LONGEST,
      })
    }
    await measure(`${LISTS} lists of 1000 posts that nobody reads`, leaveUnread(system, busy.token))
    // Log-ins without end close the session that the others need.
    const inside = Object.entries(loads).filter(([, { open }]) => !open)
    const outside = Object.entries(loads).filter(([, { open }]) => open)
    for (const [what, load] of [...inside, ...outside])
      await measure(
        `${what}, ${load.times} times, ${load.atOnce} at once`,
        send(system, busy.token, load),
        load.othersLogIn && (() => system.login(NEIGHBOUR)),
      )
    await measure(`5000 requests at once whose answers nobody reads, ${CONNECTIONS} times`, flood(system))
    return rows
  } finally {
    await system.end()
    rmSync(folder, { recursive: true, force: true })
  }
}
