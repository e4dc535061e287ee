// Finds the browser for the roads, or installs it where the system's package manager can; '' where there is none.
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { quietly } from './setup.mjs'

export const NEEDED = 'Chromium is needed: install it, or set CHROMIUM to the path of a Chromium or Chrome.'
const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

function onPath() {
  for (const name of NAMES)
    for (const folder of (process.env.PATH ?? '').split(delimiter))
      try {
        accessSync(join(folder, name), constants.X_OK)
        return join(folder, name)
      } catch {
        // not here
      }
}

export function findChromium() {
  const found = process.env.CHROMIUM || onPath()
  if (found) return found
  if (process.getuid?.() === 0 && quietly('apt-get', ['--version']).ok) {
    console.log('Installing Chromium ...')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    quietly('apt-get', ['update'], { env })
    quietly('apt-get', ['install', '-y', 'chromium', 'fonts-noto-cjk'], { env })
  }
  return onPath() ?? ''
}
