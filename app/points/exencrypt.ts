/** The form in which a token stands in the address of a points page. */
const PASSES = 10
const passes = (text: string, pass: (text: string) => string) =>
  Array.from({ length: PASSES }).reduce(pass, text) as string

/** Where each pair of bytes goes when digits are scrambled. */
const PLACES = [5, 2, 7, 0, 3, 6, 1, 4]

export const Exencrypt = {
  qxoCryEnCode: (token: string) => passes(token, btoa),
  qxoCryDeCode: (code: string) => passes(code, atob),

  /** Scrambles up to 32 hexadecimal digits: the bytes of the first half are hidden behind those of the second. */
  creatToken(digits: string) {
    if (digits.length % 2) throw new Error('An odd number of digits')
    const bytes = digits.match(/../g)?.map(pair => parseInt(pair, 16)) ?? []
    const second = bytes.splice(bytes.length / 2)
    return second
      .map((byte, i) => ({ place: PLACES[i], pair: [bytes[i] ^ byte, byte] }))
      .sort((a, b) => a.place - b.place)
      .flatMap(({ pair }) => pair)
      .map(byte => byte.toString(16).padStart(2, '0').toUpperCase())
      .join('')
  },
}
