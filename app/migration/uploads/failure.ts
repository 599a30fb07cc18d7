/*
 * Picks the sentence shown for a failed upload: the message of a RefusedPayload, whether it is the
 * error or its cause, or else a text by HTTP status.
 */
import { refusalOf, RefusedPayload, type HttpError } from '@/core'

/** The reason of a failed upload. */
export function uploadFailureText(error: unknown): string {
  const { response, cause } = error as HttpError
  for (const refusal of [error, cause]) if (refusal instanceof RefusedPayload) return refusal.message
  const { message } = refusalOf(error)
  const said = typeof message === 'string' ? message : ''
  switch (response?.status) {
    // No response at all, as when the connection failed.
    case undefined:
      return '데이터 이관 중 오류가 발생했습니다.'
    case 200:
    case 400:
      return said || '잘못된 요청입니다.'
    case 401:
      return '인증이 필요합니다. 다시 로그인해주세요.'
    case 413:
      return '파일 크기가 너무 큽니다.'
    case 500:
      return said || '서버 오류가 발생했습니다. 잠시 후 다시 시도해주세요.'
    default:
      // Without a message, the status text stands in.
      return `서버 오류 (${response!.status}): ${said || response!.statusText}`
  }
}
