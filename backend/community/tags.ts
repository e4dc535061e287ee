import type { TagItem } from '@contract/community'

const ROOT = '1000000'
/** Articles that sell goods; no post bears it. */
export const SHOP_TAG = '2040000'

const types: [code: number, name: string, below: string[]][] = [
  [1010000, '买/求购', ['仔猪', '种猪', '饲料']],
  [1020000, '卖/转让', ['仔猪', '肥猪', '种猪']],
  [1030000, '求职', []],
  [1040000, '招人', []],
  [1050000, '公益信息', []],
  [1060000, '随便说说', []],
  [1070000, '提问', ['繁育', '疾病', '饲养']],
]
const tag = (code: number, tagName: string, tagLevel: number, parent: string, nodes: TagItem[] = []) => ({
  tagNo: String(code),
  tagName,
  tagLevel,
  parentTagCode: parent,
  tagTreeNodes: nodes,
})
export const tagTree: TagItem = tag(
  Number(ROOT),
  '全部',
  1,
  '',
  types.map(([code, name, below]) =>
    tag(
      code,
      name,
      2,
      ROOT,
      below.map((sub, i) => tag(code + i + 1, sub, 3, String(code))),
    ),
  ),
)

const known = new Map(
  tagTree.tagTreeNodes.flatMap(type => [type, ...type.tagTreeNodes]).map(one => [one.tagNo, one]),
)
export const tagByCode = (code: string) => known.get(code)

/** A type of post stands for its sub-tags too. */
export const withSubTags = (codes: string[]) =>
  codes.flatMap(code => [code, ...(known.get(code)?.tagTreeNodes ?? []).map(({ tagNo }) => tagNo)])
