/** The ear tags of an import. */
import type { GuideSow } from './kinds'

export const keepTag = (text: string) => text.replace(/[^A-Za-z0-9_\u4e00-\u9fa5]/g, '')

export const noFigures = () => ({
  stateDays: '',
  birthTimes: '',
  childData: { birthCount: '', livingCount: '', birthWeight: '' },
})
/** One tag a head, counted up from the first number as it was typed: 08 is followed by 09 and 10. */
export function makeTags(prefix: string, first: string, heads: number): GuideSow[] {
  return Array.from({ length: heads }, (_, position) => ({
    earTag: prefix + String(Number(first) + position).padStart(first.length, '0'),
    milestoneId: '',
    sowType: '',
    ...noFigures(),
  }))
}

/** What is wrong with tags that were changed by hand. */
export function tagProblem(sows: GuideSow[]) {
  const tags = sows.map(({ earTag }) => earTag)
  if (tags.includes('')) return '修改耳标不能为空'
  const twice = tags.find((tag, position) => tags.indexOf(tag) < position)
  return twice && `耳标${twice}重复`
}
