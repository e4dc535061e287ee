import { service } from './operations'

/** The daily check-in and the points that it earns. */
export class bizForSingin {
  private chkin = service('QX_POINTS', 'chkin')

  singin = this.chkin.get('v1/get-sign-days/flgj')
  userSingin = this.chkin.get('v1/checkin/flgj')
}
