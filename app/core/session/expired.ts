import { $dialog, dialogRequests, settleDialog } from '../dialogs/dialog'
import { HttpError, type HttpRequest } from '../http/error'
import { isOnLoginPage, openLoginPage } from '../page/navigation'
import { clearSession } from './session'

export const SESSION_EXPIRED_MESSAGE = '로그인 세션이 만료되었습니다. 다시 로그인한 후 이용해 주세요.'

const exempt = ['/login', '/forceLogin', '/logout', '/refreshToken', '/kakaoLogin']

/** A 401 from these URLs does not end the session. */
export function isAuthExemptUrl(url: string | undefined): boolean {
  return exempt.some((path) => (url ?? '').includes(path))
}

/** The error of a request that needs a token when there is none. */
export function createUnauthorizedError(request: HttpRequest): HttpError {
  return new HttpError(SESSION_EXPIRED_MESSAGE, request, {
    response: {
      data: { success: false, message: SESSION_EXPIRED_MESSAGE },
      status: 401,
      statusText: 'Unauthorized',
      headers: {},
      config: request,
    },
  })
}

/** However many requests are refused, one dialog is shown until the login page opens. */
let noticeShown = false
let notice: number | null = null

export const isSessionNoticeOpen = (): boolean => notice !== null

/** Ends the session after a 401, with a dialog unless `silentUnauthorized` is set. Returns the error to throw. */
export function handleUnauthorized<E extends HttpError>(error: E, request: Partial<HttpRequest> = {}): E {
  if (isAuthExemptUrl(request.url)) return error
  if (error.response) {
    const { data } = error.response
    const fields = data && typeof data === 'object' && !Array.isArray(data) ? data : {}
    error.response.data = { ...fields, message: SESSION_EXPIRED_MESSAGE }
  }
  error._globallyHandled = true
  if (isOnLoginPage() || request.silentUnauthorized) {
    clearSession()
    return error
  }
  if (!noticeShown) {
    noticeShown = true
    const closed = $dialog.alert('warning', '로그인이 필요합니다', SESSION_EXPIRED_MESSAGE, {
      button: '확인',
      closeOnBackdrop: false,
    })
    notice = dialogRequests.at(-1)?.id ?? null
    void closed.then(() => {
      if (notice === null) return
      notice = null
      redirectToLogin()
    })
  }
  return error
}

/** Closes the dialog on the login page. The next expiry shows a new one. */
export function dismissNoticeOnLoginPage(): void {
  if (!isOnLoginPage()) return
  const open = notice
  notice = null
  noticeShown = false
  if (open !== null) settleDialog(open, undefined)
}

function redirectToLogin(): void {
  clearSession()
  openLoginPage()
}
