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
import { uptime } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))
export const dataFile = resolve(root, process.env.DATA_FILE || 'farm.db')
const next = join(root, '.setup/next')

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
    mkdirSync(join(root, '.setup'), { recursive: true })
    writeFileSync(join(root, '.setup/data'), dataFile)
  } catch (error) {
    console.warn(`"npm run copy" will need DATA_FILE: ${error.message}`)
  }
}

// Ready-made for Node.js 22 and later, else compiled here.
const isCompiled = parseInt(process.versions.node) < 22
export const database = isCompiled ? 'better-sqlite3' : 'better-sqlite3-13'

/** npm notes what it has installed; a run that was cut off leaves no such note. */
function isInstalled(folder = '') {
  try {
    const there = JSON.parse(read(folder, 'node_modules/.package-lock.json')).packages
    const wanted = Object.entries(JSON.parse(read('package-lock.json')).packages)
    return wanted.every(
      ([path, { version, optional }]) =>
        !path || (optional && path !== `node_modules/${database}`) || there[path]?.version === version,
    )
  } catch {
    return false
  }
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

/** In a process of its own, which a package that is damaged or doesn't fit this Node.js would end. */
const openEmpty = (cwd = root) =>
  quietly(
    process.execPath,
    ['-e', `new (require('${database}'))(':memory:').exec('create table sow (id)')`],
    { cwd },
  )

function checkDatabase(cwd) {
  if (isCompiled && !openEmpty(cwd).ok) {
    console.log('Compiling the database package (a few minutes) ...')
    const { ok, output } = quietly('npm', ['rebuild', database], { cwd })
    if (!ok) failed(output, 'The database package could not be compiled.')
  }
  const { ok, output } = openEmpty(cwd)
  if (!ok) failed(output, `The database package ${database} does not run on this machine.`)
}

const sources = [
  ...['app', 'phone', 'contract', 'backend', 'public', 'index.html', 'frame.html', 'package.json'],
  ...['vite.config.ts', 'vitest.config.ts', 'tsconfig.json'],
  ...['scripts/browsers.mjs', 'scripts/build.mjs', 'scripts/compress.mjs'],
]

const buildParts = ['main.js', 'app']

function stateOf(folder, path) {
  const full = join(folder, path)
  if (!existsSync(full)) return ''
  const stat = statSync(full)
  if (!stat.isDirectory()) return `${path} ${stat.size} ${stat.mtimeMs}\n`
  return readdirSync(full)
    .sort()
    .map(name => stateOf(folder, join(path, name)))
    .join('')
}
const digest = (folder, paths, settings = '') =>
  createHash('sha256')
    .update(paths.map(path => stateOf(folder, path)).join('') + settings)
    .digest('hex')

/** Settings that the app is built with. */
const builtIn = () =>
  Object.entries(process.env)
    .filter(([name]) => name.startsWith('VITE_'))
    .sort()
    .join('\n')
const digestOfSources = () => digest(root, sources, builtIn())

/** A build notes what it was made from, and itself: a power cut may leave it half there. */
function build() {
  console.log('Building the app ...')
  const madeFrom = digestOfSources()
  for (const path of sources) cpSync(join(root, path), join(next, path), { recursive: true })
  const { ok, output } = quietly('nice', [process.execPath, 'scripts/build.mjs'], { cwd: next })
  if (!ok) failed(output, 'The app could not be built.')
  writeFileSync(join(next, 'dist/state'), `${madeFrom} ${digest(join(next, 'dist'), buildParts)}`)
}

/** Whether there is a whole version, which can run while the next one is made. */
export function hasOlder() {
  const state = read('dist/state')
  // Earlier builds have noted only what they were made from.
  return state.length === 64 || (state !== '' && state.endsWith(digest(join(root, 'dist'), buildParts)))
}
const isBuilt = () => hasOlder() && read('dist/state').startsWith(digestOfSources())
export const isReady = ({ built = true } = {}) => isInstalled() && openEmpty().ok && (!built || isBuilt())

/** There, and last changed before this machine was started: a power cut may have come in between. */
export const isFromBefore = path =>
  statSync(path, { throwIfNoEntry: false })?.mtimeMs < Date.now() - uptime() * 1000

const git = (...args) => quietly('git', args)
/** A power cut soon after `git pull` leaves what it brought empty, in the project's folder and in git's own. */
function restoreEmptied() {
  // Either would be in the way of the next `git pull`.
  const left = ['(', '-empty', '-o', '-name', '*.lock', ')', '-mmin', `+${Math.ceil(uptime() / 60)}`]
  quietly('find', ['.git', '-type', 'f', ...left, '-delete'])
  const { ok, output } = git('ls-files', '--modified', '-z')
  // A person may empty a file too.
  const isEmptied = path => existsSync(path) && statSync(path).size === 0 && isFromBefore(path)
  const emptied = (ok ? output.split('\0') : []).filter(path => path && isEmptied(join(root, path)))
  if (!emptied.length) return
  console.log(`Bringing back from git what a power cut has left empty: ${emptied.length} files`)
  const restored = git('checkout', '--', ...emptied)
  if (!restored.ok) console.warn(restored.output)
}

/** Before anything replaces something, or builds on it: the power may go at any moment. */
export const writeToDisk = (folder = root) => quietly('sync', ['-f', folder])

function make(installed, built) {
  rmSync(next, { recursive: true, force: true })
  mkdirSync(next, { recursive: true })
  if (!installed) fetchPackages()
  checkDatabase(installed ? root : next)
  if (built && !isBuilt()) build()
  writeToDisk()
}

/** Makes what is missing. What is in use stays as it is. */
export async function prepare({ built = true } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19))
    throw new Error(`Node.js 20.19 or later is needed; this is ${process.versions.node}.`)
  try {
    restoreEmptied()
    // What `git pull` has just brought.
    writeToDisk()
    const installed = isInstalled()
    try {
      make(installed, built)
    } catch (error) {
      // Packages that a power cut has damaged look whole until they are used.
      if (!installed || !git('diff', '--quiet').ok) throw error
      console.log(`${error.message}\n\nNobody has changed the sources, so it may be the packages.`)
      make(false, built)
    }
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
  const name = hasOlder() && read('dist/app/build.txt')
  if (name) renameSync(join(root, 'dist/app'), join(older, name))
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
  writeToDisk()
}
export const cleanUp = () => rm(next, { recursive: true, force: true })

/** For whoever has nothing running meanwhile. */
export async function setUp(options) {
  if (isReady(options)) return
  try {
    await prepare(options)
    putInPlace()
    await cleanUp()
  } catch (error) {
    fail(error.message)
  }
}
