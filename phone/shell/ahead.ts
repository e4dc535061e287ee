/** Fetches all code of the app while nothing else goes on, so that no page has to ask for some after a tap. */
interface Chunk {
  file: string
  css?: string[]
}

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
      void fetch(`/${file}`, { priority: 'low' }).then(
        answer => answer.blob(),
        () => {},
      )
    if (files.length) whenQuiet(next)
  }
  whenQuiet(next)
}
