/*
 * Fills the shop with sample goods and the deals on them. stockShelves inserts the goods first,
 * because a deal takes its goods' id, name and price from the row with the same sku; without that
 * row the insert would add nothing and raise no error. Offers name their gifts, which are looked
 * up in the same list of goods and stored as JSON in the deal. Existing rows are not looked for,
 * so the caller has to run this only once per data file.
 */
import type { Context } from '../core/context'
import type { Gift } from '../mall/deals'

const DAY_MS = 86_400_000
/**
 * In days, like begins and ends of an offer.
 */
const TEN_YEARS = 3652

interface Goods {
  /**
   * Offers refer to goods by this number, and productNumber derives the second one from it, so it
   * must be unique and start with a single letter.
   */
  sku: string
  category: number
  name: string
  about: string
  spec: string
  unit: string
  /**
   * In yuan. The deal gets a copy of it, so a later change to the goods row alone leaves the
   * deal's price as it was.
   */
  price: number
  marketPrice: number
}

/** Samples: nothing is delivered, no money moves, and no maker is named. */
const goods: Goods[] = [
  {
    sku: 'S1001',
    category: 1,
    name: '示例教槽料',
    about: '断奶前后仔猪用',
    spec: '20公斤/袋',
    unit: '袋',
    price: 168,
    marketPrice: 198,
  },
  {
    sku: 'S1002',
    category: 1,
    name: '示例保育料',
    about: '保育阶段用',
    spec: '40公斤/袋',
    unit: '袋',
    price: 152,
    marketPrice: 176,
  },
  {
    sku: 'S1003',
    category: 1,
    name: '示例哺乳母猪料',
    about: '哺乳期母猪用',
    spec: '40公斤/袋',
    unit: '袋',
    price: 139,
    marketPrice: 158,
  },
  {
    sku: 'S1004',
    category: 1,
    name: '示例育肥料',
    about: '育肥阶段用',
    spec: '40公斤/袋',
    unit: '袋',
    price: 126,
    marketPrice: 145,
  },
  {
    sku: 'S2001',
    category: 2,
    name: '示例消毒液',
    about: '圈舍和用具消毒',
    spec: '5升/桶',
    unit: '桶',
    price: 58,
    marketPrice: 72,
  },
  {
    sku: 'S2002',
    category: 2,
    name: '示例电解多维',
    about: '转群、运输前后用',
    spec: '500克/包',
    unit: '包',
    price: 19.8,
    marketPrice: 26,
  },
  {
    sku: 'S2003',
    category: 2,
    name: '示例补液盐',
    about: '仔猪补水用',
    spec: '250克/包',
    unit: '包',
    price: 8.5,
    marketPrice: 12,
  },
  {
    sku: 'S3001',
    category: 3,
    name: '示例耳标',
    about: '空白，可自行编号',
    spec: '100枚/盒',
    unit: '盒',
    price: 45,
    marketPrice: 60,
  },
  {
    sku: 'S3002',
    category: 3,
    name: '示例耳标钳',
    about: '与示例耳标配套',
    spec: '1把',
    unit: '把',
    price: 38,
    marketPrice: 52,
  },
  {
    sku: 'S3003',
    category: 3,
    name: '示例保温灯',
    about: '产房仔猪保温用',
    spec: '250瓦',
    unit: '只',
    price: 29,
    marketPrice: 39,
  },
  {
    sku: 'S3004',
    category: 3,
    name: '示例饮水碗',
    about: '保育和育肥栏用',
    spec: '不锈钢',
    unit: '个',
    price: 23,
    marketPrice: 32,
  },
  {
    sku: 'S3005',
    category: 3,
    name: '示例体温计',
    about: '兽用，电子显示',
    spec: '1支',
    unit: '支',
    price: 26,
    marketPrice: 35,
  },
]

