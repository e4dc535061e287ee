// All that a fresh machine needs before the system can run: packages, and a build of what changed.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))
const marks = join(root, '.setup')

export function fail(...lines) {
  console.error(['', ...lines, ''].join('\n'))
  process.exit(1)
}

/** Runs a command and shows its output only when it fails. */
export function quietly(command, args, options = {}) {
  const done = spawnSync(command, args, { cwd: root, encoding: 'utf8', ...options })
  return {
    ok: done.status === 0,
    output: `${done.stdout ?? ''}${done.stderr ?? ''}${done.error?.message ?? ''}`,
  }
}

const read = (...path) => (existsSync(join(root, ...path)) ? readFileSync(join(root, ...path), 'utf8') : '')
const mark = (name, state) => {
  mkdirSync(marks, { recursive: true })
  writeFileSync(join(marks, name), state)
}

/** npm notes what it has installed; a run that was cut off leaves no such note. */
function isInstalled() {
  const there = JSON.parse(read('node_modules/.package-lock.json') || '{"packages":{}}').packages
  const wanted = Object.entries(JSON.parse(read('package-lock.json')).packages)
  return (
    wanted.every(([path, { version, optional }]) => !path || optional || there[path]?.version === version) &&
    // Compiled packages fit one line of Node.js versions only.
    (read('.setup/node') || process.versions.modules) === process.versions.modules
  )
}

function install() {
  if (isInstalled()) return
  console.log('Installing packages (a few minutes the first time) ...')
  const { ok, output } = quietly('npm', ['ci', '--no-audit', '--no-fund'])
  if (ok) return mark('node', process.versions.modules)
  fail(
    output.split('\n').slice(-25).join('\n'),
    /node-gyp|gyp ERR/.test(output)
      ? 'The database package had to be compiled and could not be. Install python3, make and g++ and try again.'
      : 'The packages could not be installed. Is the npm registry reachable from this machine?',
  )
}

const sources = ['app', 'phone', 'contract', 'backend', 'public', 'index.html', 'frame.html', 'package.json']
const configs = [
  'vite.config.ts',
  'vitest.config.ts',
  'tsconfig.json',
  'scripts/build.mjs',
  'scripts/compress.mjs',
]

function stateOf(path) {
  const full = join(root, path)
  if (!existsSync(full)) return ''
  const stat = statSync(full)
  if (!stat.isDirectory()) return `${path} ${stat.size} ${stat.mtimeMs}\n`
  return readdirSync(full)
    .sort()
    .map(name => stateOf(join(path, name)))
    .join('')
}

function build() {
  const state = createHash('sha256')
    .update([...sources, ...configs].map(stateOf).join(''))
    .digest('hex')
  if (existsSync(join(root, 'dist/main.js')) && read('.setup/built') === state) return
  console.log('Building the app ...')
  const { ok, output } = quietly(process.execPath, ['scripts/build.mjs'])
  if (!ok) fail(output, 'The app could not be built.')
  mark('built', state)
}

export function setUp({ built = true } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19))
    fail(`Node.js 20.19 or later is needed; this is ${process.versions.node}.`)
  install()
  if (built) build()
}
