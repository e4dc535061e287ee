import { accessSync, chmodSync, constants, existsSync } from 'node:fs'
import { createServer } from 'node:http'
import { dirname } from 'node:path'
import { boundServer } from './core/connections'
import { makeContext, type Context, type Settings } from './core/context'
import { serveCopies } from './core/copies'
import { damageOf } from './core/damage'
import { openDatabase } from './core/database'
import { localMoment } from './core/dates'
import { tellAddresses } from './core/networks'
import { buildServer } from './core/server'
import { readSettings } from './core/settings'
import { signatureOf } from './core/signing'
import { prepareData } from './firstdata'
import { services } from './services'

/** Codes, sessions and the signing key lie in the data file: nobody else on this machine may read it. */
function keepPrivate(file: string) {
  try {
    chmodSync(file, 0o600)
  } catch {
    console.warn(`Other users of this machine may be able to read ${file}.`)
  }
}

function openData(file: string) {
  try {
    // What may only be read opens too, and would fail at the first entry, or after a power cut.
    for (const path of [dirname(file), file, `${file}-journal`].filter(existsSync))
      accessSync(path, constants.W_OK)
    return openDatabase(file)
  } catch (error) {
    throw new Error(`The data file ${file} can't be opened: ${(error as Error).message}`, { cause: error })
  }
}

function portProblem({ code }: NodeJS.ErrnoException, { port, host }: Settings) {
  if (code === 'EADDRINUSE') return `Port ${port} or the next one is in use. Set PORT to another one.`
  if (code === 'EACCES') return `This user may not open port ${port}. Set PORT to one from 1024 on.`
  return `HOST must be an address of this machine, not ${host}`
}

/** Both ports are tried before a data file is made or changed. */
async function tryPorts(settings: Settings) {
  const { port, host } = settings
  for (const tried of [port, port + 1]) {
    const server = createServer()
    await new Promise<void>((done, failed) =>
      server
        .once('error', error => failed(new Error(portProblem(error, settings))))
        .listen(tried, host, done),
    )
    await new Promise(done => server.close(done))
  }
}

/** A machine whose clock has no battery goes on from an earlier moment, until it hears the time from a network. */
function checkClock({ db, now, tell }: Context) {
  const latest = db.prepare<[], number>('select at from event order by id desc limit 1').pluck().get() ?? 0
  if (now() < latest)
    tell(
      `The clock of this machine is wrong: it says ${localMoment(now())}, but there is an entry of ${localMoment(latest)}.`,
    )
}

async function run(settings: Settings) {
  await tryPorts(settings)
  process.umask(0o077)
  const db = openData(settings.dataFile)
  keepPrivate(settings.dataFile)
  const ctx = makeContext(db, settings)
  prepareData(ctx)

  const app = buildServer(ctx, services)
  await app.ready()
  // The points pages have an origin of their own: the same server on the next port.
  const second = boundServer(app.routing)
  await app.listen({ port: settings.port, host: settings.host })
  await new Promise<void>((done, failed) =>
    second.once('error', failed).listen(settings.port + 1, settings.host, done),
  )
  const copies = serveCopies(ctx)
  checkClock(ctx)
  tellAddresses(ctx)
  ctx.tell(
    `On this machine, the desk: http://127.0.0.1:${settings.port}/desk?key=${signatureOf(ctx, 'desk')}`,
  )
  ctx.tell(`Data file: ${settings.dataFile}, time zone: ${process.env.TZ}`)

  const stop = () => {
    // Browsers hold connections ready that never send anything. Whoever waits for an answer gets it first.
    setTimeout(() => [app.server, second].forEach(server => server.closeAllConnections()), 1000)
    second.close()
    copies.close()
    void app.close().then(() => {
      ctx.db.close()
      process.exit(0)
    })
  }
  process.once('SIGINT', stop)
  process.once('SIGTERM', stop)
}

async function start() {
  const settings = readSettings(process.env)
  await run(settings).catch((error: Error) => {
    throw new Error(damageOf(error, settings.dataFile) ?? error.message)
  })
}

start().catch((error: Error) => {
  console.error(error.message)
  process.exit(1)
})
