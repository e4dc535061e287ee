import { get, gives } from './action'
import { Num } from './fields'

/** Daily check-in and the points it earns. */

export const signDays = get(
  '/api/chkin/v1/get-sign-days/flgj',
  {},
  gives<{
    data: {
      isChecked: boolean
      /** Check-ins of this month. */
      monthHits: number
      totalPoints: number
      /** 0..7: an unbroken run is counted in weeks. */
      lastingDays: number
      /** Of today's check-in, done or to come. */
      chkToday: { points: number }
    }
  }>(),
)

/** Writes, although it is a GET: never to be repeated or fetched ahead. */
export const checkIn = get('/api/chkin/v1/checkin/flgj', {})

export interface PointsMovement {
  /** 1 check-in, 2 mall. */
  eventType: number
  eventName: string
  points: number
  recTime: number
}
export const pointsList = get(
  '/api/points/v1/list/flgj',
  { pageIndex: Num, pageSize: Num },
  gives<{ data: { totalPages: number; content: PointsMovement[] } }>(),
)
