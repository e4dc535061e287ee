import { ExLoader } from '@/framework/loader'

/** Loads more of a list, of which what is there can be read on meanwhile. */
export async function readOn(more: () => Promise<void>) {
  const loaded = more()
  ExLoader.forcesHide()
  await loaded
}
