import { ExCommunication, type MapQuestion } from '@/framework/requests/ExCommunication'
import { settings } from '@/framework/settings'
import { getReGeoCode } from './geocoding'
import type { Failure } from './operations'

/** Places and addresses for the map on which the farm is placed. */
export class bizBaiduMap {
  private exComm = new ExCommunication('bizBaiduMap', 'baidu')

  /** Places near a point; the answer comes wrapped in a call of `renderReverse`. */
  GetListMap = (
    { location, output, pois }: Pick<MapQuestion, 'location' | 'output' | 'pois'>,
    success: (answer: string) => void,
    failure: Failure,
  ) =>
    this.exComm.GetListMap(
      { reqData: { ak: settings.mapKey, callback: 'renderReverse', location, output, pois } },
      success,
      failure,
    )
  getReGeoCode = getReGeoCode
}
