import type { Service } from '../core/server'
import { adverts } from './adverts'

export const community: Service = (on, ctx, app) => {
  for (const part of [adverts]) part(on, ctx, app)
}
