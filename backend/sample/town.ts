/*
 * Fills the neighbourhood and the shop with sample content spread over the past month. Posts,
 * remarks and orders go through the ordinary functions, which get a context whose clock runs
 * behind, so they are dated as if made then. Later steps of an order and the reviews of goods are
 * written straight to the database. Both functions need accounts that exist already.
 */
import type { Who } from '../core/sessions'
import { addPost } from '../community/posts'
import { addRemark, like } from '../community/remarks'
import type { Context } from '../core/context'
import { placeOrder } from '../mall/checkout'
import { manageArea } from '../mall/addresses'

const HOUR = 3_600_000
const DAY = 24 * HOUR

/** The same back-end at an earlier moment. */
const earlier = (ctx: Context, ago: number): Context => ({ ...ctx, now: () => ctx.now() - ago })

/** Posts of the neighbourhood, with comments that the owner has not read. */
export function writePosts(ctx: Context, owner: Who, operator: Who, observer: Who) {
  const write = (who: Who, daysAgo: number, tag: string, text: string, pictures: string[] = []) =>
    addPost(
      earlier(ctx, daysAgo * DAY),
      who,
      { blogTagCode: tag, content: encodeURI(text), defaltRange: 'city' },
      pictures,
    )

  write(observer, 20, '1050000', '示例：下周三县里有养殖用电安全讲座，可以一起去。')
  write(operator, 15, '1010003', '示例：求购玉米，3吨左右，送到星沙。')
  write(observer, 11, '1040000', '示例：猪场招饲养员一名，包食宿。')
  const lamps = write(owner, 8, '1060000', '示例：产房换了保温灯，仔猪扎堆少多了。', [
    '产房一角.svg',
    '保温灯.svg',
    '仔猪.svg',
  ])
  write(observer, 6, '1070003', '示例：断奶仔猪换料，几天过渡比较合适？')
  write(owner, 4, '1020001', '示例：出售断奶仔猪30头，可上门看猪。')
  write(owner, 2, '1070000', '示例：大家的记录都是当天记还是晚上一起记？')
  write(observer, 1, '1060000', '示例：今天降温，注意关好产房的窗。')

  // Hours count back from now, not from the post. The post is 8 days, or 192 hours, old, so
  // remarks from 30, 20 and 3 hours ago all follow it.
  const say = (who: Who, hoursAgo: number, text: string) =>
    addRemark(earlier(ctx, hoursAgo * HOUR), who, 'post', lamps, text)
  say(operator, 30, '示例：一个产床装几盏？')
  say(observer, 20, '示例：我们也准备换。')
  say(operator, 3, '示例：温度能到多少？')
  like(ctx, operator, 'post', lamps)
}

/** An order in each state that the "me" tab counts. */
export function buy(ctx: Context, owner: Who, operator: Who, observer: Who) {
  const addressOf = (who: Who, consignee: string) => {
    const { id, fullName } = manageArea(ctx, who)
    return Number(
      ctx.db
        .prepare(
          `insert into address (account_id, consignee, phone, area_name, area_id, address, is_default)
           values (?, ?, '13800000001', ?, ?, '长沙县星沙街道示例路1号', 1)`,
        )
        .run(who.account, consignee, fullName, id).lastInsertRowid,
    )
  }
  const home = addressOf(owner, '张三')
  const order = (
    who: Who,
    receiverId: number,
    daysAgo: number,
    skuSn: string,
    count: number,
    reached: string[],
  ) => {
    // Placing the order under the shifted clock dates it in the past; the steps below count from
    // the same moment.
    const then = earlier(ctx, daysAgo * DAY)
    const products = [{ skuSn, count, grouponId: '', fullPresentId: '' }]
    const { sn } = placeOrder(then, who, { receiverId, products, memo: '', points: 0 })
    // Each step comes an hour after the one before: paid 1 hour after the order, received after 2,
    // commented after 3. The column name is put into the SQL text because a placeholder can only
    // stand for a value, so `reached` must hold nothing but column names.
    reached.forEach((column, hours) =>
      ctx.db
        .prepare(`update mall_order set ${column} = ? where sn = ?`)
        .run(then.now() + (hours + 1) * HOUR, sn),
    )
    return sn
  }
  // The order of the names matters, since a slice from the front gives the steps reached so far:
  // two names mean paid and received, one means paid.
  const done = ['paid_at', 'received_at', 'commented_at']
  order(owner, home, 30, 'S3003', 2, done)
  order(owner, home, 5, 'S3001', 1, done.slice(0, 2))
  order(owner, home, 2, 'S1003', 10, done.slice(0, 1))
  // No steps here: with an age of 0 days, even the first would be dated an hour ahead of now.
  order(owner, home, 0, 'S1001', 2, [])
  order(operator, addressOf(operator, '李四'), 9, 'S1002', 5, done)
  order(observer, addressOf(observer, '王五'), 7, 'S2002', 1, done)
  // The goods' id is looked up by `sku`; an unknown one selects no row, so nothing is inserted and
  // no error is raised. The three reviews belong to the orders that went through all steps.
  const comment = ctx.db.prepare(
    `insert into remark (target, target_id, account_id, text, score, at)
     select 'goods', id, ?, ?, 5, ? from goods where sku = ?`,
  )
  comment.run(owner.account, '示例：灯很亮，安装方便。', ctx.now() - 29 * DAY, 'S3003')
  comment.run(operator.account, '示例：包装完好。', ctx.now() - 8 * DAY, 'S1002')
  comment.run(observer.account, '示例：用着不错。', ctx.now() - 6 * DAY, 'S2002')
}
