import vue from '@vitejs/plugin-vue'
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { defineConfig, type Plugin } from 'vite'
import { alias } from './vitest.config.ts'

const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8'))
/** 0.14.20 is told as 00.14.0020, the form in which newer versions are announced. */
const appVersion = version
  .split('.')
  .map((part: string, place: number) => part.padStart([2, 2, 4][place], '0'))
  .join('.')
const page = (name: string) => fileURLToPath(new URL(name, import.meta.url))

/** Pages that are asked for by their own address, as the built system's server does it. */
const lonePages: Plugin = {
  name: 'lone-pages',
  configureServer: server =>
    void server.middlewares.use((request, _answer, next) => {
      if (/^\/QX_\w+\.html/.test(request.url ?? '')) request.url = '/frame.html'
      next()
    }),
}

// The back-end's own build reads the same aliases from this file: `vite build --ssr backend/main.ts`.
export default defineConfig(({ isSsrBuild }) => ({
  plugins: [vue(), lonePages],
  resolve: { alias, dedupe: ['vue'] },
  define: {
    __APP_VERSION__: JSON.stringify(appVersion),
    __BUILD__: JSON.stringify(Date.now().toString(36)),
  },
  // The back-end starts faster as one file than with its packages' hundreds.
  ssr: { noExternal: true },
  publicDir: isSsrBuild ? false : 'public',
  build: isSsrBuild
    ? { outDir: 'dist', emptyOutDir: false, target: 'node20' }
    : {
        outDir: 'dist/app',
        emptyOutDir: true,
        target: ['chrome80', 'safari14'],
        manifest: 'pages.json',
        // One file of styles, there before any page opens: no page has to wait for its own.
        cssCodeSplit: false,
        // The charts, which load with the first one that opens.
        chunkSizeWarningLimit: 600,
        rollupOptions: { input: { index: page('index.html'), frame: page('frame.html') } },
      },
}))
