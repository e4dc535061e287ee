/** The form in which a token stands in the address of a points page. */
const PASSES = 10
const passes = (text: string, pass: (text: string) => string) =>
  Array.from({ length: PASSES }).reduce(pass, text) as string

export const Exencrypt = {
  qxoCryEnCode: (token: string) => passes(token, btoa),
  qxoCryDeCode: (code: string) => passes(code, atob),
}
