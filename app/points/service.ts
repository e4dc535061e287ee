/** What the points pages ask for, with the token and the address that were handed to them. */
import type { Reply } from '@contract/action'
import type { pointsList, signDays } from '@contract/points'
import { ExCommunication_points } from '@/framework/requests/ExCommunication_points'
import type { Failure, Success } from '@/services/operations'

/**
 * Both requests share this client; its name is also the key under which `takeOver` stores the
 * entry with the address.
 */
const points = new ExCommunication_points('QX_POINTS')

export const bizForSingin = {
  // Nothing is returned, so a caller learns of the outcome through the callbacks it passes.
  singin(success: Success<typeof signDays>, failure: Failure) {
    const indata = { domain: 'chkin', version: 'v1', action: 'get-sign-days/flgj', params: [] }
    points.Get<Reply<typeof signDays>>(indata, success, failure)
  },
  // Both paging values go out unchanged: the caller has to count pages as the service does.
  currentlist(pageIndex: number, pageSize: number, success: Success<typeof pointsList>, failure: Failure) {
    const indata = {
      domain: 'points',
      version: 'v1',
      action: 'list/flgj',
      params: { pageIndex, pageSize },
    }
    points.Get<Reply<typeof pointsList>>(indata, success, failure)
  },
}
