/*
 * Runs the mall through its routes, from shelf to comment, with a clock that the tests move by
 * hand. Every test builds its own shop, so stock, points and addresses start afresh. States are
 * not set directly but come about by posting and waiting, and the answers are read back through
 * the same routes that a client uses. Only where no route fits, as for moving a farm or a deal's
 * start, does a test write to the database.
 */
import { expect, it } from 'vitest'
import { testBackend } from '../core/testing'
import { fillLibrary } from '../library'
import { checkInToday } from '../points'
import { services } from '../services'

const MINUTE = 60_000

/**
 * The account's own members are spread after the backend's, so get and post act for the logged-in
 * user, while login still opens a further account on the same database.
 */
function shop() {
  const back = testBackend(services)
  fillLibrary(back.ctx)
  const user = back.login()
  const address = {
    consignee: '张三',
    phone: '13800000001',
    address: '星沙街道示例路1号',
    zipCode: '',
    theDefault: true,
  }
  return {
    ...back,
    ...user,
    addressBook: async () => (await user.get('/api/receiver/list')).data.receiverList,
    saveAddress: (changes = {}) => user.post('/api/receiver/save', { ...address, ...changes }),
    // The products travel as JSON inside the query, hence the encoding. The count may be a string,
    // so that a test can send one that is no whole number.
    preview: (skuSn: string, count: number | string) =>
      user.get(`/api/order/generate?products=${encodeURIComponent(JSON.stringify([{ skuSn, count }]))}`),
    // Orders to the first address of the book; without one, receiverId stays undefined. What is in
    // `more` is spread last and so replaces the defaults, as the points do.
    async buy(skuSn: string, count: number, more = {}) {
      const [home] = (await user.get('/api/receiver/list')).data.receiverList
      return user.post('/api/order/generate', {
        storeId: 1,
        receiverId: home?.id,
        products: [{ skuSn, count, grouponId: 1 }],
        memo: '',
        points: 0,
        ...more,
      })
    },
    // Takes the signed payment text and sends it straight on as the notice. If the order can no
    // longer be paid there is no such text, and the empty one sent instead has to fail.
    async pay(sn: string) {
      const { data } = await user.get(`/api/order/pay-info?orderNumber=${sn}&way=ZFB`)
      return user.post('/pay/notify', { payInfo: data?.obj ?? '' })
    },
    stateOf: async (sn: string) => (await user.get(`/api/order/detail?orderSn=${sn}`)).data.order.statusValue,
  }
}

it('an order goes from the shelf to its comment, and is paid once however often the notice comes', async () => {
  const mall = shop()
  await mall.saveAddress()
  const { data } = await mall.preview('S1001', 2)
  expect(data).toMatchObject({ order: { amount: 336, amountPayable: 336 }, receiver: { consignee: '张三' } })
  const { sn } = (await mall.buy('S1001', 2)).data
  expect(await mall.stateOf(sn)).toBe('待付款')

  const signed = (await mall.get(`/api/order/pay-info?orderNumber=${sn}&way=ZFB`)).data.obj
  // Only the amount differs from what was signed, and that alone must make the notice fail.
  const forged = JSON.stringify({ ...JSON.parse(signed), amount: 1 })
  expect(await mall.post('/pay/notify', { payInfo: forged })).toMatchObject({ result: 0 })
  expect(await mall.post('/pay/notify', { payInfo: signed })).toMatchObject({ result: 1 })
  // The repeated notice comes one minute after the first, and the state is read one minute later
  // still. Goods ship two minutes after payment, so the order counts as shipped only if the first
  // time was kept; had the second notice replaced it, just one minute would have passed.
  mall.wait(MINUTE)
  expect(await mall.post('/pay/notify', { payInfo: signed })).toMatchObject({ result: 1 })
  mall.wait(MINUTE)
  expect(await mall.stateOf(sn)).toBe('待收货')
  // A refund is open only until the goods are on their way, which they now are.
  expect(await mall.post('/api/order/refund', { orderNumber: sn })).toMatchObject({ msg: '订单状态已变化' })

  await mall.post('/api/order/receive', { orderNumber: sn })
  const productId = (await mall.get('/api/product/detail/S1001')).data.obj.productId
  await mall.post('/api/comments/save', { sn, productId, score: 5, content: '好用' })
  expect(await mall.stateOf(sn)).toBe('已完成')
  expect((await mall.get('/api/product/detail/S1001')).data.obj).toMatchObject({
    allocatedStock: 2,
    commentsCount: 1,
    comments: [{ content: '好用' }],
  })
  const logs = (await mall.get(`/api/order/detail?orderSn=${sn}`)).data.orderLogs
  // Nobody reported the shipping: its entry is worked out from the time of payment.
  expect(logs.map(({ type }: { type: string }) => type)).toEqual([
    '提交订单',
    '付款成功',
    '商家发货',
    '确认收货',
    '评论完成',
  ])
})

