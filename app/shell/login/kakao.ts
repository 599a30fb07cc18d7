import { $dialog, $getErrorMessage, ask, getKakaoRedirectUri, pageSettings } from '@/core'

const FAILED = '카카오 로그인 실패'
const FAULT = '카카오 로그인 중 오류가 발생했습니다.'
export const kakaoFailure = (text = FAULT) => $dialog.alert('error', FAILED, text)

/** URL of Kakao's login page; null if it is unavailable or the user cancels. */
export async function askForKakaoPage(): Promise<string | null> {
  try {
    const request = { redirect_uri: getKakaoRedirectUri(), prompt: 'select_account' }
    return (await ask('GET /kakaoAuthUrl', request, { timeout: 3000, silent: true })).authUrl
  } catch (error) {
    console.error('카카오 로그인 오류:', (error as Error).message)
    const { code, message } = error as { code?: string; message?: string }
    const direct = directKakaoPage()
    if (!direct || (code !== 'ECONNABORTED' && !message?.includes('timeout'))) {
      await kakaoFailure($getErrorMessage(error, FAULT))
    } else if (await confirmDirectPage()) return direct
  }
  return null
}

async function confirmDirectPage(): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '서버 응답 지연',
    text: '직접 카카오 로그인으로 이동하시겠습니까?',
    ok: '이동',
    cancel: '취소',
  })
  return answer === 'ok'
}

/** The same URL built locally, for when the server is slow; null without the program's Kakao key. */
export function directKakaoPage({ kakao } = pageSettings()): string | null {
  if (!kakao?.key || !kakao.host) return null
  const query = new URLSearchParams({
    response_type: 'code',
    client_id: kakao.key,
    redirect_uri: getKakaoRedirectUri(),
    prompt: 'select_account',
  })
  return `https://${kakao.host}/oauth/authorize?${query}`
}

/**
 * A login code from outside could sign this computer in to a stranger's account. It is accepted without confirmation
 * only within ten minutes after the user pressed the Kakao button here. A browser leaves and reloads the page in
 * between, so the time is kept in `sessionStorage`.
 */
const MARK = 'kakaoLoginStarted'
const VALID_MS = 10 * 60_000

export const markKakaoStart = () => sessionStorage.setItem(MARK, String(Date.now()))

export function takeKakaoMark(): boolean {
  const started = Number(sessionStorage.getItem(MARK))
  sessionStorage.removeItem(MARK)
  return Date.now() - started < VALID_MS
}

export async function confirmKakaoLogin(): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '카카오 로그인 확인',
    text: '이 화면에서 시작하지 않은 카카오 로그인입니다.\n직접 요청한 로그인이 맞습니까?',
    ok: '로그인',
    cancel: '취소',
    focus: 'cancel',
  })
  return answer === 'ok'
}
