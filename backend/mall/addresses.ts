/*
 * Keeps an account's address book and picks where an order goes. An address takes its area from
 * the farm's region when it is saved and keeps it, so after the farm moves to another city the
 * older addresses stay in the book but no longer serve for orders. Rows are looked up within the
 * account's own book first; the updates and deletions that follow go by id alone and depend on
 * that check.
 */
import { limits } from '@contract/limits'
import * as asked from '@contract/mall'
import type { ManageArea, Receiver } from '@contract/mall'
import { receiverProblem } from '@contract/rules'
import { cityByCode, provinces } from '@contract/regions'
import { farmOf } from '../account/farm'
import type { Context } from '../core/context'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'
import type { Who } from '../core/sessions'

interface AddressRow {
  id: number
  account_id: number
  consignee: string
  phone: string
  area_name: string
  area_id: number
  address: string
  zip: string
  is_default: number
}

/** Goods come to the city of the account's farm. */
export function manageArea(ctx: Context, who: Who): ManageArea {
  const farm = farmOf(ctx, who.farm) ?? refuse('请先填写猪场信息')
  // The region of a farm must be a code that cityByCode knows; otherwise the next lines fail.
  const city = cityByCode(farm.region)!
  // includes compares objects, not codes: it works because cityByCode hands out the very object
  // held in provinces.
  const province = provinces.find(({ cities }) => cities.includes(city))!.name
  // A city with the same name as its province is written once in fullName. The numeric id is what
  // addresses are compared by.
  return {
    id: Number(city.code),
    gbCode: city.code,
    gbName: city.name,
    fullName: province === city.name ? province : province + city.name,
  }
}

const shown = (row: AddressRow): Receiver => ({
  id: row.id,
  consignee: row.consignee,
  phone: row.phone,
  areaName: row.area_name,
  address: row.address,
  zipCode: row.zip,
  manageAreaId: row.area_id,
  areaId: row.area_id,
  memberId: row.account_id,
  theDefault: !!row.is_default,
})
const book = (ctx: Context, who: Who) =>
  ctx.db.prepare('select * from address where account_id = ? order by id').all(who.account) as AddressRow[]

/**
 * Undefined for null, for an unknown id and for another account's address alike.
 */
export const addressOf = (ctx: Context, who: Who, id: number | null): Receiver | undefined =>
  book(ctx, who)
    .filter(row => row.id === id)
    .map(shown)[0]

/**
 * Stands in when no address is usable, so that the caller gets a full Receiver. Its id 0 matches
 * no row of the book.
 */
const NO_ADDRESS: Receiver = {
  id: 0,
  consignee: '',
  phone: '',
  areaName: '',
  address: '',
  zipCode: '',
  manageAreaId: 0,
  areaId: 0,
  memberId: 0,
  theDefault: false,
}
/** Where an order goes unless another one is chosen: the default address, else the first, in the farm's present area. */
export function defaultAddress(ctx: Context, who: Who) {
  const area = manageArea(ctx, who)
  const usable = book(ctx, who).filter(row => row.area_id === area.id)
  // A default address in another area is already filtered out, so it gives way to the oldest
  // usable one.
  const row = usable.find(row => row.is_default) ?? usable[0]
  return row ? shown(row) : NO_ADDRESS
}

interface Typed {
  consignee: string
  phone: string
  address: string
  zipCode: string
  theDefault: string
}
function typed(sent: Typed) {
  const problem = receiverProblem(sent)
  if (problem) refuse(problem)
  // The flag arrives as text: only 'true' counts, and it becomes 1 or 0 for the column.
  return { ...sent, theDefault: sent.theDefault === 'true' ? 1 : 0 }
}

export const addresses: Service = (on, ctx) => {
  // The second = is a comparison, giving 1 for this id and 0 for the account's other rows. One
  // statement thus sets the new default and clears the old one.
  const makeDefault = (who: Who, id: number) =>
    ctx.db.prepare('update address set is_default = id = ? where account_id = ?').run(id, who.account)

  on.read(asked.receivers, (_input, who) => ({
    data: { manageArea: manageArea(ctx, who), receiverList: book(ctx, who).map(shown) },
  }))

  on.ownWrite(asked.saveReceiver, (sent, who) => {
    const area = manageArea(ctx, who)
    const entry = typed(sent)
    const known = book(ctx, who)
    // Known was read before the insert, so the book can reach the limit but not pass it.
    if (known.length >= limits.addresses) refuse(`最多保存${limits.addresses}个地址`)
    const { lastInsertRowid: id } = ctx.db
      .prepare(
        `insert into address (account_id, consignee, phone, area_name, area_id, address, zip)
         values (@account, @consignee, @phone, @areaName, @areaId, @address, @zipCode)`,
      )
      .run({ ...entry, account: who.account, areaName: area.fullName, areaId: area.id })
    // The first address becomes the default even if the sender didn't ask for it.
    if (entry.theDefault || !known.length) makeDefault(who, Number(id))
  })

  on.ownEdit(asked.updateReceiver, (sent, who) => {
    if (!addressOf(ctx, who, sent.id)) refuse('没有找到该地址')
    const entry = typed(sent)
    // The area is left as it was. Clearing the flag can leave the account without a default;
    // defaultAddress then falls back to the first usable address.
    ctx.db
      .prepare(
        `update address set consignee = @consignee, phone = @phone, address = @address, zip = @zipCode,
           is_default = @theDefault where id = @id`,
      )
      .run(entry)
    if (entry.theDefault) makeDefault(who, sent.id!)
  })

  on.ownWrite(asked.deleteReceiver, ({ receiverId }, who) => {
    const gone = addressOf(ctx, who, receiverId) ?? refuse('没有找到该地址')
    ctx.db.prepare('delete from address where id = ?').run(gone.id)
    // manageArea refuses an account without a farm, so the search for a new default is left out
    // for it.
    if (!gone.theDefault || !who.farm) return
    const { id } = manageArea(ctx, who)
    // The book is read again after the deletion, so the deleted row can't be chosen.
    const next = book(ctx, who).find(row => row.area_id === id)
    if (next) makeDefault(who, next.id)
  })
}
