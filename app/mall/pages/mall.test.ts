// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { OrderListItem, OrderPreview, Receiver } from '@contract/mall'
import { paySignedOrder } from '@phone/wallet'
import type { PageHandOff } from '@/framework/handOff'
import { read, write } from '@/framework/storage'
import { farm, field, open, phone, press, runHere, said, type } from '@/testPage'
import address from './QX_mall/groupBuy/page/address.vue'
import good_detail_content from './QX_mall/groupBuy/page/good_detail_content.vue'
import orderConfirm_content from './QX_mall/groupBuy/page/orderConfirm_content.vue'
import orderList_content from './QX_mall/groupBuy/page/orderList_content.vue'
import pay_content from './QX_mall/groupBuy/page/pay_content.vue'

// Mounts one page at a time against answers that each test supplies through `farm`, with the
// phone's page and wallet modules mocked. A test first writes what the page before would have
// handed over, then opens the page, acts on it and waits for words to appear. What counts in the
// end is the next hand-over in storage, the windows opened or closed, and the requests sent.
// Answers given as functions read local variables at each request, so a test changes the mall's
// mind by assigning to them. Vitest lifts the `vi.mock` calls above the imports, so the pages get
// the mocks too.
vi.mock('@phone/page')
vi.mock('@phone/wallet')

type Key = Parameters<typeof write>[0]
/**
 * The cast is needed because each key has a type of its own, which a general `data` object can't
 * meet. `more` lands beside `data`, not inside it.
 */
const handOver = (key: Key, data: object, more = {}) => write(key, { data, ...more } as never)
/**
 * Gives undefined when nothing was handed over under the key, so a missing hand-over fails the
 * comparison and not the reading.
 */
const handed = (key: Key) => (read(key) as PageHandOff<Record<string, unknown>> | null)?.data
/** Without blanks. */
const text = () => document.body.textContent!.replace(/\s/g, '')
/**
 * Expects the last call to have had no arguments at all; a close that names a window would not
 * pass.
 */
const windowCloses = () => vi.waitFor(() => expect(phone.closeWindow).toHaveBeenLastCalledWith())
const sees = (words: string) => vi.waitFor(() => expect(text()).toContain(words))
/**
 * Thrown inside an answer of `farm`, this stands for a request that gets no answer. A refusal is
 * something else: an answer with `result: 0` and a `msg`. As the function never returns, it fits
 * into a conditional without changing the type of the answer.
 */
const noNetwork = () => {
  throw new Error('no network')
}

const changsha = { id: 430100, gbCode: '430100', gbName: '长沙市', fullName: '湖南省长沙市' }
const home: Receiver = {
  id: 7,
  consignee: '张三',
  phone: '13800000001',
  areaName: '湖南省长沙市',
  address: '星沙街道1号',
  zipCode: '',
  manageAreaId: changsha.id,
  areaId: changsha.id,
  memberId: 1,
  theDefault: true,
}
const office = { ...home, id: 8, consignee: '李四', theDefault: false }
/**
 * Of the area fields only `manageAreaId` differs from the farm's 430100; `areaId` and the address
 * text stay those of `home`. A refusal of this address therefore hangs on `manageAreaId`.
 */
const formerHome = { ...home, id: 9, consignee: '王五', manageAreaId: 110100, theDefault: false }

// ---- The order is looked over

const feed = { storeId: 1, products: [{ skuSn: 'S1', count: 2, grouponId: 3 }] }
/**
 * The defaults allow 250 of the buyer's 300 points at a rate of 0.01, so 2.5 yuan can come off the
 * 100. `order` is spread last and overrides single amounts.
 */
function preview(order: Partial<OrderPreview['order']> = {}, receiver = home): { data: OrderPreview } {
  const store = { storeLogo: '', storeName: '示例商店' }
  return {
    data: {
      receiver,
      manageArea: changsha,
      storeInfo: store,
      order: {
        amount: 100,
        amountPayable: 100,
        storeId: 1,
        userPoints: 300,
        orderExchange: 300,
        maxExchange: 250,
        rate: 0.01,
        ...order,
      },
      orderItems: [
        {
          name: '教槽料',
          price: 50,
          quantity: 2,
          copies: 1,
          classifier: '袋',
          specifications: [],
          skuId: 1,
          productDetail: { name: '教槽料', price: 50, image: '', ...store },
        },
      ],
    },
  }
}
/**
 * The hand-over and the answers must be in place before the page opens. Waiting for the loading
 * sign to go lets a test query inputs and buttons straight away, also when the answer was a
 * refusal.
 */
