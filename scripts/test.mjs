// npm test: everything that CI runs, and a last line that counts it.
import { spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { NEEDED, findChromium } from './chromium.mjs'
import { root, setUp } from './setup.mjs'
import { WEBKIT_NEEDED, installWebKit } from './webkit.mjs'

// Has to come first: the tools below are run from node_modules/.bin.
await setUp()
const chromium = findChromium()
const webkit = installWebKit()

const results = join(root, 'test-results')
// With the old reports gone, a runner that dies before writing its own can't be counted by those
// of an earlier run.
rmSync(results, { recursive: true, force: true })
mkdirSync(results)

let passed = 0
let failed = 0
const bin = name => join(root, 'node_modules/.bin', name)
/**
 * A program that can't be started or is ended by a signal has the status null, which counts as
 * failed too.
 */
const run = (name, args, env = {}) =>
  spawnSync(bin(name), args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } }).status === 0

/** A check that is either in order or not. */
function check(title, name, args) {
  console.log(`\n== ${title}`)
  if (run(name, args)) passed++
  else failed++
}
/** A runner that counts its own tests; one that ends badly without a failed test counts as one failure. */
function tests(title, name, args, env, count) {
  console.log(`\n== ${title}`)
  const fine = run(name, args, env)
  // Stays at zero if the report is missing or unreadable, and the sum below then adds one failure.
  let counts = { passed: 0, failed: 0 }
  try {
    counts = count()
  } catch (error) {
    console.error(`${title}: no results (${error.message})`)
  }
  passed += counts.passed
  // 3 failed tests add 3; 5 passed with a bad exit add 1; a good exit without any passed test adds
  // 1 as well.
  failed += counts.failed || (fine && counts.passed ? 0 : 1)
}
const report = name => JSON.parse(readFileSync(join(results, name), 'utf8'))

check('Linter', 'eslint', ['.'])
check('Formatter', 'prettier', ['--check', '--log-level', 'warn', '.'])
check('Types', 'vue-tsc', ['--noEmit'])
tests(
  'Unit tests',
  'vitest',
  ['run', '--reporter=default', '--reporter=json', '--outputFile.json=test-results/unit.json'],
  {},
  () => {
    const { numPassedTests, numFailedTests } = report('unit.json')
    return { passed: numPassedTests, failed: numFailedTests }
  },
)
// One of the two engines is enough. Without Chromium, the argument `webkit` narrows the run to
// test files with that in their path.
if (chromium || webkit)
  tests(
    'Roads in the browser',
    'playwright',
    ['test', ...(chromium ? [] : ['webkit'])],
    { CHROMIUM: chromium, PLAYWRIGHT_JSON_OUTPUT_FILE: 'test-results/roads.json' },
    () => {
      const { expected, unexpected } = report('roads.json').stats
      return { passed: expected, failed: unexpected }
    },
  )
if (!chromium) console.log(`\n== Roads in Chromium: left out. ${NEEDED}`)
if (!webkit) console.log(`\n== Road in Safari's engine: left out. ${WEBKIT_NEEDED}`)

/**
 * Without both, the last line ends in ", without the roads in Chromium and the one in WebKit".
 */
const leftOut = [!chromium && 'the roads in Chromium', !webkit && 'the one in WebKit']
  .filter(Boolean)
  .join(' and ')
console.log(`\n${passed} passed, ${failed} failed${leftOut && `, without ${leftOut}`}`)
process.exit(failed ? 1 : 0)
