import { get, gives, post } from './action'
import { Id, List, Maybe, Name, NameUpTo, Packed, Rec, Text } from './fields'
import { limits } from './limits'

/** The mall: goods on its shelves, orders and the addresses they go to. Times are milliseconds since the epoch. */

/** Where a deal stands: not begun, running, all sold, over. */
export type DealStatus = 'ONLINE' | 'INPROGRESS' | 'SELL_OUT' | 'END'

// ---- Shelves

/** A picture that leads into the mall; `linkUrl` is "<type>,<value>". */
export interface Banner {
  picUrl: string
  itemName: string
  linkUrl: string
}
export const banners = get('/api/banner/v1/item-list-without-code', {}, gives<{ data: { obj: Banner[] } }>())
export const allBanners = get('/api/banner/v1/item-list', {}, gives<{ data: { obj: Banner[] } }>())

/** `linkUrl` is "group_on" or "with_gift", the deal's id and the app's identifier, joined by commas. */
export interface ShelfBanner {
  picUrl: string
  linkUrl: string
}
export const shelfBanners = get('/api/shelf/banner/list', {}, gives<{ data: { obj: ShelfBanner[] } }>())

export type PromotionType = 'GROUP' | 'FULL_PRESENT'
/** `skuSn` is "NULL" when the deal is over. */
export const bannerGoods = get(
  '/api/shelf/banner/sku',
  { promotionType: Text, promotionId: Text },
  gives<{ data: { obj: { skuSn: string; promotionType: PromotionType } } }>(),
)

interface DealCard {
  /** Number of the goods. */
  sn: string
  name: string
  price: number
  marketPrice: number
  stock: number
  /** Copies in orders that are neither expired nor refunded. */
  allocatedStock: number
  lowerLimit: number
  shelfImg: string
  img: string
}
export interface GrouponSummary extends DealCard {
  title: string
  endDate: number
  grouponStatus: DealStatus
}
export interface FullPresentSummary extends DealCard {
  subtitle: string
  fullQty: number
  /** Kinds of gift. */
  giftQty: number
}
export type ShelfItem =
  | { itemType: 'GROUPON'; groupon: GrouponSummary }
  | { itemType: 'FULLPRESENT'; fullPresent: FullPresentSummary }
export interface ShelfCategory {
  categoryId: number
  categoryName: string
  items: ShelfItem[]
}
export const shelf = get('/api/shelf/list', {}, gives<{ data: { obj: ShelfCategory[] } }>())

const page = { page: Id, size: Id }
export const shelfOfCategory = get(
  '/api/shelf/category/:categoryId',
  { categoryId: Id, ...page },
  gives<{ data: { obj: ShelfItem[] } }>(),
)
export const groupons = get('/api/groupon/list', page, gives<{ data: { obj: GrouponSummary[] } }>())
export const fullPresents = get(
  '/api/full-present/list',
  page,
  gives<{ data: { obj: FullPresentSummary[] } }>(),
)

// ---- One goods

export interface GoodsComment {
  id: number
  score: number
  content: string
  username: string
  avatar: string
  productId: number
  storeId: number
  forReview: null
}
export interface GoodsInfo {
  productId: number
  skuSn: string
  name: string
  title: string
  price: number
  marketPrice: number
  stock: number
  allocatedStock: number
  /** JSON text of [{source}]. */
  productImages: string
  /** JSON text, always "[]". */
  specificationItems: string
  /** JSON text of [{value}]. */
  specificationValues: string
  /** JSON text of [{entries: [{name, value}]}]. */
  parameterValues: string
  /** Markup. */
  introduction: string
  storeId: number
  storeName: string
  storePhone: string
  /** Of the goods' deal, the other is left out. */
  grouponId?: number
  fullPresentId?: number
  commentsCount: number
  /** A first look at them. */
  comments: GoodsComment[]
}
export const goodsInfo = get('/api/product/detail/:sn', { sn: Name }, gives<{ data: { obj: GoodsInfo } }>())
export const goodsComments = get(
  '/api/comments/list/:productId',
  { productId: Id, ...page },
  gives<{ data: { obj: GoodsComment[] } }>(),
)

interface Reduction {
  fullPrice: number | null
  reductionPrice: number | null
  multipleReduce: boolean
  /** "满100元减10元", or empty. */
  reduceDesc: string
  /** Of the dealer's edition; this back-end has none. */
  dealerActivityPolicy: { dealerUnitsName: string; reduceDesc: string } | null
  dealerUnit: { unitId: number; unitName: string } | null
}
export interface GrouponInfo extends Reduction {
  name: string
  title: string
  grouponStatus: DealStatus
  endDate: number
  lowerLimit: number
  /** Pieces in a copy. */
  quantity: number
  classifier: string
}
export const grouponInfo = get(
  '/api/groupon/find-one/:grouponId',
  { grouponId: Id },
  gives<{ data: { obj: GrouponInfo } }>(),
)
export interface FullPresentInfo extends Reduction {
  name: string
  subtitle: string
  fullPresentStatus: DealStatus
  startDate: number
  upTime: number
  endDate: number
  img: string
  productImages: string
  introduction: string
  fullQty: number
  giftQty: number
  /** `specificationValues` is JSON text of [{value}]. */
  gifts: { productName: string; specificationValues: string; quantity: number }[]
}
export const fullPresentInfo = get(
  '/api/full-present/find-one/:fullPresentId',
  { fullPresentId: Id, sn: Maybe(Name) },
  gives<{ data: { obj: FullPresentInfo } }>(),
)

