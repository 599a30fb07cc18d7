import { $dialog } from './dialog'
import { HttpError, isCanceled, RefusedPayload, refusalOf } from './http/error'
import { globalFailureText } from './http/failure-notice'

const UNKNOWN_FAILURE = '처리 중 오류가 발생했습니다.'

/** The server's own words for a failed request, else the fallback. */
export function $getErrorMessage(error: unknown, fallback = UNKNOWN_FAILURE): string {
  const { message } = refusalOf(error)
  return typeof message === 'string' && message ? message : fallback
}

/** Why a request failed that was sent `silent`; the fallback when nobody says. */
export const failureReason = (error: unknown, fallback: string): string =>
  (error instanceof RefusedPayload && error.message) ||
  (error instanceof HttpError && globalFailureText(error)) ||
  $getErrorMessage(error, fallback)

/** Whether the user already knows, or has cancelled the request: the page says nothing more. */
export const isReported = (error: unknown): boolean =>
  isCanceled(error) || (error as HttpError | null)?._globallyHandled === true

/** The one dialog of a failure; none when it has been reported already. */
export async function reportFailure(error: unknown, title: string, fallback?: string): Promise<void> {
  if (isReported(error)) return
  console.error(`${title}:`, (error as Error)?.message ?? error)
  await $dialog.alert('error', title, $getErrorMessage(error, fallback))
}

/** The one dialog for a request that was sent `silent`: what has failed and, where it is known, why. */
export async function tellFailure(error: unknown, what: string): Promise<void> {
  if (isReported(error)) return
  console.error(what, (error as Error).message)
  const reason = failureReason(error, '')
  await $dialog.alert('error', '오류', reason && reason !== what ? `${what}\n${reason}` : what)
}