async function lookOver(answer: Parameters<typeof farm>[0]) {
  handOver('goodDetail_content', feed)
  farm(answer)
  open(orderConfirm_content)
  await vi.waitFor(() => expect(document.querySelector('.van-loading')).toBeNull())
}
/**
 * The empty `waitFor` succeeds at its first try; awaiting it only gives Vue a turn to render the
 * switched state.
 */
const switchPoints = async () => {
  document.querySelector<HTMLElement>('[role=switch]')!.click()
  await vi.waitFor(() => {})
}

// 250 points at 0.01 are worth 2.5 yuan, so 100 becomes 97.5. With only 1 yuan to pay the
// reduction stops at 1.00 and nothing is left, yet the hand-over still names 250 points. Before
// the switch is touched, the button shows the full amount.
it.each([
  [100, '¥97.5(已优惠¥2.50)'],
  [1, '¥0(已优惠¥1.00)'],
])('of %s yuan so much is left with 250 points, which only the buyer spends: %s', async (amount, due) => {
  await lookOver(preview({ amountPayable: amount }))
  await sees('使用250积分抵扣2.5元')
  expect(text()).toContain(`¥${amount}去付款`)
  await switchPoints()
  await sees(due)
  const pay = document.querySelector<HTMLElement>('footer button')!
  // Both clicks come in the same turn, before the page can render anything between them, and still
  // only one window may open.
  pay.click()
  pay.click()
  expect(handed('orderConfirm_content')).toEqual({ ...feed, receiverId: 7, memo: '', points: 250 })
  expect(phone.openWindow).toHaveBeenCalledOnce()
  await windowCloses()
})

it('who has too few points is told so', async () => {
  await lookOver(preview({ maxExchange: 0, userPoints: 65 }))
  await sees('积分满100可使用,当前积分65，不足抵扣')
  expect(document.querySelector('[role=switch]')).toBeNull()
})

// The first case has a faulty memo as well, so it also fixes the order of the checks: the address
// is judged before the memo. The third memo has 51 characters, one more than allowed.
it.each([
  ['an address of another area', formerHome, '请 快', '抱歉，缺少收货地址信息或收货地址信息出错'],
  ['a blank in the memo', home, '请 快', '抱歉，仅可输入50字内的中文、英文、数字、标点符号以及下划线'],
  ['a long memo', home, '快'.repeat(51), '抱歉，仅可输入50字内的中文、英文、数字、标点符号以及下划线'],
])('no order with %s', async (_, receiver, memo, problem) => {
  await lookOver(preview({}, receiver))
  await sees('教槽料')
  const field = document.querySelector<HTMLInputElement>('input')!
  field.value = memo
  // Setting `value` from a script fires no event, so without this one the page would never learn
  // of the memo.
  field.dispatchEvent(new Event('input'))
  await press('去付款')
  expect(said()).toBe(problem)
  expect(phone.openWindow).not.toHaveBeenCalled()
})

it('an address that was chosen while the order was still loading stays chosen', async () => {
  // A Promise runs its executor at once, so `answer` is the real `resolve` before anybody calls
  // it. The empty function only gives the variable a value and a type.
  let answer = (_: object) => {}
  const late = new Promise<object>(resolve => (answer = resolve))
  handOver('goodDetail_content', feed)
  farm(() => late)
  open(orderConfirm_content)
  // The choice arrives while the order's answer is still held back. That answer then names `home`,
  // and must not replace the chosen `office`.
  await runHere('orderConfirmContent.cbGoAdressList', JSON.stringify(office))
  answer(preview())
  await sees('李四')
})

it('the first address stands in the order as soon as it is written', async () => {
  // An id of 0 stands for a buyer without an address. The answer is a function, so the reload
  // started through `onOutdated` picks up the new receiver.
  let receiver = { ...home, id: 0 }
  await lookOver(() => preview({}, receiver))
  await sees('您目前还没有可用收货地址')
  receiver = home
  phone.onOutdated.mock.lastCall![0]()
  await sees('张三')
})

