// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { toast } from '@phone/page'
import { whole } from '../inputs'
import FigureLine from './FigureLine.vue'

vi.mock('@phone/page')

let leave = () => {}
beforeEach(() => vi.clearAllMocks())
// Unmounts the lines, so that the next test's search of the whole document finds its own fields
// alone.
afterEach(() => leave())

/**
 * The parent keeps each line's text and hands it back as the model; the fields are returned in the
 * order of the lines.
 */
function open(...lines: object[]) {
  const texts = ref(lines.map(() => ''))
  const app = createApp(() =>
    lines.map((line, place) =>
      h(FigureLine, {
        ...line,
        modelValue: texts.value[place],
        'onUpdate:modelValue': (text: string) => (texts.value[place] = text),
      }),
    ),
  )
  app.mount(document.body)
  leave = () => app.unmount()
  return [...document.querySelectorAll('input')]
}
/** Sign by sign, as fingers do; the text after each. */
async function type(field: HTMLInputElement, text: string) {
  field.focus()
  const after = []
  for (const sign of text) {
    // Each sign joins the text as corrected so far: 1.2 takes a second point, stays 1.2, and the 3
    // then makes it 1.23.
    field.value += sign
    field.dispatchEvent(new Event('input'))
    await nextTick()
    await nextTick()
    after.push(field.value)
  }
  return after
}

it.each([
  ['a count of 120', {}, '120', ['1', '12', '120']],
  ['a weight with one point', { decimal: true }, '1.2.3', ['1', '1.', '1.2', '1.2', '1.23']],
  ['no more than are there', { keep: whole(0, 34) }, '120', ['1', '12', '34']],
  ['pigs that were bought, from 1', { keep: whole(1) }, '05', ['', '5']],
])('a figure takes %s', async (_, line, typed, after) => {
  const [field] = open(line)
  expect(await type(field, typed)).toEqual(after)
  // Figures are corrected without a message; the mock was cleared beforehand, so calls of earlier
  // tests don't count.
  expect(toast).not.toHaveBeenCalled()
})

it('says in its own words what is too much, and begins anew', async () => {
  const check = (text: string) => (Number(text) > 200 ? '数量不能大于200头' : '')
  const [field] = open({ check })
  // 201 is the first text above 200, so the third sign empties the field instead of cutting it
  // back to 20.
  expect(await type(field, '201')).toEqual(['2', '20', ''])
  expect(vi.mocked(toast).mock.calls[0][0]).toBe('数量不能大于200头')
})

it('goes on to the next figure with Enter, past those that stand', async () => {
  // The middle line is read-only and has to be skipped. After the last one no field has the focus,
  // which the DOM reports as the body.
  const [first, , last] = open({}, { readonly: true }, {})
  const enter = (field: HTMLInputElement) =>
    field.dispatchEvent(new KeyboardEvent('keypress', { key: 'Enter', bubbles: true }))
  first.focus()
  enter(first)
  expect(document.activeElement).toBe(last)
  enter(last)
  expect(document.activeElement).toBe(document.body)
})
