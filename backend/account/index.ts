/*
 * Registers the six parts of the account service in list order, handing each the same registrar,
 * context and app.
 */
import type { Service } from '../core/server'
import { start } from './environment'
import { farmProfile } from './farm'
import { managers } from './managers'
import { addresses } from './places'
import { signIn } from './signin'
import { subAccounts } from './subaccounts'

export const account: Service = (on, ctx, app) => {
  for (const part of [start, signIn, subAccounts, managers, addresses, farmProfile]) part(on, ctx, app)
}
