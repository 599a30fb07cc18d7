import { $dialog } from '../dialogs/dialog'
import { isSessionNoticeOpen } from '../session/expired'
import { isCanceled, OUTCOME_UNKNOWN, RefusedPayload, refusalOf, type HttpError } from './error'

const UNREACHABLE = '서버에 연결할 수 없습니다. 인터넷 연결을 확인해주세요.'
const TOO_SLOW = '서버 응답 시간이 초과되었습니다. 잠시 후 다시 시도해주세요.'
const LEFT = '조회를 중단했습니다.'
const SERVER_FAULT = '서버 내부 오류가 발생했습니다. 잠시 후 다시 시도해주세요.'

/** The text for failures that are not specific to a page; null for those that the page reports. */
export function globalFailureText(error: HttpError): string | null {
  if (error.cause instanceof RefusedPayload) return error.cause.message
  if (isCanceled(error)) return LEFT
  if (error.code === 'ECONNABORTED') return TOO_SLOW
  if (!error.response || error.code === 'ERR_NETWORK') return UNREACHABLE
  if (error.response.status < 500) return null
  // The host got no response from the server and gives the reason.
  if (error.response.data === null) return error.message
  const { message } = refusalOf(error)
  return typeof message === 'string' && message ? message : SERVER_FAULT
}

/** The request may have been executed, so this dialog does not call it failed. */
export const showUnknownOutcome = (): Promise<void> =>
  $dialog.alert('warning', '처리 결과를 확인해주세요', OUTCOME_UNKNOWN)

const open = new Set<string>()

/** Shows one dialog, even if several requests fail for the same reason. Does not wait for it to close. */
export function reportServerFailure(error: HttpError): void {
  const text = globalFailureText(error)
  if (text === null) return
  error._globallyHandled = true
  if (isSessionNoticeOpen() || open.has(text)) return
  open.add(text)
  const notice =
    text === OUTCOME_UNKNOWN ? showUnknownOutcome() : $dialog.alert('error', '오류', text, { button: '확인' })
  void notice.finally(() => open.delete(text))
}
