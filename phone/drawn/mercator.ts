import type { MapPoint } from '../map'

/** The whole earth as a square with sides of length 1, as map tiles divide it. */
export interface Spot {
  x: number
  y: number
}

export const toSpot = ({ longitude, latitude }: MapPoint): Spot => ({
  x: (longitude + 180) / 360,
  y: 0.5 - Math.log(Math.tan(Math.PI / 4 + (latitude * Math.PI) / 360)) / (2 * Math.PI),
})

const rounded = (degrees: number) => Number(degrees.toFixed(6))
export const toPoint = ({ x, y }: Spot): MapPoint => ({
  longitude: rounded(x * 360 - 180),
  latitude: rounded((Math.atan(Math.exp((0.5 - y) * 2 * Math.PI)) * 360) / Math.PI - 90),
})

const ROUND_THE_EQUATOR_KM = 40_075
export const kmAcross = ({ latitude }: MapPoint) =>
  ROUND_THE_EQUATOR_KM * Math.cos((latitude * Math.PI) / 180)
