/*
 * Runs the Kakao sign-in in a popup and turns its redirect into an answer. The popup reports
 * addresses to a callback, which compares them with the redirect address and keeps the first
 * match. The login ends with that answer, with the closing of the popup, or with a load failure,
 * whichever comes first.
 */
import type { KakaoLoginAnswer } from '@bridge'
import { log } from '../log'
import { platform } from '../platform'
import { settings } from '../settings'

const parse = (address: unknown) =>
  typeof address === 'string' && URL.canParse(address) ? new URL(address) : null

export const isKakaoAddress = (address: unknown) => {
  const url = parse(address)
  return url?.protocol === 'https:' && url.host === settings().kakaoHost
}

/**
 * Ignores one trailing slash and the query, so '/callback/?code=a' matches '/callback'.
 */
const originAndPath = ({ origin, pathname }: URL) => origin + pathname.replace(/\/$/, '')

/** Reads the result from Kakao's redirect. Returns null for other URLs. */
export function readRedirect(address: string, redirectUri: string): KakaoLoginAnswer | null {
  const target = parse(address)
  const expected = parse(redirectUri)
  if (!target || !expected || originAndPath(target) !== originAndPath(expected)) return null
  const code = target.searchParams.get('code')
  // A code wins over an error; an empty code counts as none.
  return code ? { code } : { error: target.searchParams.get('error') || 'no_code' }
}

/** Opens the Kakao sign-in in a popup and returns its result. */
export async function openKakaoLoginWindow(request: {
  authUrl: string
  redirectUri: string
}): Promise<KakaoLoginAnswer> {
  const { authUrl, redirectUri } = request ?? {}
  if (!parse(authUrl) || !parse(redirectUri)) return { error: 'invalid_url' }
  if (!isKakaoAddress(authUrl)) return { error: 'invalid_auth_url' }

  let answer: KakaoLoginAnswer | null = null
  let settle!: () => void
  const answered = new Promise<void>((resolve) => (settle = resolve))
  const opening = platform().openPopup({
    width: 500,
    height: 720,
    address: authUrl,
    intercept(address) {
      const found = readRedirect(address, redirectUri)
      if (found) {
        // Later redirects don't replace the first answer.
        answer ??= found
        settle()
      }
      return found !== null
    },
  })
  try {
    // The redirect can arrive before the popup has finished opening. The race then yields
    // undefined, and there is no window to wait for.
    const window = await Promise.race([opening, answered])
    if (window) await Promise.race([answered, window.closed])
  } catch (error) {
    // A failure after the redirect is harmless: the answer is already there and is kept.
    if (!answer) log.error('Kakao', '인가 페이지 로드 실패:', (error as Error).message)
    answer ??= { error: 'load_failed' }
  }
  // Also closes a popup that finishes opening only after the answer. The catch covers an opening
  // that failed.
  void opening.then((window) => window.close()).catch(() => {})
  return answer ?? { canceled: true }
}
