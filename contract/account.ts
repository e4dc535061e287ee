import { get, gives, post } from './action'
import type { RoleCode } from './codes'
import {
  Corrected,
  CorrectedOrNew,
  Id,
  Link,
  Maybe,
  Name,
  NameUpTo,
  Num,
  Rec,
  Text,
  TextUpTo,
} from './fields'

/** Log-in, registration, sub-accounts, the farm's profile, addresses and what the app asks at its start. */

/** Where one module of the back-end answers. */
export interface EnvEntry {
  api: string
  domain: string
  version: string
  git: string
  /** YYYY-MM-DD HH:MM:SS */
  createTime: string
  /** Address of the module's own pages. */
  moduleurl?: string
}
export type EnvKey =
  | 'QX_UIC'
  | 'QX_SSO'
  | 'QX_PigRecord'
  | 'QX_PigRecord2'
  | 'QX_Store'
  | 'QX_EP'
  | 'QX_Dealer'
  | 'QX_CMS_ADV'
  | 'QX_PIC'
  | 'QX_SUB_MOD'
  | 'QX_POINTS'
  | 'QX_MARK'
export type EnvData = Partial<Record<EnvKey, EnvEntry>>[]

export const getEnvData = get('/api/uic/get-env-data', {}, gives<{ data: EnvData }>())

export const checkAPPDateTime = get(
  '/api/uic/checkAPPDateTime',
  { appZone: Text, appDatetime: Num },
  gives<{
    data: {
      /** Milliseconds to add to the device's clock. */
      diffDateTime: number
    }
  }>(),
)

/** `result` -9 with `data`: a newer version exists. */
export const checkUpdate = get(
  '/api/uic/check-update/:appType',
  { appType: Maybe(Text) },
  gives<{
    result?: number
    data?: { version: string; must: number; description: string; downloadUrl: string }
  }>(),
)

export const getAppQRcodeURL = get(
  '/api/uic/getAppQRcodeURL',
  { appname: Maybe(Text) },
  gives<{ data: { url: string; version: string } }>(),
)

export interface LoginReply {
  /** For an account that was removed from its farm. */
  msg?: string
  resultCode: number
  token: string
  mobile: string
  userId: number
  EnvVersion: string
  /** Empty, as the name and the addresses are, for an account without a farm. */
  UnitId: number | ''
  UnitName: string
  Address: string
  provinceName: string
  cityName: string
  districtName: string
  maxDays?: { weaning: number; nonpregnant: number; childCare: number; fatten: number }
  Role: { role_code: RoleCode; role_name: string }[]
  /** JSON text of `EnvData`. */
  data: string
}

/** Both fields empty: the session of the `token` header goes on. `result` -2: wrong password. */
export const UserLogin = post('/api/uic/UserLogin', { mobile: Name, password: Text }, gives<LoginReply>())

/** Ends the session of the `token` header. */
export const UserLogout = post('/api/uic/UserLogout', {})

/** `type` 1 registration and binding, 2 password reset. */
export const SendCode = get('/api/uic/SendCode', { mobile: Name, type: Num })
export const UserRegister = post(
  '/api/uic/UserRegister',
  { mobile: Name, password: Text, key: Name },
  gives<LoginReply>(),
)
export const ResetPwd = post('/api/uic/ResetPwd', { mobile: Name, key: Name, newPwd: Text })
export const VerifyPassword = post('/api/uic/VerifyPassword', { password: Text })

/** Without `token` in the answer the identity belongs to no account yet. */
export const checkOpenId = get(
  '/api/uic/checkOpenId/:openid',
  { openid: Text, type: Maybe(Text) },
  gives<Partial<LoginReply>>(),
)
export const bindMobile = post(
  '/api/uic/bindMobile',
  {
    mobile: Name,
    code: Name,
    userInfo: Rec({ openId: Text, nickname: Maybe(Text), headImg: Maybe(Link) }),
  },
  gives<LoginReply>(),
)
/** What the phone's messenger would know its user by: the identity that it has already, if it was issued here. */
export const messengerIdentity = get(
  '/wechat/identity',
  { openid: Maybe(Text) },
  gives<{ data: { openid: string } }>(),
)

