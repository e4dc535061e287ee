// Builds the app and the back-end into dist/.
import { build } from 'vite'
import { compress } from './compress.mjs'

await build({ logLevel: 'warn' })
await build({ logLevel: 'warn', build: { ssr: 'backend/main.ts' } })
compress('dist/app')
