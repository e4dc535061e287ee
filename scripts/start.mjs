// npm start: set-up where something changed, then the whole system.
import { setUp } from './setup.mjs'

setUp()
await import('../dist/main.js')
