/*
 * Runs the real start script in throw-away folders that look like a farm in use whose sources have
 * moved on. farmToUpdate lays out such a folder, with tiny packages and with shell scripts in
 * place of npm and du; start launches scripts/start.mjs in it and hands back what was printed. The
 * tests then judge by that output and by the files left behind. They differ in the npm and build
 * scripts they pass in, and in which files they empty between two starts.
 */
import { execFile, spawnSync } from 'node:child_process'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { expect, it, onTestFinished } from 'vitest'

/** A version that has run, and the sources of a newer one with other packages. */
function farmToUpdate({ npm, build, size = 1000 }: { npm: string; build: string; size?: number }) {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  // Registered before anything is written, so the folder also goes when a later step throws.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const write = (name: string, text: string, mode = 0o644) => {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text, { mode })
  }
  // With 1.0.0 under node_modules and 2.0.0 beside package.json, the installed packages differ
  // from the wanted ones.
  const packages = (version: string) => JSON.stringify({ packages: { 'node_modules/vue': { version } } })
  const database = 'module.exports = class { exec() {} }'
  write('node_modules/.package-lock.json', packages('1.0.0'))
  for (const name of ['better-sqlite3', 'better-sqlite3-13'])
    for (const place of ['registry', 'node_modules']) write(`${place}/${name}/index.js`, database)
  write('dist/state', '0'.repeat(64))
  // The interval makes it behave like a server: it goes on after its line until a signal ends it.
  write('dist/main.js', "console.log('the older version runs'); setInterval(() => {}, 1000)")
  write('dist/app/build.txt', 'older1')

  for (const name of ['setup.mjs', 'start.mjs']) cpSync(join('scripts', name), join(folder, 'scripts', name))
  for (const name of ['app', 'phone', 'contract', 'backend', 'public']) mkdirSync(join(folder, name))
  for (const name of ['index.html', 'frame.html', 'vite.config.ts', 'vitest.config.ts', 'tsconfig.json'])
    write(name, '')
  for (const name of ['browsers', 'compress']) write(`scripts/${name}.mjs`, '')
  write('package.json', '{ "type": "module" }')
  write('package-lock.json', packages('2.0.0'))
  write('scripts/build.mjs', build)
  // As npm does it: all packages go before the first one comes.
  const install = `rm -rf node_modules; mkdir node_modules; ${npm}`
  // The mode lets the shell script be run by its name. `npm rebuild` fails at once; any other call
  // replaces node_modules by what the test's own snippet does.
  write('bin/npm', `#!/bin/sh\nif [ $1 = rebuild ]; then exit 1; fi; ${install}`, 0o755)
  // Whatever is measured, the answer is `size`; 1e12 is printed in full as 1000000000000, which
  // the disk can't hold.
  write('bin/du', `#!/bin/sh\necho ${size} node_modules`, 0o755)
  return folder
}
function start(folder: string) {
  // The given env replaces the whole environment, so no other variable of the test run gets in,
  // and the folder's npm and du are found before the system's. The promise rejects if the script
  // ends with an error code.
  const running = promisify(execFile)(process.execPath, [join(folder, 'scripts/start.mjs')], {
    env: { PATH: `${folder}/bin:${process.env.PATH}` },
  })
  const { child } = running
  // Output comes in pieces and from two streams in no fixed order, so it is collected. Ending at
  // the first phrase alone could cut off the message about the trouble.
  let said = ''
  // An older version that goes on is ended by whoever has started it.
  const hear = (text: string) => {
    said += text
    if (said.includes('the older version runs') && said.includes('goes on')) child.kill()
  }
  child.stdout!.on('data', hear)
  child.stderr!.on('data', hear)
  return running
}

/**
 * The path `../../registry` fits an installation two folders below the farm, as in .setup/next.
 */
