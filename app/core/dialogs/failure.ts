import { $dialog } from './dialog'
import { HttpError, isCanceled, OUTCOME_UNKNOWN, RefusedPayload, refusalOf } from '../http/error'
import { globalFailureText, showUnknownOutcome } from '../http/failure-notice'

const UNKNOWN_FAILURE = '처리 중 오류가 발생했습니다.'

/** The server's message about a failed request, else the fallback. */
export function $getErrorMessage(error: unknown, fallback = UNKNOWN_FAILURE): string {
  const { message } = refusalOf(error)
  return typeof message === 'string' && message ? message : fallback
}

/** The reason why a `silent` request failed, else the fallback. */
export const failureReason = (error: unknown, fallback: string): string =>
  (error instanceof RefusedPayload && error.message) ||
  (error instanceof HttpError && globalFailureText(error)) ||
  $getErrorMessage(error, fallback)

const TITLES: Record<number, string> = { 400: '입력 오류', 401: '인증 오류', 500: '서버 오류' }
/** The dialog title for the failure's status code, else the fallback. */
export const failureTitle = (error: unknown, fallback: string): string =>
  TITLES[(error as HttpError).response?.status ?? 0] ?? fallback

/** The user was informed or cancelled the request: the page shows nothing more. */
export const isReported = (error: unknown): boolean =>
  isCanceled(error) || (error as HttpError | null)?._globallyHandled === true

/**
 * Shows one dialog, unless the failure `isReported`. With one text, the reason follows it. With a title, the reason
 * replaces the text, which is shown only if no reason is known.
 */
export function showFailure(error: unknown, text: string): Promise<void>
export function showFailure(error: unknown, title: string, text: string): Promise<void>
export async function showFailure(error: unknown, ...[first, second]: string[]): Promise<void> {
  if (isReported(error)) return
  console.error(`${first}:`, (error as Error | null)?.message ?? error)
  const reason = failureReason(error, '')
  if (reason === OUTCOME_UNKNOWN) return showUnknownOutcome()
  if (second !== undefined) await $dialog.alert('error', first, reason || second)
  else await $dialog.alert('error', '오류', reason && reason !== first ? `${first}\n${reason}` : first)
}
