/*
 * Reads the raw text of the app's sources, tests left out, and checks by pattern that names passed
 * as strings lead somewhere: opened pages through findPage, functions run in another page by a
 * search of the joined text.
 */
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
/**
 * A second quoted argument wins over the first, since that is the page and the first only the
 * window's name.
 */
const named = (pattern: RegExp) =>
  sources.flatMap(([file, text]) =>
    [...text.matchAll(pattern)].map(found => ({ file, name: found[2] ?? found[1] })),
  )

it('every window and pop-up that a page opens is there', () => {
  const opened = [
    ...named(/\b(?:openWindow|openWindowAfresh|openPop)\(\s*'([^']+)'(?:,\s*'([^']+)')?/g),
    ...named(/\bopenWith\(\s*'([^']+)'/g),
  ]
  // The opener's folder is left empty, so the lookup starts at the top folder.
  expect(opened.filter(({ name }) => !findPage(name, ''))).toEqual([])
})

it('every function that a page runs in another one is exposed somewhere', () => {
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
  expect(heard.filter(({ name }) => !exposed(name))).toEqual([])
})
