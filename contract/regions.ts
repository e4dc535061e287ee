import table from './regions.json'

/** Provinces, cities and districts with their six-digit codes; districts with their centre points. */
export interface District {
  code: string
  name: string
  lng: number
  lat: number
}
export interface City {
  code: string
  name: string
  districts: District[]
}
export interface Province {
  code: string
  name: string
  cities: City[]
}
/** A district with the names above it. */
export interface Place extends District {
  province: string
  city: string
  cityCode: string
}

type Row = [string, string, [string, string, [string, string, number, number][]][]]

export const provinces: Province[] = (table as unknown as Row[]).map(([code, name, cities]) => ({
  code,
  name,
  cities: cities.map(([code, name, districts]) => ({
    code,
    name,
    districts: districts.map(([code, name, lng, lat]) => ({ code, name, lng, lat })),
  })),
}))

export const cities = provinces.flatMap(province => province.cities)

export const places: Place[] = provinces.flatMap(province =>
  province.cities.flatMap(city =>
    city.districts.map(district => ({
      ...district,
      province: province.name,
      city: city.name,
      cityCode: city.code,
    })),
  ),
)

const placeOfCode = new Map(places.map(place => [place.code, place]))
const cityOfCode = new Map(cities.map(city => [city.code, city]))

export const placeByCode = (code: string) => placeOfCode.get(code)
export const placeByNames = (province: string, city: string, district: string) =>
  places.find(place => place.province === province && place.city === city && place.name === district)

/** The city of a code, or the city that a district's code belongs to. */
export const cityByCode = (code: string) =>
  cityOfCode.get(code) ?? cityOfCode.get(placeOfCode.get(code)?.cityCode ?? '')

export function nearestPlaces(lat: number, lng: number, count = 1) {
  // A degree of longitude shrinks towards the poles.
  const shrink = Math.cos((lat * Math.PI) / 180)
  const distance = (place: Place) => (place.lat - lat) ** 2 + ((place.lng - lng) * shrink) ** 2
  return places
    .map(place => ({ place, far: distance(place) }))
    .sort((a, b) => a.far - b.far)
    .slice(0, count)
    .map(({ place }) => place)
}
