/** Of any carrier: they open new ranges every few years. */
export const MOBILE = /^1[3-9]\d{9}$/