// Each row breaks one rule of the preview. S1001 sells from two copies and S2001 has twelve in
// stock, so 1 and 13 are the nearest counts that fail. Both 0 and '2.5' are refused as well, each
// with a message of its own.
it.each([
  ['S1001', 1, '未达到起售数量'],
  ['S2001', 13, '剩余库存不足'],
  ['S3003', 1, '活动已结束'],
  ['S3004', 5, '活动未开始'],
  ['S2003', 1, '该商品暂不出售'],
  ['S9999', 1, '没有找到该商品'],
  ['S1001', 0, '请输入购买数量'],
  ['S1001', '2.5', '请填写正确的数字'],
])('%s bought %s times: %s', async (sku, count, msg) => {
  expect(await shop().preview(sku, count)).toMatchObject({ result: 0, msg })
})

// The figures follow endOfRound. On 14 July one day is left, so the first round ends on the 15th;
// on the 16th the second round is running, and thirty days less one remain.
it('a group buy ends within a month, and goes on in the next one', async () => {
  const mall = shop()
  const daysLeft = async () => {
    const [{ endDate }] = (await mall.get('/api/groupon/list?page=0&size=10')).data.obj
    return Math.round((endDate - mall.ctx.now()) / 86_400_000)
  }
  expect(await daysLeft()).toBe(30)
  mall.setDay('2026-07-14')
  expect(await daysLeft()).toBe(1)
  mall.setDay('2026-07-16')
  expect(await daysLeft()).toBe(29)
  const inTwoDays = mall.ctx.now() + 2 * 86_400_000
  // With the start two days ahead, the end is that of the first round: 2 + 30 = 32 days. Time
  // before the start counts as zero, or the rounds would come to none and the end would fall on
  // the start.
  mall.ctx.db.prepare('update deal set begins_at = ?').run(inTwoDays)
  expect(await daysLeft()).toBe(32)
})

it('others read what was bought of late, without the number of whoever bought it', async () => {
  const mall = shop()
  await mall.saveAddress()
  const { sn } = (await mall.buy('S1001', 2)).data
  // Every call logs in another account, so what it sees does not hang on who bought.
  const seen = async () => (await mall.login().get('/api//order/v1/find-rolling-barrages?')).data.obj
  // The order exists already, but until it is paid nobody is told of it.
  expect(await seen()).toEqual([])
  await mall.pay(sn)
  expect(await seen()).toMatchObject([
    { mobile: expect.stringMatching(/^\d{3}\*{4}\d{4}$/), productName: '示例教槽料', quantity: 2 },
  ])
})

// Nine copies of S1003 earn no gifts, twenty earn two of each, listed after the goods. For S1004
// the reduction shows only in what is payable: 2520 - 30 = 2490.
it('gifts and reductions follow the copies that are bought', async () => {
  const { preview } = shop()
  const lines = async (sku: string, count: number) =>
    (await preview(sku, count)).data.orderItems.map((item: { name: string; quantity: number }) => [
      item.name,
      item.quantity,
    ])
  expect(await lines('S1003', 9)).toEqual([['示例哺乳母猪料', 9]])
  expect(await lines('S1003', 20)).toEqual([
    ['示例哺乳母猪料', 20],
    ['示例电解多维', 2],
    ['示例补液盐', 2],
  ])
  expect((await preview('S1004', 20)).data.order).toMatchObject({ amount: 2520, amountPayable: 2490 })
})

