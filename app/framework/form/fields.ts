/** What the fields of a page do together. */

/** Enter goes on to the next field that can be typed into; after the last one the keyboard makes room. */
export function toNextField({ target }: Event) {
  const field = target as HTMLInputElement
  const fields = [...document.querySelectorAll<HTMLInputElement>('.van-field input')]
  const next = fields
    .slice(fields.indexOf(field) + 1)
    .find(({ readOnly, disabled }) => !readOnly && !disabled)
  if (next) next.focus()
  else field.blur()
}

let justFocused: EventTarget | null = null
/**
 * For `focusin` and `click`: the first tap on a field marks its text, so that typing replaces it. The browser puts the
 * cursor there between the two.
 */
export function markText({ type, target }: Event) {
  if (!(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) || target.readOnly)
    return
  if (type === 'focusin' || target === justFocused) target.select()
  justFocused = type === 'focusin' ? target : null
}
