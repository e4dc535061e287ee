// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { toast } from '@phone/page'
import { backButtonState, PUB_BTNSAVE_ENABLE, setLocatValue } from './elements'
import { checkTextLength1 } from './typing'
import { babynumInput, checkLeaveDatevalue, infantleaveInput } from './weaning'

vi.mock('@phone/page')

/**
 * Also used for buttons and boxes; the type just saves further casts.
 */
const field = (id: string) => document.getElementById(id) as HTMLInputElement
const said = () => vi.mocked(toast).mock.calls.map(([text]) => text)

// Users and toasts of one test must not show in the next.
beforeEach(() => {
  localStorage.clear()
  vi.mocked(toast).mockClear()
})

it('frees the code button with a complete number, and empties the field of a wrong one', () => {
  document.body.innerHTML = '<input id="mobile" /><button id="btngetkey" class="disabled"></button>'
  // Gives the length left in the field and whether the button has a background of its own, the
  // sign that it is still locked.
  const type = (text: string) => {
    field('mobile').value = text
    checkTextLength1('mobile', 11)
    return [field('mobile').value.length, field('btngetkey').style.background !== '']
  }
  // Ten digits are merely unfinished: the text stays and nothing is said. Eleven free the button,
  // unless the number can't be one, as with 124. Twelve are too long.
  expect(type('1380000000')).toEqual([10, true])
  expect(field('btngetkey').className).toBe('disabled')
  expect(type('13800000000')).toEqual([11, false])
  expect(field('btngetkey').className).toBe('')
  expect(type('12400000000')).toEqual([0, false])
  expect(type('138000000001')).toEqual([0, false])
  expect(said()).toEqual(['输入的电话号码格式错误', '输入的长度必须小于12位'])
})

it('fills a house field so that the form hears of it', () => {
  document.body.innerHTML = '<input id="house" />'
  const heard = vi.fn()
  field('house').addEventListener('input', heard)
  setLocatValue('house', "产房'1'", 8)
  // An empty id leaves the earlier one in place: the name changes, but the locationId stays 8.
  setLocatValue('house', '产房2', '')
  expect([field('house').value, field('house').getAttribute('locationId')]).toEqual(['产房2', '8'])
  expect(heard).toHaveBeenCalledTimes(2)
})

it('unlocks a save button', () => {
  document.body.innerHTML = '<button id="commit" class="donot" style="background: #d4d4d4"></button>'
  backButtonState('commit')
  // Both the class and the inline colour have to go.
  expect([field('commit').className, field('commit').style.background]).toEqual(['', ''])
})

// Without a user nobody may save, but a user without roles may. One role that is allowed is enough
// among others. The second user carries a viewer's code as UnitName, which must not be taken for a
// role.
it.each([
  [null, false],
  [{}, true],
  [{ UnitName: 'ORG_PIG_VIEW', Role: [{ role_code: 'ORG_PG_ADMIN' }] }, true],
  [{ Role: [{ role_code: 'ORG_PIG_OPR' }, { role_code: 'ORG_PIG_VIEW' }] }, false],
])('user %o may save: %o', (user, allowed) => {
  document.body.innerHTML = '<button id="save"></button>'
  if (user) localStorage.setItem('UserInfo', JSON.stringify(user))
  expect(PUB_BTNSAVE_ENABLE('save')).toBe(allowed)
  // The button is made inert exactly when the answer is false.
  expect(field('save').inert).toBe(!allowed)
})

describe('weaning form of a sow with 10 piglets', () => {
  beforeEach(() => {
    document.body.innerHTML = `<input id="addWean_Num" currentinfant="10" /><input id="addWean_totalWeight" value="60" />
      <div id="infantInfo" class="uhide"><input id="infantnum" /><input id="infantsale" /><input id="infantdeath" />
      <div id="infantdeatreason"><input id="weandeathreason" /></div></div>`
    // Wired as a page would do it: sold and dead each name the other as the field to be adjusted.
    field('addWean_Num').oninput = () => babynumInput('addWean_Num', 'infantInfo')
    field('infantsale').oninput = () => infantleaveInput(1, 'infantsale', 'infantdeath')
    field('infantdeath').oninput = () => infantleaveInput(1, 'infantdeath', 'infantsale')
  })
  // Setting a value fires no event, so the handlers need this one.
  const type = (id: string, text: string) => {
    field(id).value = text
    field(id).dispatchEvent(new Event('input'))
  }
  const shown = (id: string) => !field(id).classList.contains('uhide')

  // 10 less 8 leaves 2. One sold makes one dead, which calls for a reason; none dead makes both
  // sold, and the form is complete. Three sold are more than 2, so that field falls back to 0 and
  // both count as dead.
  it('asks what became of the piglets that were not weaned', () => {
    type('addWean_Num', '8')
    expect([shown('infantInfo'), field('infantsale').value, field('infantdeath').value]).toEqual([
      true,
      '0',
      '0',
    ])
    expect(checkLeaveDatevalue()).toBe(false)
    type('infantsale', '1')
    expect([field('infantdeath').value, shown('infantdeatreason')]).toEqual(['1', true])
    expect(checkLeaveDatevalue()).toBe(false)
    type('infantdeath', '0')
    expect([field('infantsale').value, shown('infantdeatreason')]).toEqual(['2', false])
    expect(checkLeaveDatevalue()).toBe(true)
    type('infantsale', '3')
    expect([field('infantsale').value, field('infantdeath').value]).toEqual(['0', '2'])
    expect(said()).toEqual(['请输入死亡或出售数量', '请选择死亡原因', '出售数量不能大于2头'])
  })

  // Weaning 0 asks about all 10, and -3 is turned into 0 with the same result. A lone minus sign
  // is left alone, as a number may still follow.
  it.each([
    ['10', '10', false, undefined],
    ['12', '12', false, '需要添加寄养流程'],
    ['100', '', false, '长度不能大于2位'],
    ['0', '0', true, undefined],
    ['', '', false, undefined],
    ['-', '-', false, undefined],
    ['-3', '0', true, '断奶头数不能小于0'],
  ])('weaned %o leaves %o in the field, rest asked for: %o', (typed, text, asked, problem) => {
    type('addWean_Num', typed)
    expect([field('addWean_Num').value, shown('infantInfo'), said()[0]]).toEqual([text, asked, problem])
    // The weight survives only beside a number other than 0; an empty field or a minus sign sets
    // it to 0.
    expect(field('addWean_totalWeight').value).toBe(Number(text) ? '60' : '0')
  })

  it('needs a sow first', () => {
    // The attribute comes with the sow, so its absence means that none was picked, and the typed
    // number is taken out again.
    field('addWean_Num').removeAttribute('currentinfant')
    type('addWean_Num', '8')
    expect([field('addWean_Num').value, said()]).toEqual(['', ['您还未选择需要断奶的母猪']])
  })
})
