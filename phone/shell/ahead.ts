/** Fetches the pages' code while nothing else goes on, so that the first opening of a page needs no network. */
interface Chunk {
  file: string
  css?: string[]
  imports?: string[]
}

export async function fetchAhead() {
  if (import.meta.env.DEV) return
  const answer = await fetch('/pages.json').catch(() => null)
  if (!answer?.ok) return
  const chunks = (await answer.json()) as Record<string, Chunk>
  // A set grows while it is walked: the pages, and all that they share.
  const wanted = new Set(Object.keys(chunks).filter(name => name.includes('/pages/')))
  for (const name of wanted) for (const shared of chunks[name].imports ?? []) wanted.add(shared)
  const files = [...wanted].flatMap(name => [chunks[name].file, ...(chunks[name].css ?? [])])
  const whenQuiet = window.requestIdleCallback ?? ((work: () => void) => setTimeout(work, 200))
  const next = () => {
    for (const file of files.splice(0, 10)) {
      const link = document.createElement('link')
      link.rel = 'prefetch'
      link.crossOrigin = ''
      link.href = `/${file}`
      document.head.append(link)
    }
    if (files.length) whenQuiet(next)
  }
  whenQuiet(next)
}
