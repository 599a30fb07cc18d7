import { getEnvironmentConfig, refusalOf, type HttpError } from '@/core'
import { FOREIGN_RESPONSE, isWebPage } from '@/core/http/error'
import { globalFailureText } from '@/core/http/failure-notice'

/** What kept the server from answering, as well as this page or the host knows. */
function causeOf(error: HttpError): string {
  const { response, message } = error
  const isForeign = refusalOf(error).message === FOREIGN_RESPONSE
  if (isForeign || (isWebPage(response?.data) && response!.status < 500)) return FOREIGN_RESPONSE
  return /[가-힣]/.test(message) ? message : (globalFailureText(error) ?? '')
}

/**
 * What the server has against a login. Where it did not come to a word, `fault` says so, and below it stands why and where
 * the server was looked for: whoever sets up the program has to know.
 */
export function loginFailure(error: unknown, fault: string): string {
  const { message } = refusalOf(error)
  if (message && message !== FOREIGN_RESPONSE) return message
  const cause = causeOf(error as HttpError)
  return cause ? `${fault}\n\n${cause}\n서버 주소: ${getEnvironmentConfig().baseURL}` : fault
}
