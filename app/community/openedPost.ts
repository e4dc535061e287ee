/** What a list hands to the page of one of its posts. */
export interface OpenedPost {
  nearbyId: number
  /** Position of its card, from 0, for what the page reports back. */
  index: number
}