// On the reload the mall proposes `office` in both cases. If the book still holds the address
// shown, id 7, the page keeps it; if not, the page says that it is gone and asks for a new choice,
// and doesn't slip in the default.
it.each([
  { book: [home, { ...office, theDefault: true }], goesTo: '张三' },
  { book: [{ ...office, theDefault: true }], goesTo: '原来的地址已删除，点击这里重新选择' },
])("another default address doesn't change where the order goes: $goesTo", async ({ book, goesTo }) => {
  let receiver = home
  await lookOver(({ action }: { action: string }) =>
    action === 'generate' ? preview({}, receiver) : { data: { manageArea: changsha, receiverList: book } },
  )
  await sees('张三')
  receiver = office
  phone.onOutdated.mock.lastCall![0]()
  // A fixed wait, because in the first case the expected name is on the page already: `sees` would
  // pass before the reload had done anything.
  await new Promise(done => setTimeout(done, 20))
  expect(text()).toContain(goesTo)
})

it('goods that were sold meanwhile: the reason stays to be read', async () => {
  await lookOver({ result: 0, msg: '剩余库存不足' })
  await sees('剩余库存不足')
  expect(text()).not.toContain('重试')
})

// ---- It is made and paid

const toMake = { ...feed, receiverId: 7, memo: '', points: 0 }
/**
 * Ten minutes from the loading of this module, so the order is still open while the tests run.
 */
const unpaid = { orderNumber: 'N1', amountPayable: 100, endDate: Date.now() + 600_000 }

it('a refused order tells why, and offers no way to pay', async () => {
  handOver('orderConfirm_content', toMake)
  farm({ result: 0, msg: '积分不正确' })
  open(pay_content)
  await sees('积分不正确')
  expect(text()).not.toContain('支付宝')
})

it('an order without an answer is asked for again', async () => {
  handOver('orderConfirm_content', toMake)
  let network = false
  // `network` is looked at for each request, so the first one fails and the one after the press
  // succeeds. `sent` holds both, and they must be equal: the retry repeats the order unchanged.
  const sent = farm(() =>
    network ? { data: { sn: 'N1', amountPayable: 99.5, expiredTime: Date.now() + 600_000 } } : noNetwork(),
  )
  open(pay_content)
  await sees('重试')
  network = true
  await press('没有加载成功，点此重试')
  await sees('¥99.5')
  expect(sent).toHaveLength(2)
  expect(sent[1]).toEqual(sent[0])
})

/**
 * The text of the cell must match exactly. The click isn't awaited, so two taps can follow each
 * other with nothing in between.
 */
const tap = (title: string) =>
  [...document.querySelectorAll<HTMLElement>('.van-cell')].find(cell => cell.textContent === title)!.click()

// `error` is what the wallet reports and `state` what the mall says about the order, where 2 leads
// to success and 0 to failure. The third row has them disagree: the wallet reports an error, the
// mall knows the order as paid, and the mall is believed.
it.each([
  ['paid', false, 2, 'paySuccess', { orderNumber: 'N1' }],
  ['cancelled', true, 0, 'payFailure', { orderSn: 'N1' }],
  ['paid without an answer to the wallet', true, 2, 'paySuccess', { orderNumber: 'N1' }],
])('hasty taps on two ways start one payment; %s, it leads on', async (_, error, state, window, data) => {
  handOver('orderList_content', unpaid)
  const sent = farm(({ action }) => ({
    data: action === 'detail' ? { order: order('N1', state) } : { obj: 'signed' },
  }))
  let end = (_: { error: boolean; message: string }) => {}
  // Drops the calls of the row before, which would otherwise satisfy the wait for `signed` below.
  vi.mocked(paySignedOrder).mockReset()
  // The payment stays open until the test calls `end`, so the later tap falls into a payment that
  // is still running.
  vi.mocked(paySignedOrder).mockReturnValue(new Promise(resolve => (end = resolve)))
  open(pay_content)
  tap('支付宝')
  tap('微信')
  await vi.waitFor(() => expect(paySignedOrder).toHaveBeenCalledWith('signed'))
  tap('支付宝')
  end({ error, message: '已取消' })
  await vi.waitFor(() => expect(phone.openWindow).toHaveBeenCalledWith(window, window))
  expect(handed('pay_content')).toEqual(data)
  expect(sent.filter(({ action }) => action === 'pay-info')).toHaveLength(1)
  await windowCloses()
})

