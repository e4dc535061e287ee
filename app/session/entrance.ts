/** The way into the app after a log-in, whether by password, by the kept session or by the messenger. */
import { openWindow } from '@phone/page'
import type { LoginReply } from '@contract/account'
import { inform } from '@/framework/messages'
import type { AnyReply } from '@/framework/requests'
import { Exconfig, ExStorage } from '@/framework/storage'

export type LoginAnswer = AnyReply & Partial<LoginReply>

/** Some answers name their result by the second field alone. */
export const accepted = (answer: LoginAnswer): answer is AnyReply & LoginReply =>
  Number(answer.result) === 1 || Number(answer.resultCode) === 1

/** A farm without an address was never finished. */
export const hasFarm = ({ UnitId, Address }: LoginAnswer) => Boolean(UnitId && Address)

export function enterApp(answer: LoginAnswer) {
  if (hasFarm(answer)) {
    ExStorage.Remove('FirstModle')
    openWindow('QX_index_main')
  } else {
    if (answer.msg) void inform(answer.msg)
    Exconfig.SetFirstLogin(true)
    openWindow('QX_pigfarm_manage')
  }
}
