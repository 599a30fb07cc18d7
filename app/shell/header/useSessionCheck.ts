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

/** What the new page asks for goes first. */
const AFTER_PAGE_MS = 200

/**
 * Asks the server after every navigation whether the login still stands, and takes over what has changed about the user.
 * Only a clear no ends the session; a server that is slow or out of order does not.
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
    due = setTimeout(checkLoginStatus, AFTER_PAGE_MS)
  })
  onScopeDispose(() => {
    stop()
    clearTimeout(due)
  })
  return { checkLoginStatus }
}

async function handleAuthFailure(): Promise<void> {
  // The user is just reading why; the notice leads to the login page by itself.
  if (isSessionNoticeOpen()) return
  globalMessageSystem.clearUserMessages()
  clearSession()
  await goTo('/login')
}