// On the first tap the wallet pays but reports an error, and the network goes with it, so the
// question about the order gets no answer. The page may then claim neither success nor failure and
// opens no window. On the second tap the mall refuses to sign, but its details say 2, and that
// leads to success.
it('a payment that nobody can tell of isn’t called failed; the next tap finds out', async () => {
  handOver('orderList_content', unpaid)
  let network = true
  let paid = false
  farm(({ action }) => {
    if (!network) noNetwork()
    if (action === 'detail') return { data: { order: order('N1', 2) } }
    return paid ? { result: 0, msg: '该订单不能支付' } : { data: { obj: 'signed' } }
  })
  vi.mocked(paySignedOrder).mockImplementation(async () => {
    paid = true
    network = false
    return { error: true, message: '网络连接异常' }
  })
  open(pay_content)
  tap('支付宝')
  await vi.waitFor(() => expect(said()).toBe('暂时无法确认是否已付款，请稍后查看订单'))
  expect(phone.openWindow).not.toHaveBeenCalled()
  network = true
  tap('支付宝')
  await vi.waitFor(() => expect(phone.openWindow).toHaveBeenCalledWith('paySuccess', 'paySuccess'))
  await windowCloses()
})

// ---- Addresses

const opener = {
  name: 'orderConfirm',
  content: 'content',
  mainObj: 'orderConfirmContent',
  cbHandle: 'cbGoAdressList',
}
/**
 * `opener` goes beside the data and tells the book which window and callback receive the choice.
 * The first entry of the returned list is the loading of the book, so a saved address comes
 * second.
 */
function openBook(receiverList: Receiver[]) {
  handOver('orderConfirm_content', {}, opener)
  const sent = farm({ data: { manageArea: changsha, receiverList } })
  open(address)
  return sent
}
const back = async () => {
  // The handler is looked up anew at each press, so the one registered last answers.
  phone.onBackKey.mock.lastCall![0]!()
  await vi.waitFor(() => {})
}

it('the first address is written at once, and is the default', async () => {
  const sent = openBook([])
  await sees('收货人')
  expect(field('区域').value).toBe('湖南省长沙市(智能识别不可变更)')
  // The texts stay in the form from step to step: each step mends the fault before and brings in
  // the next, so just one message is due each time. Blanks around the phone number are no fault.
  const wrong = [
    [{ 收货人: '  ' }, '收货人姓名最少输入1个字，最多不超过10个字'],
    [{ 收货人: '张三', 详细地址: '星沙' }, '详细收货地址最少输入5个字，最多不能超过60个字'],
    [{ 详细地址: '星沙街道1号', 手机号: '12400000000' }, '请填写11位的正确手机号码'],
    [{ 手机号: ' 13800000001 ', 邮编: '4101234' }, '请填写6位正确邮政编码'],
  ] as const
  for (const [texts, problem] of wrong) {
    await type(texts)
    await press('完成')
    expect(said()).toBe(problem)
  }
  // An empty postcode is allowed; only a filled one has to have six digits.
  await type({ 邮编: '' })
  document.querySelector<HTMLElement>('[role=switch]')!.click()
  await press('完成')
  // Being the second request also proves that the four refused attempts sent nothing. The phone
  // number goes out without its blanks, and the default flag travels as the text `true`.
  await vi.waitFor(() => expect(sent[1]).toMatchObject({ phone: '13800000001', theDefault: 'true' }))
  expect(sent[1].manageAreaId).toBe(changsha.id)
})

it('only an address of the farm’s area is chosen, and goes whole to the order', async () => {
  // A quote, a backslash and a line break would each spoil a text put together by hand. The
  // address has to come out of `JSON.parse` unchanged.
  openBook([{ ...home, address: '1号"\\\n院' }, formerHome])
  await sees('王五')
  const [first, former] = document.querySelectorAll('article')
  former.click()
  expect(said()).toBe('不能选择失效地址作为收货地址')
  expect(phone.run).not.toHaveBeenCalled()
  first.click()
  const [place, name, chosen] = phone.run.mock.lastCall!
  expect([place, name]).toEqual([
    { window: 'orderConfirm', popover: 'content' },
    'orderConfirmContent.cbGoAdressList',
  ])
  expect(JSON.parse(String(chosen))).toMatchObject({ id: 7, address: '1号"\\\n院' })
})

it('the back key goes from the form over the whole book to the list, and out', async () => {
  openBook([home])
  await sees('张三')
  await press('管理')
  await press('编辑')
  // Two presses lead from the form to the managed book and on to the list, with the window still
  // open; only the third closes it.
  for (const title of ['管理地址', '地址列表']) {
    await back()
    await sees(title)
  }
  expect(phone.closeWindow).not.toHaveBeenCalled()
  await back()
  expect(phone.closeWindow).toHaveBeenCalledOnce()
})

// ---- Orders and what can be done with them

