// npm start: set-up where something changed, then the whole system.
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { dataFile, fail, root, setUp } from './setup.mjs'

if (!existsSync(dirname(dataFile))) fail(`There is no folder for DATA_FILE: ${dataFile}`)
setUp()
// The same farm, from wherever it is started.
process.chdir(root)
await import('../dist/main.js')
