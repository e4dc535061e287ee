import { get, gives, post } from './action'
import { Id, List, Maybe, Name, Packed, Rec, Text } from './fields'

/** The older store, beside the mall: its own cart, receivers and orders over the same goods. */

export const getGoodsDetail = get(
  '/api/store/getGoodsDetail',
  { goodsId: Id },
  gives<{ goodsId: number; goodsName: string; price: number; goodsDesc: string; pics: string[] }>(),
)
export interface CartLine {
  goodsId: number
  goodsName: string
  picUrl: string
  price: number
  qty: number
  totalPrice: number
}
/** Writes, although it is a GET. */
export const addGoodsToCart = get(
  '/api/store/addGoodsToCart',
  { goodsId: Id, qty: Id },
  gives<{ goodsId: number }>(),
)
/** Ids joined by commas; none asks for the whole cart. */
export const getCart = post('/api/store/getCart', { goodsIds: Packed }, gives<{ data: CartLine[] }>())
/** Quantity 0 takes the goods out. Answers the whole cart. */
export const editCart = post(
  '/api/store/editCart',
  { data: List(Rec({ goodsId: Id, qty: Id })) },
  gives<{ data: CartLine[] }>(),
)
/** Writes, although it is a GET. */
export const cleanCart = get('/api/store/cleanCart', {})

export const getSolutionDetail = get(
  '/api/store/getSolutionDetail',
  { solutionCode: Maybe(Text) },
  gives<{ data: { goodsId: number; goodsName: string; price: number; picUrl: string }[]; url: string }>(),
)

export interface OrderNumbers {
  orderNos: { orderId: number; orderNumber: string }[]
  totalMoney: number
  totalNum: number
}
export const OrderSave = post(
  '/api/store/OrderSave',
  { receiverId: Id, receiverMemo: Name, data: List(Rec({ goodsId: Id, qty: Id })) },
  gives<{ item: OrderNumbers }>(),
)
/** 1 the wallet, 2 the messenger, 3 cash on delivery. */
export const payment = post('/api/store/payment', { orderIds: Packed, payType: Id, clientIp: Maybe(Text) })
/** The wallet's report of a payment. */
export const alipayNotification = post('/api/store/notification/alipay', { orderNumber: Name })

/** What is kept in `orderSnapshot` as JSON text. */
export interface OrderSnapshot {
  data: { imgs: { imgURL: string }[]; goodsName: string; price: number; qty: number }[]
}
/** `orderStatus` -1 all, 0 unpaid, 1 paid or cash on delivery. `payStatus` is 0 while unpaid. */
export const ListOrder = get(
  '/api/store/ListOrder',
  { indexPage: Id, pageSize: Id, orderStatus: Id },
  gives<{
    item: {
      result: {
        orderId: number
        orderNumber: string
        totalMoney: number
        orderSnapshot: string
        payStatus: number
      }[]
    }
  }>(),
)

export interface StoreReceiver {
  receiverId: number
  name: string
  mobile: string
  phone: string
  addr: string
  default: boolean
}
export const ListReceiver = get('/api/store/ListReceiver', {}, gives<{ data: StoreReceiver[] }>())
export const addReceiver = post(
  '/api/store/addReceiver',
  {
    name: Name,
    addr: Name,
    mobile: Name,
    provinceId: Id,
    cityId: Id,
    email: Maybe(Text),
    postcode: Maybe(Text),
    isDefault: Maybe(Id),
  },
  gives<{ receiverId: number; phone: string }>(),
)

export const ListProvince = get(
  '/api/store/ListProvince',
  {},
  gives<{ data: { provinceId: number; provinceName: string }[] }>(),
)
export const ListCity = get(
  '/api/store/ListCity',
  { provinceId: Id },
  gives<{ data: { cityId: number; cityName: string }[] }>(),
)
export const ListCounty = get(
  '/api/store/ListCounty',
  { cityId: Id },
  gives<{ data: { countyId: number; countyName: string }[] }>(),
)
