import type { Service } from '../core/server'
import { start } from './environment'
import { farmProfile } from './farm'
import { signIn } from './signin'

export const account: Service = (on, ctx, app) => {
  for (const part of [start, signIn, farmProfile]) part(on, ctx, app)
}
