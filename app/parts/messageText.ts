/** What people write to each other travels URI-encoded. */
import { limits } from '@contract/limits'

/** Another app may have sent a text that isn't encoded. */
export function readable(text: string) {
  try {
    return decodeURI(text)
  } catch {
    return text
  }
}

/** As much of a text as can be sent; a sign is never cut in half. */
export function fitting(text: string) {
  let fits = ''
  let length = 0
  for (const sign of text.replace(/\p{Surrogate}/gu, '')) {
    length += encodeURI(sign).length
    if (length > limits.message) break
    fits += sign
  }
  return fits
}
