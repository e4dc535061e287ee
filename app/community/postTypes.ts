/** The types of posts, in the order in which they are offered. A colour stands behind the tags below a type. */
export const postTypes = [
  { key: 'normal', code: '1060000', label: '随便说说', icon: 'chat-o' },
  { key: 'sell', code: '1020000', label: '卖/转让', icon: 'cash-back-record-o', colour: 'var(--post-sell)' },
  { key: 'buy', code: '1010000', label: '买/求购', icon: 'cart-o', colour: 'var(--post-buy)' },
  { key: 'hire', code: '1040000', label: '招人', icon: 'friends-o', colour: 'var(--post-sell)' },
  { key: 'job', code: '1030000', label: '求职', icon: 'user-o', colour: 'var(--post-job)' },
  { key: 'public', code: '1050000', label: '公益信息', icon: 'like-o', colour: 'var(--post-public)' },
  { key: 'question', code: '1070000', label: '提问', icon: 'question-o' },
] as const satisfies { key: string; code: string; label: string; icon: string; colour?: string }[]

export type PostType = (typeof postTypes)[number]
