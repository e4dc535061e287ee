/** What typed texts have to be like, in the form as in the back-end. An emoji is one sign. */

/** Of any carrier: they open new ranges every few years. */
export const MOBILE = /^1[3-9]\d{9}$/

export const newPassword = { rule: /^.{8,20}$/su, problem: '密码必须8到20位' }

export const receiver = {
  consignee: { rule: /^.{1,10}$/su, problem: '收货人姓名最少输入1个字，最多不超过10个字' },
  address: { rule: /^.{5,60}$/su, problem: '详细收货地址最少输入5个字，最多不能超过60个字' },
  phone: { rule: MOBILE, problem: '请填写11位的正确手机号码' },
  zipCode: { rule: /^\d{0,6}$/, problem: '请填写6位正确邮政编码' },
}
const fields = Object.keys(receiver) as (keyof typeof receiver)[]
export function receiverProblem(typed: Record<keyof typeof receiver, string>) {
  const wrong = fields.find(field => !receiver[field].rule.test(typed[field]))
  return wrong && receiver[wrong].problem
}
