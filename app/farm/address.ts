import type { regeo } from '@contract/account'
import type { Reply } from '@contract/action'

/** A place for the farm: the channel `updateFarmAdds` and the key `userLocation` carry it as JSON text. */
export interface FarmAddress {
  /** As one line to read. */
  addr: string
  longitude: number
  latitude: number
  province: string
  city: string
  district: string
  sematic_description: string
  street: string
}

/** Province, city and district as one text; a municipality is both province and city, and stands once. */
export const regionName = (...names: (string | undefined)[]) => [...new Set(names)].join('')

/** The address that the map service knows for a point. */
export function addressAt(
  { longitude, latitude }: Pick<FarmAddress, 'longitude' | 'latitude'>,
  { data }: Reply<typeof regeo>,
): FarmAddress {
  const { province, city, district, street } = data.addressComponent
  const { formatted_address, sematic_description } = data
  return {
    addr: formatted_address + sematic_description,
    longitude,
    latitude,
    province,
    city,
    district,
    sematic_description,
    street,
  }
}

/** A place near a point of the map; the map leaves a list of them under `MapJson`. */
export interface NearPlace {
  point_x: number
  point_y: number
  point_name: string
  point_addr: string
}
