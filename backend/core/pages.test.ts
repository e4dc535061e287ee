/*
 * Builds a present and an older app in a temporary folder, serves both with `servePages`, and
 * checks which build's file each request gets and whether the browser may keep it for good.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import Fastify from 'fastify'
import { expect, it, onTestFinished } from 'vitest'
import type { Context } from './context'
import { servePages } from './pages'

it('a phone that was open during an update gets the pages of its own build, and only those are kept', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'farm-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // The present build is named by the text in `build.txt`, an older one by its folder beside
  // `app`: here `newer` and `first`.
  for (const [name, text] of [
    ['app/build.txt', 'newer'],
    ['app/frame.html', 'newer frame'],
    ['app/assets/new.js', 'newer code'],
    ['older/first/frame.html', 'first frame'],
    ['older/first/assets/old.js', 'first code'],
    ['older/first/assets/old.js.br', 'first code, compressed'],
  ]) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  const app = Fastify()
  // Injected requests ask for localhost unless told otherwise. With the same name in `publicUrl`,
  // no page request is redirected.
  const settings = { appFolder: join(folder, 'app'), publicUrl: 'http://localhost:80', port: 80 }
  servePages(app, { settings } as Context)
  // Gives the body, and whether it was marked as immutable.
  const get = async (url: string, headers = {}) => {
    const { body, headers: got } = await app.inject({ url, headers })
    return [body, String(got['cache-control']).includes('immutable')]
  }

  expect(await get('/frame.html?newer')).toEqual(['newer frame', true])
  expect(await get('/frame.html?first')).toEqual(['first frame', true])
  // The file is missing in the present build, so it is found in the next root.
  expect(await get('/assets/old.js')).toEqual(['first code', true])
  expect(await get('/assets/old.js', { 'accept-encoding': 'br' })).toEqual(['first code, compressed', true])
  // That phone loads anew, and nothing of it may stay in its browser.
  expect(await get('/frame.html?forgotten')).toEqual(['newer frame', false])
})
