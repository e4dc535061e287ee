/*
 * Registers the adverts, the posts and the articles together as one service.
 */
import type { Service } from '../core/server'
import { adverts } from './adverts'
import { library } from './articles'
import { posts } from './posts'

export const community: Service = (on, ctx, app) => {
  for (const part of [adverts, posts, library]) part(on, ctx, app)
}
