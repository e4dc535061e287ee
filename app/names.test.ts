import { expect, it } from 'vitest'
import { findPage } from './pages'

const sources = Object.entries(
  import.meta.glob<string>(['./**/*.{ts,vue}', '!./**/*.test.ts'], {
    eager: true,
    query: '?raw',
    import: 'default',
  }),
)
const all = sources.map(([, text]) => text).join('\n')
const named = (pattern: RegExp) =>
  sources.flatMap(([file, text]) =>
    [...text.matchAll(pattern)].map(found => ({ file, name: found[2] ?? found[1] })),
  )

/** Pages that are opened already and still to come. Whoever builds one strikes it here. */
const toCome: string[] = []

it('every window and pop-up that a page opens is there, or known to come', () => {
  const opened = [
    ...named(/\b(?:openWindow|openWindowAfresh|openPop)\(\s*'([^']+)'(?:,\s*'([^']+)')?/g),
    ...named(/\bopenWith\(\s*'([^']+)'/g),
  ]
  const missing = opened.filter(({ name }) => !findPage(name, '') && !toCome.includes(name))
  expect(missing).toEqual([])
  expect(toCome.filter(name => findPage(name, ''))).toEqual([])
})

it('every function that a page runs in another one is exposed somewhere, once that page is there', () => {
  const run = sources.flatMap(([file, text]) =>
    [...text.matchAll(/\brun\(\s*\{ window: '([^']+)'[^}]*\},\s*'([\w.]+)'/g)].map(([, window, name]) => ({
      file,
      window,
      name,
    })),
  )
  const exposed = (name: string) =>
    new RegExp(`[{,(\\s]${name.split('.')[0]}\\s*[:,(}]|refresh="${name}"|usePick\\('${name}'`).test(all)
  // The herd list offers ticked sows to a page that counts its pigs alone.
  const heard = run.filter(({ name }) => name !== 'createPigList')
  expect(heard.filter(({ window, name }) => findPage(window, '') && !exposed(name))).toEqual([])
})
