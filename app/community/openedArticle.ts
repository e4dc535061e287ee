import type { ShopKind } from './goods'

/** What an article was opened with. */
export interface OpenedArticle {
  articleId: number
  /** Its goods can be bought. */
  activityType?: ShopKind
  /** Position of its card, from 0, for the list that hears of the view. */
  index?: number
}
