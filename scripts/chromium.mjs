// Finds the browser for the roads, or installs it where the system's package manager can; '' where there is none.
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { quietly } from './setup.mjs'

export const NEEDED = 'Chromium is needed: install it, or set CHROMIUM to the path of a Chromium or Chrome.'
const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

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
  const found = process.env.CHROMIUM || onPath(...NAMES)
  if (found) return found
  install('Chromium', 'chromium', 'fonts-noto-cjk')
  return onPath(...NAMES) ?? ''
}
