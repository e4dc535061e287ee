import { toast } from '@phone/page'
import type { SendCode } from '@contract/account'
import type { Failure, Success } from '@/services/operations'
import type { bizUser } from '@/services/bizUser'
import { useCountdown } from '@/parts/countdown'

type Send = (mobile: string, success: Success<typeof SendCode>, failure: Failure) => void

/** Asks for a code by text message. The wait begins at once and runs on, whatever the server answers. */
export function useCodeRequest(user: bizUser, send: Send) {
  const wait = useCountdown({ idle: '获取验证码', from: 60, label: left => `重新发送(${left})` })
  function request(mobile: string) {
    if (!user.CheckPhoneNumberFormat(mobile)) return
    wait.start()
    send(
      mobile,
      () => {},
      () => toast('获取验证码超时,请稍后再试!', 3000),
    )
  }
  return { ...wait, request }
}
