import type {
  bindMobile,
  checkOpenId,
  checkUpdate,
  geo,
  getEnvData,
  LoginReply,
  SendCodeNew,
  UserLogin,
  UserRegister,
} from '@contract/account'
import type { Input } from '@contract/action'
import { isPhone } from '@/framework/inputs'
import { say } from '@/framework/messages'
import { query } from '@/framework/requests/addresses'
import { plainRequest, simpelGet, simpelPost } from '@/framework/requests/plain'
import { APP_ID, settings } from '@/framework/settings'
import { environmentOf, ExStorage, write } from '@/framework/storage'
import { getReGeoCode } from './geocoding'
import { service, type Failure, type Success, type Value } from './operations'

/** The server sends every code but the one for a new password as this kind. */
const NEW_ACCOUNT = 1
const headers = { appId: APP_ID }
const timeout = 50_000
/** The messenger's log-in comes before any module's address may be known. */
const identityBase = () => environmentOf('QX_UIC')?.api ?? settings.userService

/** Accounts, log-in, and what the app asks at its start. */
export class bizUser {
  private uic = service('QX_UIC', 'uic')

  GetPaswordCode = this.uic.get('SendCode', (mobile, type) => ({ mobile, type }))
  GetVerificationCode = this.uic.get('SendCode', mobile => ({ mobile, type: NEW_ACCOUNT }))
  GetVerificationKeyNew = (
    mobile: Value,
    success: Success<typeof SendCodeNew>,
    failure: Failure,
    _type: Value,
    oldMobile: Value,
  ) => {
    const code = { mobile, type: NEW_ACCOUNT, oldMobile } satisfies Input<typeof SendCodeNew>
    this.uic.exComm.Get({ action: 'SendCodeNew', params: [code] }, success, failure)
  }
  /** The server reads the account from the address or from the body. */
  Register = (
    mobile: Value,
    password: Value,
    key: Value,
    success: Success<typeof UserRegister>,
    failure: Failure,
  ) => {
    const account = { mobile, password, key } satisfies Input<typeof UserRegister>
    this.uic.exComm.Post({ action: 'UserRegister', params: [account], reqData: account }, success, failure)
  }
  ResetPwd = this.uic.post('ResetPwd', (mobile, key, newPwd) => ({ mobile, key, newPwd }))

  checkPassWord = this.uic.post('VerifyPassword', password => ({ password }))

  SearchSales = this.uic.get('SearchSalesList', mobile => ({ mobile }))
  GetSales = this.uic.get('getCustomerManagerList', unitId => ({ unitId }))
  setSalesNexus = this.uic.post('updateCustomerManagerCode', (unitId, managerId, operate) => ({
    unitId,
    managerId,
    operate,
  }))

  timeCheck = this.uic.get('checkAPPDateTime', (appZone, appDatetime) => ({ appZone, appDatetime }))
  getAppVersion = this.uic.get('getAppQRcodeURL', () => ({ appname: '青禾云栏APK' }))

  addSubAccount = this.uic.post('subAccountRegister')
  subAcctList = this.uic.post('subAccountList')
  subAccountUpdate = this.uic.post('subAccountUpdate')
  subAccountDel = this.uic.post('subAccountDel', subAccount => ({ subAccount }))
  GetsubAcctRemoveList = this.uic.post('oprHistoryList')

  districts = this.uic.get('geog/code/gb/districts', gbcodeCity => ({ gbcodeCity }))

  /** With two empty texts the stored session goes on. Every result arrives as a success. */
  Login = (mobile: string, password: string, success: Success<typeof UserLogin>, failure: Failure) => {
    const reqData = { mobile, password } satisfies Input<typeof UserLogin>
    this.uic.exComm.Login({ reqData }, success, failure)
  }

  /** The session ends at the back-end too, if it can be reached: the log-out waits for no answer. */
  Logout = () =>
    simpelPost(
      `${settings.userService}/api/uic/UserLogout.json`,
      {},
      () => {},
      () => {},
    )

  // The following tell neither the overlay nor the user anything, and leave every result to the caller.

  getUpdataInfo = (
    appType: string,
    appVersion: string,
    success: Success<typeof checkUpdate>,
    failure: Failure,
  ) =>
    plainRequest(
      {
        address: `${settings.userService}/api/uic/check-update/${appType}.json`,
        headers: { appVersion, ...headers },
        timeout: 10_000,
      },
      success,
      failure,
    )
  getEventData = (success: Success<typeof getEnvData>, failure: Failure) =>
    simpelGet(`${settings.uicServerUrl}/api/uic/get-env-data.json`, success, failure)
  geoCode = (city: string, address: string, success: Success<typeof geo>, failure: Failure) =>
    plainRequest(
      {
        address: `${settings.userService}/api/geocode/geo.json${query([{ city, address }])}`,
        headers,
        timeout,
      },
      success,
      failure,
    )
  getReGeoCode = getReGeoCode
  checkOpenId = (openid: string, type: string, success: Success<typeof checkOpenId>, failure: Failure) =>
    plainRequest(
      {
        address: `${identityBase()}/api/uic/checkOpenId/${encodeURIComponent(openid)}.json${query([{ type }])}`,
        headers,
        timeout,
      },
      success,
      failure,
    )
  bindMobile = (binding: Input<typeof bindMobile>, success: Success<typeof bindMobile>, failure: Failure) =>
    plainRequest(
      {
        method: 'POST',
        address: `${identityBase()}/api/uic/bindMobile.json`,
        headers,
        body: binding,
        timeout,
      },
      success,
      failure,
    )

  // Names without work behind them: passwords travel as typed, and an account keeps its number.
  MD5 = (_text: string) => ''
  ModifyPhone = () => {}
  ModifyPwd = () => {}
  CheckPhoneNumberIsExits = () => {}
  CheckPhoneNumberExits = () => {}

  /** Keeps who has logged in. */
  SetUserMsg = ({ userId, UnitName, Address, UnitId, Role, mobile }: Partial<LoginReply>) => {
    const user = { userId: userId || '', UnitName, Address, UnitId, Role }
    write('UserInfo', user)
    ExStorage.Set('defaultAccount', mobile)
    write('userInfo', user)
  }

  CheckPhoneNumberFormat = (mobile: string) => {
    const complaint = !mobile
      ? '请输入您的手机号码'
      : !isPhone(mobile) && '您输入的手机号码格式不对,请重新输入.'
    if (complaint) say(complaint)
    return !complaint
  }
}
