import type { Reply } from '@bridge/server'
import {
  $dialog,
  $sendBranchId,
  companyKeyOf,
  dateTimeTextFormatter,
  goTo,
  issueTime,
  isTokenValid,
  isSuperadmin,
  startSession,
} from '@/core'
import { requestAutoCrawl } from '../header/auto-crawl'
import { storeId } from './saved-id'

/** Response to an accepted login, by password or through Kakao. */
export type LoginReply = Reply<'POST /login' | 'POST /kakaoLoginCheck'>

/** Starts the session. A super-administrator then chooses a company; others go to the orders. */
export async function signIn(reply: LoginReply, saveId: boolean): Promise<'entered' | 'choose' | 'refused'> {
  const { token, userInfo: user } = reply
  if (!token || !user?.id) return refuse('userId', '사용자 정보를 찾을 수 없습니다.')
  if (!(await canWorkWithClock(token))) return 'refused'
  storeId(String(user.id), saveId)
  const company = companyKeyOf(user)
  if (isSuperadmin(user)) {
    await startSession(token, user)
    return 'choose'
  }
  if (!company) return refuse('company_key', '회사 정보를 찾을 수 없습니다.')

  await startSession(token, user)
  // Sent again, since the host may still have been ending the old session.
  setTimeout(() => void $sendBranchId(company), 300)
  await requestAutoCrawl()
  const replaced = '기존 세션이 로그아웃되고 새로 로그인되었습니다!'
  void $dialog.alert('success', '로그인 성공', reply.sessionReplaced ? replaced : '환영합니다!')
  // The router reports pages that fail to load.
  await goTo('/order').catch(() => {})
  return 'entered'
}

const HALF_A_DAY = 12 * 3_600_000

/**
 * Orders and claims take their dates from this computer, so a wrong clock gets a warning. False if the clock is so far
 * ahead that the token has already expired.
 */
async function canWorkWithClock(token: string): Promise<boolean> {
  const [here, there] = [Date.now(), issueTime(token)]
  if (Math.abs(here - there) > HALF_A_DAY || !isTokenValid(token)) {
    const text = (time: number) => dateTimeTextFormatter.stringify(new Date(time))
    const lines = [
      `이 PC: ${text(here)}`,
      `서버: ${text(there)}`,
      '주문과 청구에 잘못된 날짜가 들어갑니다. PC의 날짜와 시간을 맞춘 뒤 다시 로그인해 주세요.',
    ]
    await $dialog.alert('warning', 'PC의 시계가 맞지 않습니다', lines.join('\n'))
  }
  return isTokenValid(token)
}

async function refuse(missing: string, text: string): Promise<'refused'> {
  console.error(`❌ ${missing}를 찾을 수 없습니다`)
  await $dialog.alert('error', '로그인 실패', text)
  return 'refused'
}
