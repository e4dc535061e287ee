// @vitest-environment happy-dom
import { afterEach, describe, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { Stage } from '@contract/codes'
import type { CardName, ShownSow } from './cardKinds'
import SowCard from './SowCard.vue'

vi.mock('@phone/page')

/**
 * The dates stay the same whatever the day counts are, so a mark of 05/03 or 05/09 tells which of
 * the two was used.
 */
const farrowing = (beginDays: number, endDays: number, fixEventId = 60) => ({
  fixEventId,
  beginDays,
  endDays,
  startDate: '2017-05-03',
  endDate: '2017-05-09',
  todoId: '1',
})
/**
 * The markup in the ear tag has to come out as plain characters; were it rendered, the text would
 * lack the `<i>`.
 */
const pregnant: ShownSow = {
  pigId: 7,
  earTag1: 'M<i>7',
  milestoneId: 3,
  milestoneName: '妊娠',
  days: 58,
  bornDay: 400,
  buildingMsg: '妊娠1舍',
  statusId: 1,
  statusName: '健康',
  nextEvent: farrowing(5, 11),
}

let app: ReturnType<typeof createApp> | undefined
// `onSelectFunc` is kept in localStorage and would change the button of cards drawn by later
// tests.
afterEach(() => {
  app?.unmount()
  localStorage.clear()
})
/**
 * Draws one card at a time: the earlier one is unmounted first, because `text` and `tap` look
 * through the whole document. `taps` keeps the events in the order in which they came.
 */
function draw(sow: Partial<ShownSow>, kind: CardName = 'select') {
  const taps: string[] = []
  const on = { onTick: () => taps.push('tick'), onOpen: () => taps.push('open') }
  app?.unmount()
  app = createApp(SowCard, { sow: { ...pregnant, ...sow }, kind, ...on })
  app.mount(document.body)
  const text = (part = 'article') => document.querySelector(part)?.textContent.replace(/\s/g, '') ?? ''
  const tap = (part: string) => document.querySelector<HTMLElement>(part)!.click()
  return { text, tap, taps }
}

// Gilts are counted by their age, the other two named stages by the days in the stage: a gilt on
// day 3 at the age of 251 shows 251. Without an age only the unit is left, and stage 5 shows
// neither days nor bar.
it.each<[stage: number, days: number, age: number | null, shown: string, strip: string]>([
  [Stage.Pregnant, 58, null, '58天', '50%'],
  [Stage.Weaned, 9, 300, '9天', '100%'],
  [Stage.Weaned, 10, 300, '10天', '94%'],
  [Stage.Gilt, 3, 251, '251天', '94%'],
  [Stage.Gilt, 300, 125, '125天', '50%'],
  [Stage.Gilt, 3, null, '天', '0%'],
  [5, 3, 3, '', '0%'],
])('in stage %i on day %i at the age of %s: "%s", bar %s', (milestoneId, days, bornDay, shown, strip) => {
  const { text } = draw({ milestoneId, days, bornDay })
  expect(text('.days')).toBe(shown)
  expect(document.querySelector<HTMLElement>('.strip')!.style.width).toBe(strip)
})

// The first day is looked at before the last one, so 0 and -2 still read as today. With -3 and 0
// the period is open, since only a last day below 0 is overdue. Event 97 gets no name here, which
// leaves a gap in the sentence.
it.each<[event: ReturnType<typeof farrowing>, kind: CardName, bubble: string, mark: string]>([
  [farrowing(5, 11), 'select', '今离生产还剩5天', '预计05/03'],
  [farrowing(0, -2), 'select', '今进入生产期', ''],
  [farrowing(-3, 0), 'select', '今已进入生产期3天', '预计05/03'],
  [farrowing(-3, 0), 'pick', '今已经入生产期3天', '预计05/03'],
  [farrowing(-12, -2), 'select', '今已超生产期2天', '最迟05/09'],
  [farrowing(5, 11, 97), 'select', '今离还剩5天', '预计05/03'],
])('%o on a card to %s: %s %s', (nextEvent, kind, bubble, mark) => {
  const { text } = draw({ nextEvent }, kind)
  expect([text('.bubble'), text('.mark')]).toEqual([bubble, mark])
})

describe('kinds of cards', () => {
  const sick = { statusId: 2, statusName: '患病', rmdList: ['甲', '乙', '丙'].map(rmdName => ({ rmdName })) }
  // Three parts are tapped, but `select` and `pick` report two events: one tap has no effect
  // there. With three reminders, `select` leaves one out, while the others show all three and
  // still add the dots.
  it.each<[kind: CardName, parts: object, taps: string[]]>([
    ['select', { state: '患病', button: '详情', reminders: '甲乙...' }, ['tick', 'open']],
    ['pick', { state: '', button: '选中', reminders: '甲乙丙...' }, ['open', 'open']],
    ['immuneSelect', { state: '患病', button: '选择', reminders: '甲乙丙...' }, ['tick', 'tick', 'tick']],
  ])('%s', (kind, parts, expected) => {
    // Has to be set before drawing: `select` and `pick` take their button from the same
    // `nextStep`, which is not told the kind of card.
    localStorage.setItem('onSelectFunc', kind === 'pick' ? 'onSelectPigItemTag_wean' : '')
    const { text, tap, taps } = draw(sick, kind)
    expect({ state: text('.state'), button: text('button'), reminders: text('.reminders') }).toEqual(parts)
    expect(text('.earTag')).toBe('耳标:M<i>7')
    for (const part of ['.column', '.earTag', '.reminders']) tap(part)
    expect(taps).toEqual(expected)
  })

  it('show sows without a next event for what they are', () => {
    expect(draw({ nextEvent: null, statusId: Stage.Sold, statusName: '出售' }).text()).toBe(
      '出售耳标号:M<i>7离场',
    )
    expect(draw({ nextEvent: null }).text()).toBe('耳标号:M<i>7异常')
    // A card for immunisations has no timeline, so even a sow that was sold shows her days.
    expect(
      draw({ nextEvent: null, statusId: Stage.Sold, statusName: '出售' }, 'immuneSelect').text('.days'),
    ).toBe('58天')
  })
})