interface Offer {
  sku: string
  kind: 'GROUPON' | 'FULLPRESENT'
  /**
   * Counted in copies, the unit a buyer orders in, not in single pieces of a pack.
   */
  stock: number
  /** Days from today. */
  begins?: number
  /**
   * Also in days from today: begins -60 with ends -1 makes a deal that was over a day ago.
   */
  ends?: number
  /**
   * Smallest count that can be bought. Checkout holds only GROUPON deals to it.
   */
  least?: number
  /**
   * Pieces in one copy: with 10, an order of 3 copies shows 30 pieces.
   */
  pack?: number
  gifts?: string[]
  /**
   * Copies that earn one set of the gifts. With 10, a count of 25 earns two sets and 9 earns none.
   */
  for?: number
  /**
   * In yuan: [1000, 30] takes 30 off once the amount reaches 1000.
   */
  less?: [full: number, reduction: number]
}
/** Two of the goods are on no deal. */
const offers: Offer[] = [
  { sku: 'S1001', kind: 'GROUPON', stock: 500, least: 2 },
  { sku: 'S1002', kind: 'GROUPON', stock: 800, least: 5 },
  { sku: 'S2001', kind: 'GROUPON', stock: 12, least: 2 },
  { sku: 'S2002', kind: 'GROUPON', stock: 1000, pack: 10 },
  { sku: 'S3001', kind: 'GROUPON', stock: 300 },
  { sku: 'S3003', kind: 'GROUPON', stock: 100, begins: -60, ends: -1 },
  { sku: 'S1003', kind: 'FULLPRESENT', stock: 600, for: 10, gifts: ['示例电解多维', '示例补液盐'] },
  { sku: 'S1004', kind: 'FULLPRESENT', stock: 600, for: 20, gifts: ['示例消毒液'], less: [1000, 30] },
  { sku: 'S3002', kind: 'FULLPRESENT', stock: 200, for: 1, gifts: ['示例耳标'] },
  { sku: 'S3004', kind: 'FULLPRESENT', stock: 400, for: 5, gifts: ['示例补液盐'], begins: 365 },
]

/**
 * S1003 becomes W1003. The articles ask for goods by this form, so a change here must be made
 * there too.
 */
const productNumber = (sku: string) => `W${sku.slice(1)}`
const pictureOf = ({ name }: Goods) => `${name}.svg`
/**
 * The name must match an entry of goods exactly, else one is undefined and stocking fails. The
 * quantity is that of one set; checkout multiplies it by the sets earned.
 */
const giftOf = (name: string): Gift => {
  const one = goods.find(goods => goods.name === name)!
  return {
    wmsSku: productNumber(one.sku),
    name,
    specification: one.spec,
    quantity: 1,
    picture: pictureOf(one),
  }
}

export function stockShelves(ctx: Context) {
  const addGoods = ctx.db.prepare(
    `insert into goods (sku, wms_sku, category, name, title, price, market_price, pictures, specs, params, html)
     values (@sku, @wms, @category, @name, @about, @price, @marketPrice, @pictures, @specs, @params, @html)`,
  )
  // The spread fills the columns that share a name with a field; the lists are stored as JSON
  // text.
  for (const one of goods)
    addGoods.run({
      ...one,
      wms: productNumber(one.sku),
      pictures: JSON.stringify([pictureOf(one), `${one.name} ${one.spec}.svg`]),
      specs: JSON.stringify([{ value: one.spec }]),
      params: JSON.stringify([
        {
          entries: [
            { name: '用途', value: one.about },
            { name: '规格', value: one.spec },
          ],
        },
      ]),
      html: `<p>${one.about}。规格：${one.spec}。</p><p>这是示例商品，不会发货，也不会扣款。</p>`,
    })

  const addDeal = ctx.db.prepare(
    `insert into deal (kind, goods_id, name, title, price, stock, lower_limit, full_qty, gifts, full_price, reduction,
       pack_qty, unit, begins_at, ends_at)
     select @kind, id, name, @title, price, @stock, @least, @full, @gifts, @fullPrice, @reduction,
       @pack, @unit, @begins, @ends from goods where sku = @sku`,
  )
  // Negative days lie in the past. A day is a fixed 24 hours here, counted from the present moment
  // and not from midnight.
  const day = (days: number) => ctx.now() + days * DAY_MS
  for (const offer of offers) {
    // What an offer leaves out is settled here: S3001 states only its stock, so it sells from 1
    // copy, in packs of 1, from 60 days ago until 3652 days ahead.
    const { kind, sku, stock, least = 1, pack = 1, gifts = [], begins = -60, ends = TEN_YEARS } = offer
    const one = goods.find(goods => goods.sku === sku)!
    // The title follows from the numbers: S1001 with least 2 reads 2袋起团, while S3002 with for 1
    // reads 满1把送示例耳标. Without for, full_qty is null and checkout counts no gifts.
    addDeal.run({
      kind,
      sku,
      stock,
      least,
      pack,
      title: offer.for ? `满${offer.for}${one.unit}送${gifts.join('、')}` : `${least}${one.unit}起团`,
      full: offer.for ?? null,
      gifts: JSON.stringify(gifts.map(giftOf)),
      fullPrice: offer.less?.[0] ?? null,
      reduction: offer.less?.[1] ?? null,
      unit: one.unit,
      begins: day(begins),
      ends: day(ends),
    })
  }
}
