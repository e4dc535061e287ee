/*
 * Registers the mall's routes by handing the same registrar, context and app to six parts, one
 * after the other.
 */
import type { Service } from '../core/server'
import { addresses } from './addresses'
import { checkout } from './checkout'
import { olderStore } from './olderStore'
import { orders } from './orders'
import { payments } from './payments'
import { shelves } from './shelves'

export const mall: Service = (on, ctx, app) => {
  for (const part of [shelves, addresses, checkout, orders, payments, olderStore]) part(on, ctx, app)
}
