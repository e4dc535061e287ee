const LARGEST_PAGE = 1000

/** No size asks for all. */
export const pageSize = (size: number | null) =>
  Math.min(Math.max(Math.trunc(size || LARGEST_PAGE), 1), LARGEST_PAGE)

/** How many rows stand before a page. */
export const rowsBefore = (index: number | null, size: number | null, firstPage: 0 | 1 = 1) =>
  Math.min(Math.max(Math.trunc(index ?? firstPage) - firstPage, 0) * pageSize(size), Number.MAX_SAFE_INTEGER)

/** Some lists count their pages from 0, most from 1. A page past the end is empty. */
export function pageOf<T>(
  list: readonly T[],
  index: number | null,
  size: number | null,
  firstPage: 0 | 1 = 1,
): T[] {
  const from = rowsBefore(index, size, firstPage)
  return list.slice(from, from + pageSize(size))
}