/** The deals of goods that an article names, in its order; an article without goods asks for none. */
export interface GoodsActivity {
  wmsSku: string
  groupon?: { sn: string; name: string; img: string }
  fullPresent?: { sn: string; name: string; img: string }
  productDetail: { price: number; marketPrice: number }
}
export const findActivity = get(
  '/api/product/v1/find-activity/:sns?',
  { sns: Packed },
  gives<{ data: { obj: GoodsActivity[] } }>(),
)
/** What others bought lately, for the banner that scrolls over an article. */
export interface Purchase {
  mobile: string
  adjective: string
  productName: string
  quantity: number
}
export const latestPurchases = get(
  '/api/order/v1/find-rolling-barrages',
  {},
  gives<{ data: { obj: Purchase[] } }>(),
)

// ---- Addresses

/** The area that goods are delivered to: the city of the account's farm. */
export interface ManageArea {
  id: number
  gbCode: string
  gbName: string
  fullName: string
}
export interface Receiver {
  id: number
  consignee: string
  phone: string
  areaName: string
  address: string
  zipCode: string
  manageAreaId: number
  areaId: number
  memberId: number
  theDefault: boolean
}
export const receivers = get(
  '/api/receiver/list',
  {},
  gives<{ data: { manageArea: ManageArea; receiverList: Receiver[] } }>(),
)
const receiverFields = { consignee: Name, phone: Name, address: Name, zipCode: Name, theDefault: Text }
/** Area and its name follow from the farm, whatever is sent. */
export const saveReceiver = post('/api/receiver/save', {
  ...receiverFields,
  areaName: Maybe(Text),
  manageAreaId: Maybe(Id),
})
export const updateReceiver = post('/api/receiver/update', { id: Id, ...receiverFields })
/** Deletes, in spite of its name. */
export const deleteReceiver = post('/api/receiver/update/:receiverId', { receiverId: Id })

// ---- Orders

/** `count` is in copies. The deal follows from the goods, whatever ids are sent. */
export const OrderProducts = List(
  Rec({ skuSn: Name, count: Id, grouponId: Maybe(Text), fullPresentId: Maybe(Text) }),
)
export interface OrderItem {
  name: string
  /** 0 for a gift. */
  price: number
  /** Pieces: copies times the pieces in a copy. */
  quantity: number
  copies: number
  classifier: string
  specifications: string[]
  skuId: number | ''
  /** Of a gift. */
  wmsSkuId?: string
  productDetail: { name: string; price: number; image: string; storeLogo: string; storeName: string }
}
export interface OrderPreview {
  /** The default address; its `id` is 0 when there is none. */
  receiver: Receiver
  order: {
    amount: number
    /** Before points. */
    amountPayable: number
    storeId: number
    userPoints: number
    /** Points that this order could take, and those that it can take from this account. */
    orderExchange: number
    maxExchange: number
    /** Yuan a point. */
    rate: number
  }
  manageArea: ManageArea
  orderItems: OrderItem[]
  storeInfo: { storeLogo: string; storeName: string }
}
export const previewOrder = get(
  '/api/order/generate',
  /** JSON text of `OrderProducts`, since a list can't travel in an address. */
  { storeId: Maybe(Id), products: Packed },
  gives<{ data: OrderPreview }>(),
)
export const createOrder = post(
  '/api/order/generate',
  {
    storeId: Maybe(Id),
    receiverId: Id,
    products: OrderProducts,
    memo: NameUpTo(limits.memo),
    points: Id,
  },
  gives<{ data: { sn: string; amountPayable: number; expiredTime: number; payUrl: '' } }>(),
)

export interface OrderLine {
  productId: number
  skuSn: string
  name: string
  image: string
  price: number
  quantity: number
  specifications: string[]
  gift: boolean
}
interface Order {
  orderSn: string
  statusCode: number
  statusValue: string
  /** What is or was to pay, after points. */
  amount: number
  totalAmount: number
  pointsDeduction: number
  expireTime: number
  grouponActivitName: string
  fullPresentName: string
  /** Pieces, gifts included. */
  quantity: number
  /** Copies bought. */
  varietieCount: number
  productDetails: OrderLine[]
}
export interface OrderListItem extends Order {
  store: { storeName: string; storeLogo: string }
  storeId: number
}
export interface OrderDetail extends Order {
  memo: string
  consignee: string
  phone: string
  areaName: string
  address: string
  store: { storeId: number; storeName: string; storeLogo: string }
}
/** States joined by commas stand right behind the word: "list2,3"; without any all orders are meant. */
export const orderList = get(
  '/api/order/list:stateCode',
  { stateCode: Maybe(Text), ...page },
  gives<{ data: { obj: OrderListItem[] } }>(),
)
export const orderDetail = get(
  '/api/order/detail',
  { orderSn: Name },
  gives<{ data: { order: OrderDetail; orderLogs: { type: string; createdDate: number }[] } }>(),
)
/** The account's orders by what they wait for. */
export interface OrderCounts {
  pendingPayment: number
  shipped: number
  pendingComment: number
  completed: number
}
export const ordersCount = get('/api/order/v1/orders-count', {}, gives<{ data: OrderCounts }>())

/** A text for the wallet (ZFB), a record for the messenger (WX): the order as the back-end signed it. */
export const payInfo = get(
  '/api/order/pay-info',
  { orderNumber: Name, way: Text },
  gives<{ data: { obj: unknown } }>(),
)
export const refundOrder = post('/api/order/refund', { orderNumber: Name })
export const receiveOrder = post('/api/order/receive', { orderNumber: Name })
export const saveComment = post('/api/comments/save', {
  sn: Name,
  productId: Id,
  storeId: Maybe(Id),
  score: Id,
  content: NameUpTo(limits.comment),
  ip: Maybe(Text),
})
