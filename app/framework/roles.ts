/** Who may write. The back-end refuses observers too; here they see it before they have typed anything. */
import { Middle } from '@phone/page'
import type { RoleCode } from '@contract/codes'
import { zqOpenToastMsg } from './messages'
import { read } from './storage'

/** The signed-in user, under `UserInfo`. */
export interface UserInfo {
  userId?: string | number
  UnitId?: string | number
  UnitName?: string
  Address?: string
  Role?: { role_code: RoleCode; role_name?: string }[]
}
export const currentUser = () => read<UserInfo>('UserInfo')

/** Whether the user may change records. An account without roles may, one that is an observer too may not. */
export function PUB_isCharge() {
  const user = currentUser()
  return user !== null && !user.Role?.some(role => role.role_code === 'ORG_PIG_VIEW')
}

export const OBSERVER_REFUSED = '抱歉 观察员无此权限'
/** The same, and says so to those who may not. */
export function mayChange(refusal = OBSERVER_REFUSED, ms = 2000) {
  const allowed = PUB_isCharge()
  if (!allowed) zqOpenToastMsg(Middle, refusal, ms)
  return allowed
}
