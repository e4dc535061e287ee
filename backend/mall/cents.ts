/** Yuan without the crumbs of a calculation. */
export const wholeCents = (yuan: number) => Math.round(yuan * 100) / 100
