/** The older store's service objects. Each is made by the page that uses it. */
import { service } from '@/services/operations'
import { ExStorage, read, write } from '@/framework/storage'

/**
 * Gives the older store's pages their requests and their notes in the phone's storage, grouped
 * into classes by subject. Operations are made with `get` or `post` from a name and, where there
 * are arguments, a function that turns them into the data sent. They are fields, so a page can
 * pass one uncalled to `wanted`, as the cart does. In each class `requests` has to stay the first
 * field: fields are set from top to bottom, and the operations below use it.
 */
const store = () => service('QX_Store', 'store')

export class bizGoods {
  private readonly requests = store()

  /**
   * Appends to a list joined by commas: 12 and then 15 give `12,15`. An id chosen twice stands in
   * it twice.
   */
  setTmpGoodsStr(goodsId: number | string) {
    const chosen = this.getTmpGoodsStr()
    ExStorage.Set('goodsStr', chosen ? `${chosen},${goodsId}` : goodsId)
  }
  getTmpGoodsStr = () => ExStorage.Get('goodsStr')
  clearTmpGoodsStr = () => ExStorage.Remove('goodsStr')

  /** Chooses the goods that the goods window shows. */
  goodsFilter = (goodsId: number | string) => write('goodsfilter', [{ goodsId }])
  /** "-1" when none is chosen. */
  getGoodsFilter = () => (read('goodsfilter') as { goodsId: number | string }[] | null) ?? '-1'
  goodsSearchById = this.requests.get('getGoodsDetail', (goodsId: number | string) => ({ goodsId }))
}

/**
 * Every addition is a line of its own with quantity 1, so goods added twice take two lines.
 */
interface LocalLine {
  itemcode: number
  itemQty: 1
}
/** The cart of record is the back-end's; the phone only notes what was added. */
export class bizShopCart {
  private readonly requests = store()
  /**
   * Read once, when the object is made; later calls work on this copy.
   */
  private local = (read('Tmp_shoppingcart') as LocalLine[] | null) ?? []

  GetLoclShoppingCart = () => this.local
  /**
   * Replaces the whole list, in the object and in storage together, so the two stay alike.
   */
  EditLoclItem = (list: LocalLine[]) => write('Tmp_shoppingcart', (this.local = list))
  AddLoclItem = (itemcode: number) => this.EditLoclItem([...this.local, { itemcode, itemQty: 1 }])

  GetRemoteShoppingCart = this.requests.post('getCart', (goodsIds: string) => ({ goodsIds }))
  AddRemoteItem = this.requests.get('addGoodsToCart', (goodsId: number | string, qty: number) => ({
    goodsId,
    qty,
  }))
  /**
   * `qty` is the new number and not a difference; `useCart` sends 0 to remove goods.
   */
  EditRemoteShopCart = this.requests.post('editCart', (data: { goodsId: number; qty: number }[]) => ({
    data,
  }))
  ClearRemoteShopCart = this.requests.get('cleanCart')
}

export interface OrderToSave {
  receiverId: string
  receiverMemo: string
  data: { goodsId: string; qty: string }[]
}
export class bizOrder {
  private readonly requests = store()
  ListOrders = this.requests.get('ListOrder', (indexPage: number, pageSize: number, orderStatus: number) => ({
    indexPage,
    pageSize,
    orderStatus,
  }))
  CreateOrder = this.requests.post('OrderSave', (order: OrderToSave) => order)
}

/** What the payment window is opened with. */
export interface StorePayment {
  /** Each id with a comma behind it. */
  orderId: string
  orderNumber: string
  totalMoney: number
  totalNum: number
}
export class bizPayment {
  private readonly requests = store()
  setPaymsg = (payment: StorePayment) => write('paymentMsg', payment)
  getPaymsg = () => read('paymentMsg') as StorePayment | null
  postPay = this.requests.post('payment', (orderIds: string, payType: number, clientIp: string) => ({
    orderIds,
    payType,
    clientIp,
  }))
}

export class bizReceiver {
  private readonly requests = store()
  getReceiverList = this.requests.get('ListReceiver')
  /**
   * Email and postcode go out empty and `isDefault` as 0; the caller has no say in them.
   */
  addReceiverMsg = this.requests.post(
    'addReceiver',
    (name: string, addr: string, mobile: string, cityId: string, provinceId: string) => ({
      name,
      addr,
      mobile,
      cityId,
      provinceId,
      email: '',
      postcode: '',
      isDefault: 0,
    }),
  )
}

/**
 * Each list needs the id picked in the one before: the province for its cities, the city for its
 * counties.
 */
export class bizRegion {
  private readonly requests = store()
  GetProvince = this.requests.get('ListProvince')
  getCity = this.requests.get('ListCity', (provinceId: string) => ({ provinceId }))
  getCounty = this.requests.get('ListCounty', (cityId: string) => ({ cityId }))
  setRegion = (text: string) => write('userRegion', text)
  getRegion = () => ExStorage.Get('userRegion')
}

export class bizSolution {
  private readonly requests = store()
  GetSolutionData = this.requests.get('getSolutionDetail', (solutionCode: string) => ({ solutionCode }))
}

/** The receiver that the order window shows, as it travels on the channel `setAddres`. */
export interface ChosenReceiver {
  recId: number
  recName: string
  recAddress: string
  phone: string
}
