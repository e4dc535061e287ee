/*
 * Builds the tree of post tags once, when the module loads: a root, the types below it, and their
 * sub-tags on a third level. A map over the two lower levels then serves the lookups, so finding a
 * code takes no walk through the tree.
 */
import type { TagItem } from '@contract/community'

const ROOT = '1000000'
/** Articles that sell goods; no post bears it. */
export const SHOP_TAG = '2040000'

/** Posts keep the codes. */
const types: [code: string, name: string, below: Record<string, string>][] = [
  ['1010000', '买/求购', { 1010001: '仔猪', 1010002: '种猪', 1010003: '饲料' }],
  ['1020000', '卖/转让', { 1020001: '仔猪', 1020002: '肥猪', 1020003: '种猪' }],
  ['1030000', '求职', {}],
  ['1040000', '招人', {}],
  ['1050000', '公益信息', {}],
  ['1060000', '随便说说', {}],
  ['1070000', '提问', { 1070001: '繁育', 1070002: '疾病', 1070003: '饲养' }],
]
const tag = (tagNo: string, tagName: string, tagLevel: number, parent: string, nodes: TagItem[] = []) => ({
  tagNo,
  tagName,
  tagLevel,
  parentTagCode: parent,
  tagTreeNodes: nodes,
})
export const tagTree: TagItem = tag(
  ROOT,
  '全部',
  1,
  '',
  types.map(([code, name, below]) =>
    tag(
      code,
      name,
      2,
      ROOT,
      Object.entries(below).map(([subCode, sub]) => tag(subCode, sub, 3, code)),
    ),
  ),
)

/**
 * The root is left out, so its code finds nothing here, and neither does the shop's. withSubTags
 * passes such a code through alone, while 1010000 gives itself, 1010001, 1010002 and 1010003.
 */
const known = new Map(
  tagTree.tagTreeNodes.flatMap(type => [type, ...type.tagTreeNodes]).map(one => [one.tagNo, one]),
)
export const tagByCode = (code: string) => known.get(code)

/** A type of post stands for its sub-tags too. */
export const withSubTags = (codes: string[]) =>
  codes.flatMap(code => [code, ...(known.get(code)?.tagTreeNodes ?? []).map(({ tagNo }) => tagNo)])
