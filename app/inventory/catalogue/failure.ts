import { $dialog, $getErrorMessage, HttpError, isReported } from '@/core'
import { globalFailureText } from '@/core/http/failure-notice'

/** An answer without `success` is a refusal, whatever its status. */
export function refuseUnless(success: unknown, message?: unknown): asserts success {
  if (!success) throw Object.assign(new Error('refused'), { response: { data: { message } } })
}

/** The one dialog for a request that was sent `silent`: what has failed and, where it is known, why. */
export async function tellFailure(error: unknown, what: string): Promise<void> {
  if (isReported(error)) return
  console.error(what, (error as Error).message)
  const reason = (error instanceof HttpError && globalFailureText(error)) || $getErrorMessage(error, '')
  await $dialog.alert('error', '오류', reason && reason !== what ? `${what}\n${reason}` : what)
}
