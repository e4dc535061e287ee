// npm run dev: the same system, reloading as files change.
import { spawn } from 'node:child_process'
import { connect, createServer as createPipe } from 'node:net'
import { createServer } from 'vite'
import { root, setUp } from './setup.mjs'

// Only the packages are needed: the back-end runs from its sources through tsx, and Vite
// transforms the app's files as they are asked for.
await setUp({ built: false })
const port = Number(process.env.PORT || 8300)
/**
 * By default Vite gets 8300, the second origin 8301 and the back-end 8320.
 */
const backPort = port + 20
const env = {
  ...process.env,
  PORT: String(backPort),
  PUBLIC_URL: `http://127.0.0.1:${port}`,
  APP_FOLDER: 'none',
}
const back = spawn(
  process.execPath,
  ['--import', 'tsx', '--watch-path=backend', '--watch-path=contract', 'backend/main.ts'],
  {
    cwd: root,
    env,
    stdio: 'inherit',
  },
)

const target = { target: `http://127.0.0.1:${backPort}` }
const vite = await createServer({
  root,
  // Several of these may run side by side, each on its port.
  cacheDir: `node_modules/.vite/${port}`,
  server: {
    host: '127.0.0.1',
    port,
    strictPort: true,
    proxy: {
      '^/(api|rest|chart|geocoder|module-api|wechat|download|pic|drawn|share|channel|pay|connect|desk|flgjmaintain)':
        target,
    },
  },
})
// With strictPort a taken port is an error. The back-end has been started by then and could
// outlive this process, so it is ended first.
await vite.listen().catch(error => {
  console.error(error.message)
  back.kill()
  process.exit(1)
})
// The points pages' own origin.
const second = createPipe(socket => {
  // Bytes pass both ways unread, so page loads and web sockets alike reach Vite.
  const other = connect(port, '127.0.0.1')
  socket.pipe(other).pipe(socket)
  socket.on('error', () => other.destroy())
  other.on('error', () => socket.destroy())
}).listen(port + 1, '127.0.0.1')

const stop = () => {
  back.kill()
  second.close()
  void vite.close().then(() => process.exit(0))
}
process.once('SIGINT', stop)
process.once('SIGTERM', stop)
