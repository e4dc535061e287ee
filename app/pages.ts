import type { Component } from 'vue'

type Loader = () => Promise<{ default: Component }>
const modules = import.meta.glob<{ default: Component }>('./*/pages/**/*.vue')

/** Pages by their address: `app/herd_import/pages/AddPigs/addpig.vue` is "AddPigs/addpig". */
export const pages = new Map<string, Loader>(
  Object.entries(modules).map(([file, load]) => [file.replace(/^.*?\/pages\/|\.vue$/g, ''), load]),
)

/** A bare name is looked for beside the page that opens it first, then in the top folder, then anywhere. */
export function findPage(page: string, from: string, known: Iterable<string> = pages.keys()) {
  const names = new Set(known)
  const path = page.replace(/\.html$/, '')
  const folder = from.includes('/') ? from.slice(0, from.lastIndexOf('/') + 1) : ''
  const beside = new URL(folder + path, 'http://x/').pathname.replace(/^\//, '')
  const last = `/${path.split('/').pop()}`
  return (
    [beside, path].find(name => names.has(name)) ?? [...names].find(name => `/${name}`.endsWith(last)) ?? null
  )
}
