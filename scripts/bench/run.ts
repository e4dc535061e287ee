import { measureBackend } from './backend'
import { measurePhone } from './phone'

const parts = { backend: measureBackend, phone: measurePhone }
const wanted = process.argv.slice(2)
for (const [name, measure] of Object.entries(parts)) {
  if (wanted.length && !wanted.includes(name)) continue
  console.log(`\n${name}`)
  console.table((await measure()).map(({ met, ...row }) => ({ ...row, '': met ? '' : 'missed' })))
}