it('stock and points of an order that nobody pays come back, and so do those of a refund', async () => {
  const mall = shop()
  await mall.saveAddress()
  // Twenty-eight check-ins on consecutive days bring the 200 points that the orders below spend.
  for (let day = 1; day <= 28; day++) {
    mall.setDay(`2026-07-${String(day).padStart(2, '0')}`)
    checkInToday(mall.ctx, mall.account)
  }
  const points = async () => (await mall.get('/api/chkin/v1/get-sign-days/flgj')).data.totalPoints
  const left = async () => {
    const { stock, allocatedStock } = (await mall.get('/api/product/detail/S2001')).data.obj
    return stock - allocatedStock
  }
  expect(await points()).toBe(200)
  // More points than the account has are refused outright, not cut down to 200.
  expect(await mall.buy('S2001', 12, { points: 250 })).toMatchObject({ msg: '积分不正确' })
  const unpaid = (await mall.buy('S2001', 12, { points: 200 })).data
  expect(unpaid.amountPayable).toBe(694)
  // An unpaid order already holds its points and copies, which is why the next purchase finds no
  // stock.
  expect([await points(), await left()]).toEqual([0, 0])
  expect(await mall.buy('S2001', 2)).toMatchObject({ msg: '剩余库存不足' })

  // The thirtieth minute itself counts as expired. Nothing has to run for that: the stock is
  // summed anew from the orders that still hold copies.
  mall.wait(30 * MINUTE)
  expect([await points(), await left()]).toEqual([200, 12])
  expect(await mall.pay(unpaid.sn)).toMatchObject({ result: 0 })

  const { sn } = (await mall.buy('S2001', 10, { points: 100 })).data
  await mall.pay(sn)
  // Posted before the clock moves on, as two minutes after payment the order would be shipped and
  // the refund refused.
  await mall.post('/api/order/refund', { orderNumber: sn })
  mall.wait(2 * MINUTE)
  expect([await mall.stateOf(sn), await points(), await left()]).toEqual(['已退款', 200, 12])
})

// Another account gets a refusal for reading, paying, refunding or changing what is not its own,
// and its list stays empty.
it('an account sees and pays for its own orders and addresses alone', async () => {
  const mall = shop()
  await mall.saveAddress()
  const { sn } = (await mall.buy('S1001', 2)).data
  const [home] = await mall.addressBook()
  const other = mall.login()
  for (const answer of [
    await other.get(`/api/order/detail?orderSn=${sn}`),
    await other.get(`/api/order/pay-info?orderNumber=${sn}&way=WX`),
    await other.post('/api/order/refund', { orderNumber: sn }),
    await other.post(`/api/receiver/update/${home.id}`),
  ])
    expect(answer).toMatchObject({ result: 0 })
  expect((await other.get('/api/order/list?page=0&size=10')).data.obj).toEqual([])
  expect((await mall.get('/api/order/list?page=0&size=10')).data.obj).toHaveLength(1)
  // The path ends in the wanted state codes. The unpaid order has code 0 and is found among 0 and
  // 2, but not under 13, which stands for received.
  expect((await mall.get('/api/order/list0,2')).data.obj).toHaveLength(1)
  expect((await mall.get('/api/order/list13')).data.obj).toEqual([])
})

it('there is one default address, at most five in all, and only whole ones', async () => {
  const mall = shop()
  expect(await mall.saveAddress({ address: '星沙' })).toMatchObject({ result: 0 })
  // All five ask to be the default, and each takes it from the one before, so only the last keeps
  // it.
  for (const consignee of ['甲', '乙', '丙', '丁', '戊']) await mall.saveAddress({ consignee })
  expect(await mall.saveAddress()).toMatchObject({ msg: '最多保存5个地址' })
  const defaults = async () =>
    (await mall.addressBook()).flatMap((one: { theDefault: boolean; consignee: string }) =>
      one.theDefault ? one.consignee : [],
    )
  expect(await defaults()).toEqual(['戊'])
  // The address saved first stands last in the list; making it the default must also take the mark
  // from the other.
  const last = (await mall.addressBook()).at(-1)
  await mall.post(`/api/receiver/update/${last.id}`)
  expect(await defaults()).toEqual(['甲'])
})

// The region decides before the default mark does. After the move the plain new address wins over
// the old default, and after the move back the old one wins over a newer default.
it('after the farm has moved, and moved back, an order goes to an address where it is now', async () => {
  const mall = shop()
  const receiver = async () => (await mall.preview('S1001', 2)).data.receiver.consignee
  const moveTo = (region: string) => mall.ctx.db.prepare('update farm set region = ?').run(region)
  const { region } = mall.ctx.db.prepare('select region from farm').get() as { region: string }
  await mall.saveAddress({ consignee: '旧' })
  moveTo('110101')
  await mall.saveAddress({ consignee: '新', theDefault: 'false' })
  expect(await receiver()).toBe('新')
  await mall.saveAddress({ consignee: '新默认' })
  expect(await receiver()).toBe('新默认')
  moveTo(region)
  expect(await receiver()).toBe('旧')
})

