/*
 * Sets up Vitest to compile Vue components and resolve the exported folder aliases.
 */
import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

/**
 * Resolving against this module's URL keeps paths independent of the working directory.
 */
const folder = (name: string) => fileURLToPath(new URL(name, import.meta.url))
export const alias = { '@phone': folder('phone'), '@contract': folder('contract'), '@': folder('app') }

export default defineConfig({
  plugins: [vue()],
  resolve: { alias },
  test: { include: ['{app,backend,contract,phone,scripts}/**/*.test.ts'], testTimeout: 20_000 },
})
