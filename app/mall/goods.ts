/** A goods and the offer under which it is sold, as the goods page shows them. */
import { computed, ref } from 'vue'
import type { DealStatus, FullPresentInfo, GoodsComment, GoodsInfo, GrouponInfo } from '@contract/mall'
import { dial } from '@phone/page'
import { showPictures } from '@phone/pictures'
import { say } from '@/framework/messages'
import { wanted } from '@/framework/requests'
import { bizQXMall, type GoodsOrder } from './bizQXMall'
import type { ShownGoods } from './deals'

/**
 * The size asked for with each page of comments also tells which page is the last, so
 * `moreComments` must use the same number for both.
 */
const A_PAGE = 10

/** A list that travels as JSON text; what can't be read is an empty one. */
export function listIn<Item>(text: string | Item[] | undefined): Item[] {
  try {
    // A missing text skips the parsing, and text that parses to something other than a list, such
    // as `null`, ends up empty as well.
    const list = typeof text === 'string' ? JSON.parse(text) : text
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}

/**
 * `INPROGRESS` has no entry because it needs no notice; `statusText` meets a state unknown here
 * with a general one.
 */
const statusTexts: Record<string, string> = {
  SELL_OUT: '亲，此商品已售罄，您可以继续逛其他商品哦',
  END: '亲，此活动已结束，您可以继续逛其他商品哦',
  BLOCKUP: '亲，此商品已失效，您可以继续逛其他商品哦',
  ONLINE: '亲，活动未开始，敬请期待哦~',
}

export function useGoods(shown: ShownGoods | undefined) {
  const service = new bizQXMall()
  const goods = ref<GoodsInfo | null>(null)
  const groupon = ref<GrouponInfo | null>(null)
  const fullPresent = ref<FullPresentInfo | null>(null)
  const comments = ref<GoodsComment[]>([])
  const offer = computed(() => groupon.value ?? fullPresent.value)

  // What the page was opened for decides, even when the goods has both offers. So at most one of
  // `groupon` and `fullPresent` is ever filled, and `offer` needs no further choice.
  async function loadOffer({ grouponId, fullPresentId, skuSn }: GoodsInfo) {
    if (shown?.activityType === 'group_on' && grouponId) {
      const answer = await wanted(service.getGroupBuyGoodsInfo, { grouponId })
      if (answer) groupon.value = answer.data.obj
    } else if (shown?.activityType === 'with_gift' && fullPresentId) {
      const answer = await wanted(service.getFullPresentGoodInfo, { fullPresentId, sn: skuSn })
      if (answer) fullPresent.value = answer.data.obj
    }
  }
  let loading = false
  const failed = ref(false)
  async function load() {
    const sn = shown?.sn ?? shown?.skuSn
    if (!sn || loading) return
    loading = true
    const answer = await wanted(service.getGoodsInfo, { sn })
    failed.value = !answer
    if (answer) {
      goods.value = answer.data.obj
      // On a page that loads again, those that were read on stay.
      if (!nextPage) comments.value = answer.data.obj.comments
      // `nextPage` and `noMoreComments` are declared further down, so `load` may run only once
      // `useGoods` has got past them.
      noMoreComments.value = comments.value.length >= answer.data.obj.commentsCount
      // Waiting here keeps `loading` set until the offer has come too, so a second `load` can't
      // overlap it. The goods show already, with the status still `INPROGRESS`.
      await loadOffer(answer.data.obj)
    }
    loading = false
  }

  // The offer's own pictures go before those of the goods, but only null or undefined gives way:
  // an empty list of the offer stays empty.
  const pictures = computed(() =>
    listIn<{ source: string }>(fullPresent.value?.productImages ?? goods.value?.productImages).map(
      ({ source }) => source,
    ),
  )
  const look = (start: number) =>
    showPictures(
      start,
      pictures.value.map((src, position) => ({ src, desc: `图-${position}` })),
    )
  const introduction = computed(() => fullPresent.value?.introduction ?? goods.value?.introduction ?? '')
  const specifications = computed(() =>
    listIn<{ value: string }>(goods.value?.specificationValues).map(({ value }) => value),
  )
  const parameters = computed(() =>
    listIn<{ entries: { name: string; value: string }[] }>(goods.value?.parameterValues).flatMap(
      ({ entries }) => entries,
    ),
  )
  function call() {
    if (goods.value?.storePhone) dial(goods.value.storePhone)
    else say('联系人电话号码为空号,无法拨打!')
  }

  /** The goods come with a first look at their comments; the first page takes its place. */
  let nextPage = 0
  const noMoreComments = ref(false)
  let asking = false
  async function moreComments() {
    if (!goods.value || asking) return
    // Pages count from 0. With 25 comments the last is floor(25 / 10) = 2, so pages 0, 1 and 2 are
    // asked for and the fourth call only gives the message.
    if (nextPage > Math.floor(goods.value.commentsCount / A_PAGE)) {
      noMoreComments.value = true
      return say('没有更多内容咯~')
    }
    asking = true
    const { productId } = goods.value
    const answer = await wanted(service.getGoodComments, { productId, page: nextPage, size: A_PAGE })
    asking = false
    // `nextPage` hasn't moved yet, so the next call asks for the same page again.
    if (!answer) return
    const { obj } = answer.data
    // Comments written meanwhile have pushed others on to this page.
    const read = nextPage ? comments.value : []
    comments.value = [...read, ...obj.filter(({ id }) => !read.some(one => one.id === id))]
    nextPage++
  }

  // Goods without a loaded offer count as on sale.
  const status = computed<DealStatus>(
    () => groupon.value?.grouponStatus ?? fullPresent.value?.fullPresentStatus ?? 'INPROGRESS',
  )
  const statusText = computed(() =>
    status.value === 'INPROGRESS'
      ? ''
      : (statusTexts[status.value] ?? '亲，此商品状态异常，您可以继续逛其他商品哦'),
  )
  // With 50 in stock and 8 allocated, 42 are left. Before the goods have loaded it is 0, so
  // `problem` refuses every quantity from 1 up.
  const remaining = computed(() => (goods.value ? goods.value.stock - goods.value.allocatedStock : 0))

  /** Why so many can't be bought; empty when they can. */
  function problem(quantity: number) {
    if (quantity < 1) return '请输入购买数量'
    if (quantity > remaining.value) return '抱歉，剩余库存不足'
    // The loaded group buy goes before what the opener handed over. An opener that knew nothing
    // left an empty text, which `Number` turns into 0: no minimum. With a limit of 3, a quantity
    // of 2 is refused.
    const least =
      shown?.activityType === 'group_on'
        ? Number(groupon.value?.lowerLimit ?? shown.activityInfo?.lowerLimit ?? 0)
        : 0
    return quantity < least ? `亲，${least}份起售哦~` : ''
  }
  // Needs loaded goods. An undefined `fullPresentId` drops out when `orderGenerate` turns the
  // products into JSON, whereas `grouponId` is always sent, empty if there is none.
  const order = (count: number): GoodsOrder => {
    const { storeId, skuSn, grouponId, fullPresentId } = goods.value!
    return { storeId, products: [{ skuSn, count, grouponId: grouponId ?? '', fullPresentId }] }
  }

  return {
    goods,
    failed,
    offer,
    fullPresent,
    pictures,
    look,
    introduction,
    specifications,
    parameters,
    comments,
    status,
    statusText,
    noMoreComments,
    load,
    moreComments,
    call,
    problem,
    order,
  }
}
export type ShownPage = ReturnType<typeof useGoods>
