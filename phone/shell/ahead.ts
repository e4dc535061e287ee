import { messages } from './messages'
import { allFrames } from './windows'

interface Chunk {
  file: string
  css?: string[]
}

/** Fetches all code of the app while nothing else goes on, so that no page has to ask for some after a tap. */
export async function fetchAhead() {
  if (import.meta.env.DEV) return
  const answer = await fetch('/pages.json').catch(() => null)
  if (!answer?.ok) return
  const chunks = (await answer.json()) as Record<string, Chunk>
  const files = Object.values(chunks).flatMap(({ file, css = [] }) => [file, ...css])
  const whenQuiet = window.requestIdleCallback ?? ((work: () => void) => setTimeout(work, 200))
  const next = () => {
    // Not `<link rel="prefetch">`: Firefox forbids it by the page's policy, and Safari doesn't know it.
    for (const file of files.splice(0, 10))
      fetch(`/${file}`, { priority: 'low' })
        .then(answer => answer.blob())
        .catch(() => {})
    if (files.length) whenQuiet(next)
  }
  whenQuiet(next)
}

/** The start window and the one above it, such as the home tab, and nothing is typed in. */
function isQuiet() {
  const frames = allFrames()
  const isTyped = frames.some(({ element }) =>
    [...(element.contentDocument?.querySelectorAll<HTMLInputElement>('input, textarea') ?? [])].some(
      field => field.value !== field.defaultValue,
    ),
  )
  return (
    !isTyped && !messages.dialogs.length && new Set(frames.map(({ opening }) => opening.window)).size <= 2
  )
}

/** The phone goes on with the build that it has open until nobody loses anything by a newer one. */
export async function loadNewer() {
  if (import.meta.env.DEV || !isQuiet()) return
  const answer = await fetch('/build.txt', { cache: 'no-store' }).catch(() => null)
  const build = answer?.ok ? await answer.text() : __BUILD__
  // A network that first wants a log-in answers with a page of its own.
  if (/^\w+$/.test(build) && build !== __BUILD__ && isQuiet()) location.reload()
}
