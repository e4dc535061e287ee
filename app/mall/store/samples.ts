/** What the older store's pages show: nobody fills them. */
export interface Sample {
  name: string
  price: number
}
export const samples: Sample[] = [
  { name: '示例教槽料', price: 168 },
  { name: '示例保育料', price: 152 },
  { name: '示例育肥料', price: 126 },
  { name: '示例消毒液', price: 58 },
  { name: '示例电解多维', price: 19.8 },
  { name: '示例补液盐', price: 8.5 },
]
