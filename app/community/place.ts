import type { Region } from '@contract/community'

/** From the province to the district; a city that is its own province stands once. */
export const placeOf = ({ provinceName, cityName, districtName }: Partial<Region> = {}) =>
  [...new Set([provinceName || '未知省', cityName || '未知市', districtName || '未知区'])].join('•')
