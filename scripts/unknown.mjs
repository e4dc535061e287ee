// What the oldest browsers don't know of the language and of a page's objects, as rules for the linter.
import compat from '@mdn/browser-compat-data' with { type: 'json' }
import { oldest } from './browsers.mjs'

const browsers = { chrome: oldest.chrome, firefox: oldest.firefox, safari_ios: oldest.ios_saf }
/** Met in every page. Members of the other objects are too often named like the farm's own. */
const EVERYDAY =
  /^(Array|String|Object|Map|Set|Promise|Iterator|Number|Date|Window|Document|Node|Element|HTMLElement|HTML(Input|Dialog)Element|Event|Navigator|AbortSignal|Blob|URL|URLSearchParams|Response|Crypto)$/

const isKnown = ({ __compat } = {}) =>
  !__compat ||
  Object.entries(browsers).every(([browser, version]) =>
    [__compat.support[browser]]
      .flat()
      .some(
        ({ version_added, version_removed, flags, prefix } = {}) =>
          !version_removed &&
          !flags &&
          !prefix &&
          parseFloat(String(version_added).replace('≤', '')) <= version,
      ),
  )

const objects = [...Object.entries(compat.api), ...Object.entries(compat.javascript.builtins)]
const members = objects.flatMap(([object, parts]) =>
  Object.entries(parts)
    .filter(([, part]) => part.__compat)
    .map(([name, part]) => ({ object, name, known: isKnown(parts) && isKnown(part) })),
)
/** A name counts as unknown when no object at all has a member of that name. */
const known = new Set(members.filter(member => member.known).map(({ name }) => name))
const unknown = new Map(
  members
    .filter(({ object, name }) => EVERYDAY.test(object) && !known.has(name))
    .map(({ object, name }) => {
      const [property, isStatic] = name.split('_static')
      return [property, isStatic === undefined ? { property } : { object, property }]
    }),
)

/** `fine` are names that may be used all the same. */
export const knownEverywhere = (...fine) => ({
  'no-restricted-globals': ['error', ...objects.filter(([, parts]) => !isKnown(parts)).map(([name]) => name)],
  'no-restricted-properties': [
    'error',
    ...[...unknown.values()].filter(({ property }) => !fine.includes(property)),
  ],
  // A page with such an expression doesn't even start.
  'no-restricted-syntax': [
    'error',
    { selector: 'Literal[regex.pattern=/\\(\\?<[=!]/]', message: 'Safari before 16.4 knows no look-behind.' },
  ],
})
