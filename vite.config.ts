import vue from '@vitejs/plugin-vue'
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { defineConfig, type Plugin } from 'vite'
import { oldest } from './scripts/browsers.mjs'
import { alias } from './vitest.config.ts'

const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8'))
/** 0.14.20 is told as 00.14.0020, the form in which newer versions are announced. */
const appVersion = version
  .split('.')
  .map((part: string, place: number) => part.padStart([2, 2, 4][place], '0'))
  .join('.')
/** Another one for each build; their order is that of the alphabet. */
const build = Date.now().toString(36)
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

/** Told where the app can't run. */
const TOO_OLD = `这个浏览器太旧，打不开丰栏管家。<br><br>安卓手机：请更新浏览器，或安装新版的 Chrome（${oldest.chrome} 以上）或 Firefox（${oldest.firefox} 以上）。<br><br>苹果手机：请在“设置”里把系统更新到 iOS ${oldest.ios_saf} 以上。`
/**
 * The first script of each page, in words that any browser knows. Chrome 87 and Safari 15 are the first that pass its
 * first test; what the second one looks for is the last that browsers learned of all that phone/older.ts brings.
 */
const firstScript = (older: string) => `<script>
      if (!window.BigInt64Array || !window.CSS || !CSS.supports('inset', '0'))
        document.addEventListener('DOMContentLoaded', function () {
          document.body.innerHTML = '<p style="padding: 24px; font: 18px/1.6 sans-serif">${TOO_OLD}</p>'
        })
      else if (!Element.prototype.checkVisibility)
        document.write('<script type="module" src="/${older}"><\\/script>')
    </script>`
const olderBrowsers: Plugin = {
  name: 'older-browsers',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const built = Object.values(bundle).find(({ name }) => name === 'older')
      return html.replace('<title>', `${firstScript(built?.fileName ?? 'phone/older.ts')}\n    <title>`)
    },
  },
}

/** Phones that have the app open look here whether there is a newer one. */
const nameOfBuild: Plugin = {
  name: 'name-of-build',
  generateBundle() {
    this.emitFile({ type: 'asset', fileName: 'build.txt', source: build })
  },
}

// The back-end's own build reads the same aliases from this file: `vite build --ssr backend/main.ts`.
export default defineConfig(({ isSsrBuild }) => ({
  plugins: [vue(), lonePages, olderBrowsers, ...(isSsrBuild ? [] : [nameOfBuild])],
  resolve: { alias, dedupe: ['vue'] },
  define: {
    __APP_VERSION__: JSON.stringify(appVersion),
    __BUILD__: JSON.stringify(build),
  },
  // The back-end starts faster as one file than with its packages' hundreds.
  ssr: { noExternal: true },
  publicDir: isSsrBuild ? false : 'public',
  build: isSsrBuild
    ? { outDir: 'dist', emptyOutDir: false, target: 'node20' }
    : {
        outDir: 'dist/app',
        emptyOutDir: true,
        target: [`chrome${oldest.chrome}`, `firefox${oldest.firefox}`, `ios${oldest.ios_saf}`],
        manifest: 'pages.json',
        // One file of styles, there before any page opens: no page has to wait for its own.
        cssCodeSplit: false,
        // The charts, which load with the first one that opens.
        chunkSizeWarningLimit: 600,
        rollupOptions: {
          input: { index: page('index.html'), frame: page('frame.html'), older: page('phone/older.ts') },
        },
      },
}))
