// Finds the driver of Safari's engine for its road, or installs it where the system's package manager can.
import { install, onPath } from './chromium.mjs'

export const WEBKIT_NEEDED =
  'WebKitWebDriver and xvfb-run are needed: Debian has them in webkit2gtk-driver and xvfb.'

export const findWebKit = () => ['WebKitWebDriver', 'xvfb-run', 'xauth'].every(name => onPath(name))

export function installWebKit() {
  if (!findWebKit()) install('WebKit', 'webkit2gtk-driver', 'xvfb', 'xauth')
  return findWebKit()
}