const fetched = 'cp -r ../../registry/* node_modules && cp package-lock.json node_modules/.package-lock.json'
const built = `import { mkdirSync, writeFileSync } from 'node:fs'
  mkdirSync('dist/app', { recursive: true })
  writeFileSync('dist/app/build.txt', 'newer1')
  writeFileSync('dist/main.js', "console.log('the newer version runs')")`

it.each([
  {
    trouble: 'the npm registry is away',
    npm: 'echo ECONNREFUSED; exit 1',
    build: built,
    cause: 'The npm registry could not be reached',
  },
  { trouble: 'the build fails', npm: fetched, build: 'oh no', cause: 'The app could not be built.' },
  { trouble: 'the disk is small', npm: fetched, build: built, size: 1e12, cause: 'too little room' },
])(
  'when $trouble, the version that ran before goes on, and nothing else is left',
  async ({ cause, ...farm }) => {
    const folder = farmToUpdate(farm)
    // The second time as after a power cut.
    for (let times = 0; times < 2; times++) {
      const { stdout, stderr } = await start(folder)
      expect(stdout).toContain('the older version runs')
      expect(stderr).toContain(cause)
      expect(existsSync(join(folder, '.setup/next'))).toBe(false)
    }
  },
)

it('a newer version takes over once it is ready, and keeps the pages that phones have open', async () => {
  const folder = farmToUpdate({ npm: fetched, build: built })
  // Other lines about installing and building may stand around this one. The second start below
  // has to print exactly one line, which shows that nothing was made again.
  expect((await start(folder)).stdout).toContain('the newer version runs')
  // The kept folder bears the text that build.txt held: older1.
  expect(existsSync(join(folder, 'dist/older/older1/build.txt'))).toBe(true)
  expect((await start(folder)).stdout).toBe('the newer version runs\n')
})

/**
 * spawnSync doesn't throw when there is no such program but sets `error`; the cases are then
 * skipped.
 */
const hasGit = !spawnSync('git', ['--version']).error
it.runIf(hasGit).each([
  { lost: 'dist/main.js', remade: 'Building' },
  { lost: 'dist/app/build.txt', remade: 'Building' },
  { lost: 'dist/state', remade: 'Building' },
  { lost: 'node_modules/.package-lock.json', remade: 'Installing' },
  {
    lost: 'node_modules/better-sqlite3/index.js node_modules/better-sqlite3-13/index.js',
    remade: 'Installing',
  },
  { lost: 'package-lock.json', remade: 'Bringing back from git' },
  { lost: 'package.json scripts/setup.mjs scripts/start.mjs', remade: 'Building' },
])('after a power cut that has left $lost empty, the next start makes it anew', async ({ lost, remade }) => {
  const folder = farmToUpdate({ npm: fetched, build: built })
  // Brings the newer version fully into place, so that what the last start remakes is due to the
  // emptied files.
  await start(folder)
  const git = (...args: string[]) => promisify(execFile)('git', args, { cwd: folder })
  await git('init', '-q')
  // Nothing is committed, so the index is where git can bring these files back from.
  await git('add', 'package.json', 'package-lock.json', 'scripts')
  writeFileSync(join(folder, '.git/HEAD.lock'), '')
  for (const file of [...lost.split(' '), '.git/HEAD.lock']) {
    truncateSync(join(folder, file))
    // A modification time at the epoch makes the files, the lock among them, look long abandoned.
    utimesSync(join(folder, file), 0, 0)
  }
  // The command is taken from the service lines in the README, so what people copy is what is
  // tested. The dash, systemd's sign that a failure is ignored, is left out. Without such a line
  // this throws.
  const [, beforeStart] = /^ExecStartPre=-(.+)$/m.exec(readFileSync('README.md', 'utf8'))!
  await promisify(execFile)('sh', ['-c', beforeStart], { cwd: folder })
  const { stdout } = await start(folder)
  expect(stdout).toContain(remade)
  expect(stdout).toContain('the newer version runs')
  expect(existsSync(join(folder, '.git/HEAD.lock'))).toBe(false)
})
