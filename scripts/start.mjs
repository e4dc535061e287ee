// npm start: set-up where something changed, then the whole system.
import { root, setUp } from './setup.mjs'

setUp()
// The same farm, from wherever it is started.
process.chdir(root)
await import('../dist/main.js')
