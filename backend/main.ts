import { accessSync, chmodSync, constants, existsSync } from 'node:fs'
import { createServer } from 'node:http'
import { networkInterfaces } from 'node:os'
import { makeContext } from './core/context'
import { openDatabase } from './core/database'
import { secondAddress } from './core/origins'
import { buildServer } from './core/server'
import { readSettings } from './core/settings'
import { signatureOf } from './core/signing'
import { prepareData } from './firstdata'
import { services } from './services'

/** Codes, sessions and the signing key lie in the data file: nobody else on this machine may read it. */
function keepPrivate(file: string) {
  process.umask(0o077)
  try {
    if (existsSync(file)) chmodSync(file, 0o600)
  } catch {
    console.warn(`Other users of this machine may be able to read ${file}.`)
  }
}

function openData(file: string) {
  try {
    const db = openDatabase(file)
    // A file that may only be read opens too, and would fail at the first entry.
    accessSync(file, constants.W_OK)
    return db
  } catch (error) {
    throw new Error(`The data file ${file} can't be opened: ${(error as Error).message}`, { cause: error })
  }
}

async function start() {
  const settings = readSettings(process.env)
  keepPrivate(settings.dataFile)
  const ctx = makeContext(openData(settings.dataFile), settings)
  prepareData(ctx)

  const app = buildServer(ctx, services)
  await app.ready()
  // The points pages have an origin of their own: the same server on the next port.
  const second = createServer(app.routing)
  await app.listen({ port: settings.port, host: settings.host })
  await new Promise<void>((done, failed) =>
    second.once('error', failed).listen(settings.port + 1, settings.host, done),
  )
  ctx.tell(`The farm app is open at ${settings.publicUrl}`)
  ctx.tell(
    `Points pages: ${secondAddress(settings.publicUrl)}, desk: http://127.0.0.1:${settings.port}/desk?key=${signatureOf(ctx, 'desk')}`,
  )
  ctx.tell(`Data file: ${settings.dataFile}, time zone: ${process.env.TZ}`)
  if (settings.host === '0.0.0.0')
    for (const net of Object.values(networkInterfaces()).flat())
      if (net?.family === 'IPv4' && !net.internal)
        ctx.tell(`In this network: http://${net.address}:${settings.port}`)

  const stop = () => {
    // Browsers hold connections ready that never send anything. Whoever waits for an answer gets it first.
    setTimeout(() => [app.server, second].forEach(server => server.closeAllConnections()), 1000)
    second.close()
    void app.close().then(() => {
      ctx.db.close()
      process.exit(0)
    })
  }
  process.once('SIGINT', stop)
  process.once('SIGTERM', stop)
}

start().catch((error: NodeJS.ErrnoException) => {
  if (error.code === 'EADDRINUSE')
    console.error(`Port ${process.env.PORT ?? 8300} or the next one is in use. Set PORT to another one.`)
  else console.error(error.message)
  process.exit(1)
})
