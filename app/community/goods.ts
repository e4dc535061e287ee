/**
 * Goods that an article's markup leaves room for. A mark (class `qxmall`, `data-sn`) names one; its box
 * (id `qxmall_good_` and the number) is filled in here and leads to the mall.
 */
import { onScopeDispose } from 'vue'
import { toast } from '@phone/page'
import type { GoodsActivity } from '@contract/mall'
import { openWith } from '@/framework/handOff'
import { ask } from '@/framework/requests'
import { timeParts } from '@/parts/timeLeft'
import { bizForQxmall } from '@/services/bizForQxmall'

/**
 * Leads from the deal, as the mall hears it in `activityType`, to the field of the answer that
 * holds its offer: `group_on` reads `goods.groupon`.
 */
const deals = { group_on: 'groupon', with_gift: 'fullPresent' } as const
type Deal = keyof typeof deals
/** `bothPossible`: the first of the goods decides for all. */
export type ShopKind = Deal | 'bothPossible'

const BOX = 'qxmall_good_'

export function useGoods(kind: ShopKind, article: () => HTMLElement) {
  const product = new bizForQxmall()
  // Filled goods by the number in their box id. `tap` takes a number that is missing here as not
  // for sale. The offer's own `sn` goes to the mall and can differ from that number.
  const offers = new Map<string, { sn: string; name: string; img: string }>()
  let deal: Deal = kind === 'bothPossible' ? 'with_gift' : kind
  // Escaped, since a number may hold characters that would break the selector.
  const boxOf = (sn: string) => article().querySelector<HTMLElement>(`#${CSS.escape(BOX + sn)}`)

  function fill(box: HTMLElement, { groupon, fullPresent, productDetail }: GoodsActivity) {
    const { name, img } = (deal === 'group_on' ? groupon : fullPresent)!
    const write = (part: string, text: string | number) => {
      for (const element of box.getElementsByClassName(part)) element.textContent = String(text)
    }
    for (const picture of box.querySelectorAll<HTMLImageElement>('img.good_img')) picture.src = img
    write('good_name', name)
    write('good_price', `${productDetail.price}元`)
    write('good_marketPrice', productDetail.marketPrice)

    // What has no readable begin has begun.
    const begin = Number(box.dataset.begin) || 0
    // The first tick comes after a second. With 900 ms left, `left` is 0, which counts as begun:
    // the countdown blocks are hidden and the timer stops itself.
    const timer = setInterval(() => {
      const left = Math.trunc((begin - Date.now()) / 1000)
      const hasBegun = left <= 0
      const { days, hours, minutes, seconds } = timeParts(Math.max(0, left))
      write('good-begin-day', `${days}天`)
      write('good-begin-hours', hasBegun ? '00' : `${hours}小时`)
      write('good-begin-minutes', hasBegun ? '00' : `${minutes}分`)
      write('good-begin-seconds', hasBegun ? '00' : `${seconds}秒`)
      if (!hasBegun) return
      clearInterval(timer)
      for (const block of box.querySelectorAll<HTMLElement>('.good-begin')) block.hidden = true
    }, 1000)
    timers.push(timer)
  }
  const timers: ReturnType<typeof setInterval>[] = []
  // Stops the countdowns that still run when the owner goes. `useGoods` therefore has to be called
  // inside a Vue effect scope, such as a component's setup.
  onScopeDispose(() => timers.forEach(clearInterval))

  /** Runs out when the boxes are filled, or can't be. */
  async function load() {
    const marks = [...article().querySelectorAll<HTMLElement>('.qxmall')]
    const numbers = marks.map(mark => mark.dataset.sn ?? '')
    const answer = await ask(product.getGoodInfo, { sn: numbers.join() })
    // A refusal or an empty answer fills no box, so a tap on a mark then gets the toast.
    const found = answer.result === 1 ? (answer.data.obj ?? []) : []
    // Has to be settled before the loop, because both the choice of the offer and `fill` read
    // `deal`.
    if (kind === 'bothPossible' && found[0]?.groupon) deal = 'group_on'
    for (const goods of found) {
      const offer = goods[deals[deal]]
      const box = boxOf(goods.wmsSku)
      // The check of `offer` is what allows the `!` in `fill`. Goods already filled are passed
      // over, else a second timer would run on the same box.
      if (!offer || !box || offers.has(goods.wmsSku)) continue
      offers.set(goods.wmsSku, offer)
      fill(box, goods)
    }
  }

  function tap({ target }: MouseEvent) {
    // The number is what follows the prefix: `qxmall_good_W1` gives `W1`.
    const box = (target as Element).closest(`[id^=${BOX}]`)
    const offer = box && offers.get(box.id.slice(BOX.length))
    if (offer)
      return openWith(
        'good_detail',
        'QX_article_forQxmall',
        { sn: offer.sn, activityType: deal, activityInfo: {} },
        { mainObj: 'articleInfo' },
      )
    const mark = (target as Element).closest<HTMLElement>('.qxmall')
    if (mark && !offers.has(mark.dataset.sn ?? '')) toast('你所在的区域此商品暂不支持销售')
  }
  return { load, tap }
}
