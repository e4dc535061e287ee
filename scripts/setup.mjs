// All that a fresh machine needs before the system can run: packages, and a build of what changed. Both are made aside,
// in .setup/next, and put in place once everything is there: until then the version before can run.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statfsSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { rm } from 'node:fs/promises'
import { connect } from 'node:net'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))
export const dataFile = resolve(root, process.env.DATA_FILE || 'farm.db')
const marks = join(root, '.setup')
const next = join(marks, 'next')

const unwritable = `This user can't write into ${root}.`
/** What the output of a failed command speaks of, and what helps. */
const causes = [
  [/ENOSPC|No space left/i, 'The disk has too little room.'],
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
  throw new Error([...output.split('\n').slice(-25), cause ?? otherwise].join('\n'))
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

/** The running system that has a data file open makes copies for whoever asks there. */
export async function systemWith(file) {
  const system = connect(`${file}.copy`)
  return once(system, 'connect').then(
    () => system,
    () => undefined,
  )
}

// A shell doesn't know the settings of a service, so `npm start` notes its data file.
const noted = () => read('.setup/data') || join(root, 'farm.db')
export const dataFileToCopy = () => (process.env.DATA_FILE ? dataFile : noted())
export async function noteDataFile() {
  // Another system may be tried beside the farm's own.
  const running = await systemWith(noted())
  running?.destroy()
  if (running || noted() === dataFile) return
  try {
    mark('data', dataFile)
  } catch (error) {
    console.warn(`"npm run copy" will need DATA_FILE: ${error.message}`)
  }
}

// Ready-made for Node.js 22 and later, else compiled here.
const isCompiled = parseInt(process.versions.node) < 22
export const database = isCompiled ? 'better-sqlite3' : 'better-sqlite3-13'

/** npm notes what it has installed; a run that was cut off leaves no such note. */
function isInstalled(folder = '') {
  const there = JSON.parse(read(folder, 'node_modules/.package-lock.json') || '{"packages":{}}').packages
  const wanted = Object.entries(JSON.parse(read('package-lock.json')).packages)
  return wanted.every(
    ([path, { version, optional }]) =>
      !path || (optional && path !== `node_modules/${database}`) || there[path]?.version === version,
  )
}

/** The farm's people go first. npm would go on installing after ctrl-C, and be in the way of the next start. */
const INSTALL = "nice npm ci --no-audit --no-fund --ignore-scripts & trap 'kill -KILL $!' INT TERM; wait $!"

/** The farm goes on writing meanwhile. */
const LEFT_FREE = 200_000_000
/** Beside the packages in use there have to be the next ones, and half as much in npm's cache. */
function checkRoom() {
  const { output } = quietly('du', ['-sk', 'node_modules'])
  const { bavail, bsize } = statfsSync(root)
  const missing = 1.5 * 1024 * parseInt(output) + LEFT_FREE - bavail * bsize
  if (missing > 0) throw new Error(`The disk has ${Math.ceil(missing / 1e6)} MB too little room.`)
}

function fetchPackages() {
  checkRoom()
  console.log('Installing packages ...')
  for (const name of ['package.json', 'package-lock.json', '.npmrc'])
    if (existsSync(join(root, name))) cpSync(join(root, name), join(next, name))
  const { ok, output } = quietly('sh', ['-c', INSTALL], { cwd: next })
  if (!ok || !isInstalled('.setup/next')) failed(output, 'The packages could not be installed.')
}

function checkDatabase(cwd) {
  // In a process of its own, which a package that doesn't fit this Node.js would end.
  const openEmpty = () =>
    quietly(
      process.execPath,
      ['-e', `new (require('${database}'))(':memory:').exec('create table sow (id)')`],
      { cwd },
    )
  if (isCompiled && !openEmpty().ok) {
    console.log('Compiling the database package (a few minutes) ...')
    const { ok, output } = quietly('npm', ['rebuild', database], { cwd })
    if (!ok) failed(output, 'The database package could not be compiled.')
  }
  const { ok, output } = openEmpty()
  if (!ok) failed(output, `The database package ${database} does not run on this machine.`)
  mark('node', process.version)
}

const sources = [
  ...['app', 'phone', 'contract', 'backend', 'public', 'index.html', 'frame.html', 'package.json'],
  ...['vite.config.ts', 'vitest.config.ts', 'tsconfig.json'],
  ...['scripts/browsers.mjs', 'scripts/build.mjs', 'scripts/compress.mjs'],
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

/** Of all that a build is made from. */
const digest = () =>
  createHash('sha256')
    .update(sources.map(stateOf).join('') + builtIn())
    .digest('hex')

function build() {
  console.log('Building the app ...')
  const state = digest()
  for (const path of sources) cpSync(join(root, path), join(next, path), { recursive: true })
  const { ok, output } = quietly('nice', [process.execPath, 'scripts/build.mjs'], { cwd: next })
  if (!ok) failed(output, 'The app could not be built.')
  writeFileSync(join(next, 'dist/state'), state)
}

const isChecked = () => read('.setup/node') === process.version
const isBuilt = () => existsSync(join(root, 'dist/main.js')) && read('dist/state') === digest()
export const isReady = () => isInstalled() && isChecked() && isBuilt()
/** Whether there is a version to run while the next one is made. */
export const hasOlder = () => existsSync(join(root, 'dist/main.js'))

/** Makes what is missing. What is in use stays as it is. */
export async function prepare({ built = true } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19))
    throw new Error(`Node.js 20.19 or later is needed; this is ${process.versions.node}.`)
  try {
    rmSync(next, { recursive: true, force: true })
    mkdirSync(next, { recursive: true })
    const installed = isInstalled()
    if (!installed) fetchPackages()
    if (!installed || !isChecked()) checkDatabase(installed ? root : next)
    if (built && !isBuilt()) build()
  } catch (error) {
    // The farm needs the room. What resists is in the way of the next start alone.
    await cleanUp().catch(() => {})
    if (error.code) failed(error.message, `${next} could not be written.`)
    throw error
  }
}

/** Phones that have an older version open go on with it: so many stay. */
const OLDER = 10
/** Each under the name that its phones ask for. */
function keepOlder() {
  const older = join(next, 'dist/older')
  if (existsSync(join(root, 'dist/older'))) renameSync(join(root, 'dist/older'), older)
  else mkdirSync(older)
  const app = join(root, 'dist/app')
  if (existsSync(app)) renameSync(app, join(older, read('dist/app/build.txt')))
  for (const build of readdirSync(older).sort().slice(0, -OLDER))
    rmSync(join(older, build), { recursive: true })
}

/** A matter of moments: what it replaces is deleted later, by `cleanUp`. */
export function putInPlace() {
  if (existsSync(join(next, 'dist'))) keepOlder()
  for (const name of ['node_modules', 'dist']) {
    if (!existsSync(join(next, name))) continue
    if (existsSync(join(root, name))) renameSync(join(root, name), join(next, `former ${name}`))
    renameSync(join(next, name), join(root, name))
  }
}
export const cleanUp = () => rm(next, { recursive: true, force: true })

/** For whoever has nothing running meanwhile. */
export async function setUp(options) {
  try {
    await prepare(options)
    putInPlace()
    await cleanUp()
  } catch (error) {
    fail(error.message)
  }
}
