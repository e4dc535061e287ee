// Finds the browser for the roads, or installs it where the system's package manager can; '' where there is none.
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { quietly } from './setup.mjs'

export const NEEDED = 'Chromium is needed: install it, or set CHROMIUM to the path of a Chromium or Chrome.'
// The first has no windows of its own, and takes little more than half of the processor's time.
const HEADLESS = 'chromium-headless-shell'
const NAMES = [HEADLESS, 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

/** @param {string[]} names */
export function onPath(...names) {
  for (const name of names)
    for (const folder of (process.env.PATH ?? '').split(delimiter))
      try {
        accessSync(join(folder, name), constants.X_OK)
        return join(folder, name)
      } catch {
        // not here
      }
}

/**
 * @param {string} name
 * @param {string[]} packages
 */
export function install(name, ...packages) {
  if (process.getuid?.() !== 0 || !quietly('apt-get', ['--version']).ok) return
  console.log(`Installing ${name} ...`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  quietly('apt-get', ['update'], { env })
  quietly('apt-get', ['install', '-y', ...packages], { env })
}

export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  // Not every Debian has the first.
  for (const name of [HEADLESS, 'chromium'])
    if (!onPath(...NAMES)) install('Chromium', name, 'fonts-noto-cjk')
  return onPath(...NAMES) ?? ''
}
