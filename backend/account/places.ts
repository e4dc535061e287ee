import { districts, geo, regeo } from '@contract/account'
import { cityByCode, nearestPlaces, places, type Place } from '@contract/regions'
import { refuse } from '../core/replies'
import type { Service } from '../core/server'

/** A municipality is both province and city, and stands once. */
const wholeName = ({ province, city, name }: Place) => [...new Set([province, city, name])].join('')

/** Addresses and points of the map: both ways use the region table, so a farm that is saved again stays in its district. */
export const addresses: Service = (on, _ctx, app) => {
  on.read(districts, ({ gbcodeCity }) => ({
    data: (cityByCode(gbcodeCity)?.districts ?? []).map(({ name, code }) => ({
      districtName: name,
      gbcode: code,
    })),
  }))

  on.open(regeo, ({ latitude, longitude }) => {
    if (latitude === null || longitude === null) refuse('请选择位置')
    const [place] = nearestPlaces(latitude, longitude)
    return {
      data: {
        addressComponent: {
          province: place.province,
          city: place.city,
          district: place.name,
          street: '',
        },
        formatted_address: wholeName(place),
        sematic_description: '',
        location: { lat: latitude, lng: longitude },
      },
    }
  })

  on.open(geo, ({ address }) => {
    const [place] = places
      .filter(place =>
        [wholeName(place), place.province + place.city + place.name].some(name => address.startsWith(name)),
      )
      .sort((a, b) => b.name.length - a.name.length)
    if (!place) refuse('没有找到该地址')
    return { data: { location: { lat: place.lat, lng: place.lng } } }
  })

  // The map reads a script that calls `renderReverse`, and cuts off its last character unseen.
  app.get('/geocoder/v2/', (request, reply) => {
    const { location = '' } = request.query as { location?: string }
    const [lat, lng] = location.split(',').map(Number)
    const near = Number.isFinite(lat) && Number.isFinite(lng) ? nearestPlaces(lat, lng, 5) : []
    const pois = near.map(place => ({
      name: place.name,
      addr: wholeName(place),
      point: { x: place.lng, y: place.lat },
    }))
    return reply
      .type('text/javascript; charset=utf-8')
      .header('cache-control', 'no-store')
      .send(`renderReverse(${JSON.stringify({ status: 0, result: { pois } })})`)
  })
}
