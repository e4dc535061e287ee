import { toast } from '@phone/page'
import type { SendCode } from '@contract/account'
import { accepted, parsed } from '@/framework/requests'
import type { Failure, Success } from '@/services/operations'
import type { bizUser } from '@/services/bizUser'
import { useCountdown } from '@/parts/countdown'

type Send = (mobile: string, success: Success<typeof SendCode>, failure: Failure) => void

/** Asks for a code by text message. The wait begins at once, and runs on unless no code comes. */
export function useCodeRequest(user: bizUser, send: Send) {
  const wait = useCountdown({ idle: '获取验证码', from: 60, label: left => `重新发送(${left})` })
  function request(mobile: string) {
    if (!user.CheckPhoneNumberFormat(mobile)) return
    wait.start()
    send(
      mobile,
      text => void (accepted(parsed(text)) ?? wait.stop()),
      () => toast('获取验证码超时,请稍后再试!', 3000),
    )
  }
  return { ...wait, request }
}