export const SendCodeNew = get('/api/uic/SendCodeNew', {
  mobile: Name,
  type: Maybe(Num),
  oldMobile: Maybe(Text),
})
export const subAccountRegister = post('/api/uic/subAccountRegister', {
  subAccount: Name,
  inviteCode: Name,
  roleCode: Text,
})
export interface SubAccount {
  subAccount: string
  roleCode: RoleCode
  roleName: string
}
export const subAccountList = post(
  '/api/uic/subAccountList',
  { unitId: Maybe(Id), pageIndex: Maybe(Num), pageSize: Maybe(Num) },
  gives<{ data: { result: SubAccount[] } }>(),
)
export const subAccountUpdate = post(
  '/api/uic/subAccountUpdate',
  { subAccount: Name, newRoleCode: Text },
  gives<{ subAccount: string; newRoleCode: string }>(),
)
export const subAccountDel = post('/api/uic/subAccountDel', { subAccount: Name })
export const oprHistoryList = post(
  '/api/uic/oprHistoryList',
  {},
  gives<{ historyList: { description: string }[] }>(),
)

export const SearchSalesList = get(
  '/api/uic/SearchSalesList',
  { mobile: Name },
  gives<{ data: { salesId: number; salesName: string; mobile: string; unitName: string }[] }>(),
)
export const getCustomerManagerList = get(
  '/api/uic/getCustomerManagerList',
  { unitId: Maybe(Id) },
  gives<{ data: { salesID: number; salesName: string; salesPhoneNum: string; salesUnitName: string }[] }>(),
)
/** `operate` 0 binds, 1 unbinds. */
export const updateCustomerManagerCode = post('/api/uic/updateCustomerManagerCode', {
  unitId: Maybe(Id),
  managerId: Id,
  operate: Num,
})

export const districts = get(
  '/api/uic/geog/code/gb/districts',
  { gbcodeCity: Text },
  gives<{ data: { districtName: string; gbcode: string }[] }>(),
)
export interface Location {
  lat: number
  lng: number
}
export const regeo = get(
  '/api/geocode/regeo',
  { latitude: Num, longitude: Num },
  gives<{
    data: {
      addressComponent: { province: string; city: string; district: string; street: string }
      formatted_address: string
      sematic_description: string
      location: Location
    }
  }>(),
)
export const geo = get(
  '/api/geocode/geo',
  { city: Maybe(Text), address: TextUpTo(200) },
  gives<{ data: { location: Location } }>(),
)

/** `point_id` 90 weaning, 30 empty, 20 gilt, 60 pregnant, 130 nursery and 140 fattening days. */
export interface Farm {
  unitName: string
  stateName: string
  cityName: string
  districtName: string
  address: string
  contactName: string
  latitude: number
  longitude: number
  unitDays: { point_id: number; interval_start_days: number }[]
  isEnableUpdateDays: '0' | '1'
}
export const ListUnits = get('/api/pigrecord/ListUnits', { unitId: Maybe(Id) }, gives<{ data: Farm[] }>())

/** An empty `unitId` makes the account's first farm. `data` is the farm's id. */
export const UpdateUnits = post(
  '/api/pigrecord/UpdateUnits',
  {
    ...CorrectedOrNew({
      unitName: NameUpTo(50),
      contactName: NameUpTo(50),
      address: NameUpTo(100),
      latitude: Num,
      longitude: Num,
    }),
    countryId: Maybe(Text),
    stateId: Maybe(Text),
    cityId: Maybe(Text),
    provinceName: Name,
    cityName: Name,
    districtName: Name,
    districtId: Maybe(Text),
    isDefault: Maybe(Num),
    typeId: Maybe(Num),
    unitId: Id,
  },
  gives<{ data: number }>(),
)

export interface FieldFault {
  errField: string
  errDiscript: string
}
/** `data` is the farm's id; a refusal carries `FieldFault[]` there. */
export const updateUnitsBreedingTemp = post(
  '/api/pigrecord/updateUnitsBreedingTemp',
  {
    unitId: Maybe(Id),
    ...Corrected({
      lactationDays: Num,
      daysAfterLactation: Num,
      childCareDays: Num,
      fattenDays: Num,
      estrusBreedingDays: Num,
      pregnantDays: Num,
    }),
  },
  gives<{ data: number }>(),
)