const order = (orderSn: string, statusCode: number): OrderListItem => ({
  orderSn,
  statusCode,
  statusValue: `状态${statusCode}`,
  amount: 100,
  totalAmount: 100,
  pointsDeduction: 0,
  expireTime: Date.now() + 600_000,
  grouponActivitName: '',
  fullPresentName: '满10赠1',
  quantity: 11,
  varietieCount: 10,
  store: { storeLogo: '', storeName: '示例商店' },
  storeId: 1,
  productDetails: [false, true].map(gift => ({
    productId: gift ? 0 : 5,
    skuSn: 'S1',
    name: gift ? '补液盐' : '教槽料',
    image: '',
    price: gift ? 0 : 10,
    quantity: gift ? 1 : 10,
    specifications: [],
    gift,
  })),
})
/**
 * `answers` replaces the reply of single actions, and every other action gets a list with one
 * order. The returned function reads the names of the actions at the time it is called.
 */
async function openOrders(statusCode: number, answers: Record<string, object> = {}) {
  const sent = farm(({ action }) => answers[action] ?? { data: { obj: [order('N1', statusCode)] } })
  open(orderList_content)
  await sees('示例商店')
  return () => sent.map(({ action }) => action)
}

it.each([
  ['申请退款', 2, 'refund', {}, '已为您提交退款申请 '],
  ['确认收货', 3, 'receive', { result: 0, msg: '订单状态已变化' }, '订单状态已变化'],
])(
  '%s: one question, one request, and the list loads again',
  async (button, state, action, answer, words) => {
    const sent = await openOrders(state, { [action]: answer })
    // Agrees to the question once. The two further presses come after it and may bring neither
    // another question nor another request.
    phone.confirm.mockResolvedValueOnce(1)
    await press(button)
    await vi.waitFor(() => expect(phone.confirm).toHaveBeenCalledOnce())
    await press(button)
    await press(button)
    await vi.waitFor(() => expect(said()).toBe(words))
    // There is no second `list` here, because the refresh is asked for by name through
    // `phone.run`. It follows a refusal as well, as the second row shows.
    expect(sent()).toEqual(['list', action])
    expect(phone.run.mock.calls.map(([, name]) => name)).toContain('orderListContent.toRefreshOrderList')
    expect(phone.openWindow).not.toHaveBeenCalled()
  },
)

const commented = { storeId: 1, name: '满10赠1', image: '' }
// The gift, with product id 0 and price 0, is handed on for comment beside the goods that were
// bought.
it.each([
  ['立即支付', 0, { orderNumber: 'N1', amountPayable: 100 }],
  [
    '立即评论',
    13,
    {
      sn: 'N1',
      products: [
        { ...commented, productId: 5, price: 10 },
        { ...commented, productId: 0, price: 0 },
      ],
    },
  ],
])('%s hands the order on', async (button, state, data) => {
  await openOrders(state)
  await press(button)
  expect(handed('orderList_content')).toMatchObject(data)
  expect(phone.openWindow).toHaveBeenCalledOnce()
})

// ---- One goods

const deal = {
  name: '教槽料',
  title: '',
  endDate: Date.now() + 600_000,
  lowerLimit: 5,
  grouponStatus: 'INPROGRESS',
}
/**
 * 8 of the 20 in stock are allocated, which leaves 12 to buy: 13 copies are refused below.
 */
const goods = {
  storeId: 1,
  skuSn: 'S1',
  name: '教槽料',
  price: 10,
  marketPrice: 12,
  stock: 20,
  allocatedStock: 8,
  grouponId: 3,
  commentsCount: 0,
  comments: [],
}
// Runs before each test of the file, also those above. The `sn` comes back as the action of the
// request for the goods, hence the comparisons with `S1`.
beforeEach(() => handOver('groupBuy_content', { sn: 'S1', activityType: 'group_on', activityInfo: {} }))

