/** The looks of the one-character tags on cards. */
export const tag = { color: 'var(--accent-soft)', textColor: 'var(--accent)', size: 'medium' } as const
