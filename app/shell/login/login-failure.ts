import { getEnvironmentConfig, refusalOf, type HttpError } from '@/core'
import { FOREIGN_RESPONSE, isWebPage } from '@/core/http/error'
import { globalFailureText } from '@/core/http/failure-notice'

/** Why there was no valid response, as far as the page or the host knows. */
function causeOf(error: HttpError): string {
  const { response, message } = error
  const isForeign = refusalOf(error).message === FOREIGN_RESPONSE
  if (isForeign || (isWebPage(response?.data) && response!.status < 500)) return FOREIGN_RESPONSE
  return /[가-힣]/.test(message) ? message : (globalFailureText(error) ?? '')
}

/**
 * The server's reason for refusing a login. Without one, `fault` with the cause and the server's address, which help
 * during installation.
 */
export function loginFailure(error: unknown, fault: string): string {
  const { message } = refusalOf(error)
  if (message && message !== FOREIGN_RESPONSE) return message
  const cause = causeOf(error as HttpError)
  return cause ? `${fault}\n\n${cause}\n서버 주소: ${getEnvironmentConfig().baseURL}` : fault
}
