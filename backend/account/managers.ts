/*
 * Searches, lists and links a farm's contacts from a constant list. The database keeps only pairs
 * of farm and manager id, so names and numbers come from the list at each request.
 */
import { getCustomerManagerList, SearchSalesList, updateCustomerManagerCode } from '@contract/account'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'

/** Nobody sells anything here: two samples show how a farm names its contacts. */
const MANAGERS = [
  { id: 1, name: '示例经理甲', mobile: '13900000001', unit: '示例服务站' },
  { id: 2, name: '示例经理乙', mobile: '13900000002', unit: '示例服务站' },
]

export const managers: Service = (on, ctx) => {
  // An empty number finds nobody: without the first test `includes('')` would match every manager.
  on.read(SearchSalesList, ({ mobile }) => ({
    data: MANAGERS.filter(manager => mobile && manager.mobile.includes(mobile)).map(manager => ({
      salesId: manager.id,
      salesName: manager.name,
      mobile: manager.mobile,
      unitName: manager.unit,
    })),
  }))

  on.read(getCustomerManagerList, (_input, who) => {
    const linked = ctx.db
      .prepare<[number], number>('select manager_id from sales_link where farm_id = ?')
      .pluck()
      .all(who.farm)
    // A stored id that is missing from the list is left out of the answer.
    return {
      data: MANAGERS.filter(({ id }) => linked.includes(id)).map(manager => ({
        salesID: manager.id,
        salesName: manager.name,
        salesPhoneNum: manager.mobile,
        salesUnitName: manager.unit,
      })),
    }
  })

  on.farmEdit(updateCustomerManagerCode, ({ managerId, operate }, who) => {
    if (!MANAGERS.some(({ id }) => id === managerId)) refuse('没有找到该客户经理')
    // `operate` 1 unlinks, and any other value links.
    const link =
      operate === 1
        ? 'delete from sales_link where farm_id = ? and manager_id = ?'
        : 'insert or ignore into sales_link (farm_id, manager_id) values (?, ?)'
    ctx.db.prepare(link).run(who.farm, managerId)
  })
}
