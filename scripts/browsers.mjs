// The oldest browsers that the app works in, as package.json lists them: { chrome: 87, ... }.
import { readFileSync } from 'node:fs'

const { browserslist } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'))

/** @type {Record<'chrome' | 'firefox' | 'ios_saf', number>} */
export const oldest = Object.fromEntries(
  browserslist.map((/** @type {string} */ line) => {
    const [name, version] = line.split(' >= ')
    return [name, Number(version)]
  }),
)
