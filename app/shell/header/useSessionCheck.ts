import { onScopeDispose } from 'vue'
import { isNavigationFailure, useRouter } from 'vue-router'
import {
  ask,
  clearSession,
  currentUser,
  globalMessageSystem,
  goTo,
  isSessionNoticeOpen,
  mergeUser,
  storedToken,
  type HttpError,
} from '@/core'

/** Delay in milliseconds, so that the new page's requests go first. */
const CHECK_DELAY_MS = 200

/**
 * Checks the session after every navigation and updates the user. Only a refusal ends the session, not a slow or faulty
 * server.
 */
export function useSessionCheck(onCheck: () => void) {
  let inFlight = false

  async function checkLoginStatus(): Promise<void> {
    const token = storedToken()
    if (inFlight || !token || !currentUser()) return
    inFlight = true
    onCheck()
    try {
      const options = { timeout: 5000, silent: true, silentUnauthorized: true }
      const { isLoggedIn, userInfo } = await ask('GET /auth', {}, options)
      if (!isLoggedIn) await handleAuthFailure()
      else if (storedToken() === token) await mergeUser(userInfo ?? {})
    } catch (error) {
      const { response, message } = error as HttpError
      console.error('서버 인증 오류:', message)
      if (response?.status === 401) await handleAuthFailure()
    } finally {
      inFlight = false
    }
  }

  let due: ReturnType<typeof setTimeout> | undefined
  const stop = useRouter().afterEach((_to, _from, failure) => {
    if (isNavigationFailure(failure)) return
    clearTimeout(due)
    due = setTimeout(checkLoginStatus, CHECK_DELAY_MS)
  })
  onScopeDispose(() => {
    stop()
    clearTimeout(due)
  })
  return { checkLoginStatus }
}

async function handleAuthFailure(): Promise<void> {
  // An open dialog explains the end of the session and then leads to the login page.
  if (isSessionNoticeOpen()) return
  globalMessageSystem.clearUserMessages()
  clearSession()
  await goTo('/login')
}
