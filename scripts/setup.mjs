// All that a fresh machine needs before the system can run: packages, and a build of what changed.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))
export const dataFile = resolve(root, process.env.DATA_FILE || 'farm.db')
const marks = join(root, '.setup')

const unwritable = `This user can't write into ${root}.`
/** What the output of a failed command speaks of, and what helps. */
const causes = [
  [/ENOSPC|No space left/i, 'The disk is full.'],
  [/EACCES|EPERM|EROFS|Permission denied|Read-only file system/i, unwritable],
  [
    /rolling back install/,
    'The database package is compiled here, and the headers of Node.js for it could not be fetched from nodejs.org. With Node.js 22 or later nothing is compiled.',
  ],
  [
    /gyp ERR!/,
    'The database package is compiled here. Install python3, make and g++, or take Node.js 22 or later, where nothing is compiled.',
  ],
  [
    /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH/,
    'The npm registry could not be reached from this machine.',
  ],
]

export function fail(...lines) {
  console.error(['', ...lines, ''].join('\n'))
  process.exit(1)
}

function failed(output, otherwise) {
  const [, cause] = causes.find(([words]) => words.test(output)) ?? []
  fail(output.split('\n').slice(-25).join('\n'), cause ?? otherwise)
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
function mark(name, state) {
  try {
    mkdirSync(marks, { recursive: true })
    writeFileSync(join(marks, name), state)
  } catch (error) {
    failed(error.message, unwritable)
  }
}

// Ready-made for Node.js 22 and later, else compiled here.
const isCompiled = parseInt(process.versions.node) < 22
export const database = isCompiled ? 'better-sqlite3' : 'better-sqlite3-13'

/** npm notes what it has installed; a run that was cut off leaves no such note. */
function isInstalled() {
  const there = JSON.parse(read('node_modules/.package-lock.json') || '{"packages":{}}').packages
  const wanted = Object.entries(JSON.parse(read('package-lock.json')).packages)
  return wanted.every(
    ([path, { version, optional }]) =>
      !path || (optional && path !== `node_modules/${database}`) || there[path]?.version === version,
  )
}

/** In a process of its own, which a package that doesn't fit this Node.js would end. */
const openEmptyDatabase = () =>
  quietly(process.execPath, ['-e', `new (require('${database}'))(':memory:').exec('create table sow (id)')`])

/** npm would go on installing after ctrl-C, and be in the way of the next start. */
const INSTALL = "npm ci --no-audit --no-fund --ignore-scripts & trap 'kill -KILL $!' INT TERM; wait $!"

function install() {
  if (!isInstalled()) {
    console.log('Installing packages ...')
    mark('node', '')
    const { ok, output } = quietly('sh', ['-c', INSTALL])
    if (!ok) failed(output, 'The packages could not be installed.')
  }
  if (read('.setup/node') === process.version) return
  if (isCompiled && !openEmptyDatabase().ok) {
    console.log('Compiling the database package (a few minutes) ...')
    const { ok, output } = quietly('npm', ['rebuild', database])
    if (!ok) failed(output, 'The database package could not be compiled.')
  }
  const { ok, output } = openEmptyDatabase()
  if (!ok) failed(output, `The database package ${database} does not run on this machine.`)
  mark('node', process.version)
}

const sources = ['app', 'phone', 'contract', 'backend', 'public', 'index.html', 'frame.html', 'package.json']
const configs = [
  'vite.config.ts',
  'vitest.config.ts',
  'tsconfig.json',
  'scripts/browsers.mjs',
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

/** Settings that the app is built with. */
const builtIn = () =>
  Object.entries(process.env)
    .filter(([name]) => name.startsWith('VITE_'))
    .sort()
    .join('\n')

function build() {
  const state = createHash('sha256')
    .update([...sources, ...configs].map(stateOf).join('') + builtIn())
    .digest('hex')
  if (existsSync(join(root, 'dist/main.js')) && read('.setup/built') === state) return
  console.log('Building the app ...')
  const { ok, output } = quietly(process.execPath, ['scripts/build.mjs'])
  if (!ok) failed(output, 'The app could not be built.')
  mark('built', state)
}

export function setUp({ built = true } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19))
    fail(`Node.js 20.19 or later is needed; this is ${process.versions.node}.`)
  install()
  if (built) build()
}
