// npm test: everything that CI runs, and a last line that counts it.
import { spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { NEEDED, findChromium } from './chromium.mjs'
import { root, setUp } from './setup.mjs'

setUp()
const chromium = findChromium()

const results = join(root, 'test-results')
rmSync(results, { recursive: true, force: true })
mkdirSync(results)

let passed = 0
let failed = 0
const bin = name => join(root, 'node_modules/.bin', name)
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
  let counts = { passed: 0, failed: 0 }
  try {
    counts = count()
  } catch (error) {
    console.error(`${title}: no results (${error.message})`)
  }
  passed += counts.passed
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
if (chromium)
  tests(
    'Roads in the browser',
    'playwright',
    ['test'],
    { CHROMIUM: chromium, PLAYWRIGHT_JSON_OUTPUT_FILE: 'test-results/roads.json' },
    () => {
      const { expected, unexpected, flaky } = report('roads.json').stats
      return { passed: expected + flaky, failed: unexpected }
    },
  )
else console.log(`\n== Roads in the browser: left out. ${NEEDED}`)

console.log(`\n${passed} passed, ${failed} failed${chromium ? '' : ', without the roads in the browser'}`)
process.exit(failed ? 1 : 0)