it('so many copies are ordered as the offer allows, until it ends', async () => {
  let offer = deal
  farm(({ action }) => ({ data: { obj: action === 'S1' ? goods : offer } }))
  open(good_detail_content)
  await sees('商品评论(0)')
  const quantity = document.querySelector<HTMLInputElement>('input[aria-label=数量]')!
  async function buy(copies: string) {
    quantity.value = copies
    quantity.dispatchEvent(new Event('input'))
    await press('立即购买')
    return said()
  }
  // `5a` is no number, 13 exceeds the 12 left, and 4 is below the offer's lower limit of 5. `005`
  // passes and is handed on as the number 5.
  expect(await buy('5a')).toBe('请输入购买数量')
  expect(await buy('13')).toBe('抱歉，剩余库存不足')
  expect(await buy('4')).toBe('亲，5份起售哦~')
  await buy('005')
  expect(handed('goodDetail_content')).toEqual({
    storeId: 1,
    products: [{ skuSn: 'S1', count: 5, grouponId: 3 }],
  })

  offer = { ...deal, grouponStatus: 'END' }
  phone.onReturn.mock.lastCall![0]()
  await sees('亲，此活动已结束')
  // After the end of the offer this press opens nothing, so the count below stays at the one
  // window from before.
  await buy('5')
  expect(phone.openWindow).toHaveBeenCalledOnce()
})

it('goods that could not be loaded are asked for again', async () => {
  let network = false
  farm(({ action }) => (network ? { data: { obj: action === 'S1' ? goods : deal } } : noNetwork()))
  open(good_detail_content)
  await sees('重试')
  network = true
  await press('没有加载成功，点此重试')
  await sees('市场价￥12')
})

// `start` is the time in milliseconds until the beginning by the phone's clock, `late` how much
// longer the mall takes. The first offer opens 9500 ms after the page, 5500 + 4000, and so 4000 ms
// after its countdown ends. The second opens after 5500, though its date lies 4000 ms back. The
// third has no date to count to.
it.each([
  ['behind', 'with_gift', 5500, 4000],
  ['behind, and by the phone’s it has begun already', 'with_gift', -4000, 9500],
  ['right, though a group buy names no beginning', 'group_on', 5500, 0],
])(
  'an offer that begins can be bought on its open page: the mall’s clock is %s',
  async (_, activityType, start, late) => {
    vi.useFakeTimers()
    // Registered right away, so that the real clock also returns when the test fails.
    onTestFinished(() => void vi.useRealTimers())
    handOver('groupBuy_content', { sn: 'S1', activityType, activityInfo: {} })
    const startDate = Date.now() + start
    farm(({ action }) => {
      const state = Date.now() < startDate + late ? 'ONLINE' : 'INPROGRESS'
      const offer =
        activityType === 'group_on'
          ? { ...deal, grouponStatus: state }
          : { ...deal, gifts: [], startDate, fullPresentStatus: state }
      return { data: { obj: action === 'S1' ? { ...goods, fullPresentId: 4 } : offer } }
    })
    open(good_detail_content)
    // The text stops before the last digit of the seconds, which depends on the moment of
    // rendering.
    await sees(activityType === 'with_gift' && start > 0 ? '距开始0天00小时00分0' : '活动未开始')
    // Each try moves the fake clock on by a second, so several seconds of the offer pass in little
    // real time. The 5000 limits the waiting itself.
    await vi.waitFor(() => {
      vi.advanceTimersByTime(1000)
      expect(text()).not.toContain('活动未开始')
    }, 5000)
    expect(text()).not.toContain('距开始')
  },
)

it('comments are read on page by page, and stay when the page loads again', async () => {
  const all = Array.from({ length: 12 }, (_, at) => ({
    id: 12 - at,
    username: '',
    avatar: '',
    content: `第${12 - at}条`,
  }))
  // Pages hold ten comments and count from 0, while the goods bring the first three along. Page 0
  // therefore contains those three again, and ten are shown, not thirteen.
  farm(({ action, page }) => {
    const from = Number(page) * 10
    if (action === 'S1')
      return {
        data: { obj: { ...goods, productId: 5, commentsCount: all.length, comments: all.slice(0, 3) } },
      }
    return { data: { obj: action === '5' ? all.slice(from, from + 10) : deal } }
  })
  open(good_detail_content)
  await sees('商品评论(12)')
  document.querySelector<HTMLElement>('button.summary')!.click()
  const shown = () => document.querySelectorAll('.van-tab__panel .comment').length
  await vi.waitFor(() => expect(shown()).toBe(3))
  await press('查看更多')
  await vi.waitFor(() => expect(shown()).toBe(10))
  // The new comment pushes the others down by one: page 1 now starts with id 3, which was already
  // shown, followed by 2 and 1. Twelve in the list means that the repeated one was left out.
  all.unshift({ ...all[0], id: 13 })
  await press('查看更多')
  await vi.waitFor(() => expect(shown()).toBe(12))
  phone.onReturn.mock.lastCall![0]()
  await sees('商品评论(13)')
  expect(shown()).toBe(12)
})
