/*
 * Runs the measurements named on the command line, or all of them when none is named, one after
 * another, and prints a table for each; phone and screens are left out unless CHROMIUM is set.
 */
import { NEEDED } from '../chromium.mjs'
import { measureBackend } from './backend'
import { measureOthers } from './others'
import { measurePhone } from './phone'
import { measureScreens } from './screens'
import { measureStart } from './start'

const parts = {
  backend: measureBackend,
  others: measureOthers,
  start: measureStart,
  phone: measurePhone,
  screens: measureScreens,
}
const wanted = process.argv.slice(2)
for (const [name, measure] of Object.entries(parts)) {
  if (wanted.length && !wanted.includes(name)) continue
  if (['phone', 'screens'].includes(name) && !process.env.CHROMIUM) {
    console.log(`\n${name}: left out. ${NEEDED}`)
    continue
  }
  console.log(`\n${name}`)
  console.table((await measure()).map(({ met, ...row }) => ({ ...row, '': met ? '' : 'missed' })))
}