it('an address that is set to and fro ends as it was sent last', async () => {
  const mall = shop()
  await mall.saveAddress()
  const [{ id }] = await mall.addressBook()
  const typed = { id, phone: '13800000001', address: '星沙街道示例路1号', zipCode: '', theDefault: 'true' }
  // The phone repeats the number of a change whose answer it has missed.
  for (const consignee of ['李四', '张三', '李四'])
    await mall.post(
      '/api/receiver/update',
      { ...typed, consignee },
      { requestNumber: (consignee === '李四' ? 'a' : 'b').repeat(32) },
    )
  expect(await mall.addressBook()).toMatchObject([{ consignee: '李四', theDefault: true }])
})

it('a friend pays an order through its link', async () => {
  const mall = shop()
  await mall.saveAddress()
  const { sn } = (await mall.buy('S1001', 2)).data
  // The redirect address in the query names another host, yet the answer must lead to the store's
  // own page and carry only the order number.
  const link = await mall.app.inject(
    `/connect/oauth2/authorize?appid=x&redirect_uri=http://other/&state=${sn}`,
  )
  expect(link.headers.location).toBe(`/wechat/weixin.html?state=${sn}`)
  expect((await mall.app.inject(link.headers.location!)).body).toContain('¥336.00')
  // The constant assertion keeps the method a literal, as the type of inject's options demands.
  const friend = { method: 'POST', url: '/wechat/weixin.html', payload: { state: sn } } as const
  expect((await mall.app.inject(friend)).body).toContain('付款成功')
  expect(await mall.stateOf(sn)).toBe('待发货')
  // Another one had the page open already.
  expect((await mall.app.inject(friend)).body).toContain('无需再付')
})

it('the older store turns its cart into an order that the wallet pays', async () => {
  const { get, post } = shop()
  await get('/api/store/addGoodsToCart.json?goodsId=1&qty=1')
  await get('/api/store/addGoodsToCart.json?goodsId=2&qty=1')
  // Editing sets quantities and does not add to them: the first goods go from 1 to 3, at 168 each
  // 504, and a zero takes the second out.
  const { data } = await post('/api/store/editCart.json', {
    data: [
      { goodsId: '1', qty: '3' },
      { goodsId: '2', qty: '0' },
    ],
  })
  expect(data).toMatchObject([{ goodsId: 1, qty: 3, totalPrice: 504 }])
  const { receiverId } = await post('/api/store/addReceiver.json', {
    name: '张三',
    addr: '星沙',
    mobile: '13800000001',
    provinceId: '430000',
    cityId: '430100',
  })
  const order = (quantities: number[]) =>
    post('/api/store/OrderSave.json', {
      receiverId: String(receiverId),
      receiverMemo: '',
      data: quantities.map(qty => ({ goodsId: '1', qty })),
    })
  // Lines of the same goods are added up before the limit is checked, so this asks for 1000.
  expect(await order([500, 500])).toMatchObject({ msg: '请填写正确的数量' })
  // The same goods sent as 1 and 2 become one line of 3, as the snapshot below shows.
  const { item } = await order([1, 2])
  expect(item).toMatchObject({ totalMoney: 504, totalNum: 3 })
  expect((await post('/api/store/getCart.json', { goodsIds: '' })).data).toEqual([])

  const [{ orderId, orderNumber }] = item.orderNos
  const orders = async (status: number) =>
    (await get(`/api/store/ListOrder.json?indexPage=0&pageSize=5&orderStatus=${status}`)).item.result
  expect(JSON.parse((await orders(-1))[0].orderSnapshot).data).toEqual([
    { imgs: [{ imgURL: data[0].picUrl }], goodsName: data[0].goodsName, price: 168, qty: 3 },
  ])
  const unpaid = async () => (await orders(0)).length
  const report = () => post('/api/store/notification/alipay.json', { orderNumber })
  // No way of paying has been chosen yet, so a notice from the wallet finds no order to settle.
  expect(await report()).toMatchObject({ result: 0 })
  // The trailing comma is part of the input and must not count as a further order. Choosing the
  // wallet leaves the order unpaid; only the notice settles it.
  await post('/api/store/payment.json', { orderIds: `${orderId},`, payType: 1, clientIp: '127.0.0.1' })
  expect(await unpaid()).toBe(1)
  expect(await report()).toMatchObject({ result: 1 })
  expect(await unpaid()).toBe(0)
})
