/** The region that was picked: its names, and the ids of its three levels. */
export interface RegionIds {
  ProvinceId: string
  CityId: string
  CountyId: string
}
export const regionText = (names: string, ids: RegionIds) => `County%${names}%${JSON.stringify(ids)}`

/** A name may hold a "%" itself, so the level ends at the first one and the ids begin behind the last. */
export function regionIn(text: string) {
  const [first, last] = [text.indexOf('%'), text.lastIndexOf('%')]
  return { names: text.slice(first + 1, last), ids: JSON.parse(text.slice(last + 1)) as RegionIds }
}
