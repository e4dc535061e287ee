import type { regeo } from '@contract/account'
import { plainRequest } from '@/framework/requests/plain'
import { settings } from '@/framework/settings'
import type { Failure, Success } from './operations'

/** The address of a point. */
export const getReGeoCode = (
  longitude: number,
  latitude: number,
  success: Success<typeof regeo>,
  failure: Failure,
) =>
  plainRequest(
    {
      address: `${settings.userService}/api/geocode/regeo.json?latitude=${latitude}&longitude=${longitude}`,
      timeout: 50_000,
    },
    success,
    failure,
  )
