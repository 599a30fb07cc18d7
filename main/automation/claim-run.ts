import { UNKNOWN_END, type ClaimResult, type CrawlResult, type CrawlTask, type SentClaim } from '@bridge'
import { askUser } from '../ask-user'
import { failureText } from '../failure-text'
import { log } from '../log'
import { mainWindow } from '../window/current'
import { classifyMessage, isCertificateRefused, UserFacingError } from './common/classify-message'
import { isClosedBrowser } from './common/errors'
import { messageOf } from './common/redact'
import { describePeriod } from './common/task-fields'
import { claimKeyOf, findSentClaim, recordSentClaim, restoreSentClaim } from './sent-claims'

const ALREADY_SENT =
  '이미 공단에 보낸 청구라서 다시 보내지 않았습니다. 공단 청구내역에서 접수 여부를 확인해 주세요.'

/**
 * Runs a claim so that it reaches the insurer only once. `work` calls `beforeSend` right before it sends the claim.
 * From then on the claim counts as possibly sent, until the insurer has confirmed or rejected it.
 */
export async function runClaim(
  task: CrawlTask,
  signal: AbortSignal,
  work: (beforeSend: () => Promise<void>) => Promise<CrawlResult>,
): Promise<ClaimResult> {
  const key = claimKeyOf(task)
  let isRecorded = false
  let mayBeSent = false
  try {
    const earlier = key ? findSentClaim(key) : undefined
    // Only the pages know whether the insurer has rejected an accepted claim since.
    const isSettled = !earlier || earlier.confirmed
    const maySend = isSettled || (task.sendAgain ?? (await confirmResend(task, earlier, signal)))
    if (!maySend) return signal.aborted ? stopped() : { ...notSent(ALREADY_SENT), alreadySent: true }

    const beforeSend = async () => {
      isRecorded = true
      if (key)
        await recordSentClaim(key, false).catch((error) => {
          throw new UserFacingError(
            `보내는 청구를 이 PC에 기록하지 못해 보내지 않았습니다. ${failureText(error)}`,
          )
        })
      signal.throwIfAborted()
      mayBeSent = true
    }
    const result = toClaimResult(await work(beforeSend).catch(failure), mayBeSent)
    if (key && isRecorded && result.outcome !== 'unconfirmed') {
      const written = result.outcome === 'done' ? recordSentClaim(key, true) : restoreSentClaim(key, earlier)
      await written.catch((error) => log.error('Crawling', '보낸 청구 기록 저장 실패:', messageOf(error)))
    }
    return result
  } catch (error) {
    return toClaimResult(failure(error), mayBeSent)
  }
}

const failure = (error: unknown): CrawlResult => ({ success: false, error: messageOf(error) })

const notSent = (error: string) =>
  ({ success: false, claimSuccess: false, outcome: 'not-sent', message: error, error }) as const

const stopped = () => {
  const error = '사용자가 청구를 중지했습니다.'
  return { ...notSent(error), outcome: 'stopped', cancelled: true } as const
}

/** Sets the outcome of every claim; see `ClaimOutcome`. */
function toClaimResult(result: CrawlResult, mayBeSent: boolean): ClaimResult {
  const { success, claimSuccess, outcome, portalSaid = '', error = '청구하지 못했습니다.' } = result
  if (success && claimSuccess !== false) return { ...result, outcome: 'done' }
  const closed = isClosedBrowser(error) && { isBrowserClosed: true }
  const failed = { ...result, ...closed, success: false, claimSuccess: false, error }
  if (outcome === 'refused') return { ...failed, outcome, portalSaid }
  if (outcome !== 'not-sent' && mayBeSent) {
    const text = describeUnknownOutcome(failed)
    return { ...failed, outcome: 'unconfirmed', message: text, error: text }
  }
  if (result.cancelled) return { ...failed, outcome: 'stopped' }
  return {
    ...failed,
    outcome: 'not-sent',
    ...(isCertificateRefused(error) && { isCertificateRefused: true }),
  }
}

const WINDOW_CLOSED = '사용자의 요청으로 크롬창이 닫혔습니다.'

/** Leaves out texts that advise a retry, and questions of the portal, which are already answered. */
function describeUnknownOutcome({ isBrowserClosed, portalSaid = '' }: CrawlResult): string {
  const text = isBrowserClosed ? `${WINDOW_CLOSED} ${UNKNOWN_END}` : UNKNOWN_END
  return /[가-힣]/.test(portalSaid) && !/다시|재시도|\?\s*$/.test(portalSaid)
    ? `${text} (공단 알림: ${portalSaid})`
    : text
}

/** The script could not sign in, so it sent no claim. */
const hasSignInFailed = (error: string) => isCertificateRefused(error) || /로그인에? ?실패/.test(error)

const INTERRUPTED = /time|exceeded|disconnected|not reachable|session|stale|unexpected|net::|ECONN/i
/** Whether the claim may have arrived in spite of this message. */
const isInconclusive = (portalSaid: string) =>
  INTERRUPTED.test(portalSaid) || ['confirmed', 'trouble'].includes(classifyMessage(portalSaid, 'send'))

/** The script did not find something, possibly the insurer's confirmation. */
const NOT_FOUND = /(확인|찾|읽|인식)[^.!?\n]{0,8}(없|못|않|실패|불가)/
const isRefusal = (text: string) => classifyMessage(text, 'send') === 'refused' && !NOT_FOUND.test(text)

/**
 * Reads the outcome of a claim from a script's result. Scripts don't report whether they sent the claim. Any failure
 * but a clear refusal or a failed sign-in therefore leaves the outcome open.
 */
export function interpretScriptResult(result: CrawlResult): CrawlResult {
  const { success, claimSuccess, claimError, notification, isPatientNotRegistered, error = '' } = result
  if (success && claimSuccess !== false) return result
  const said = (success ? claimError : notification) ?? ''
  if (said || isPatientNotRegistered) {
    const portalSaid = said || '환자 등록이 필요합니다.'
    // A notification means that the insurer does not know the patient, whatever its wording.
    const isRefused =
      isPatientNotRegistered || (!isInconclusive(portalSaid) && (!success || isRefusal(portalSaid)))
    return { ...result, ...(isRefused && { outcome: 'refused' }), portalSaid, error: portalSaid }
  }
  return !success && hasSignInFailed(error) && !INTERRUPTED.test(error)
    ? { ...result, outcome: 'not-sent' }
    : result
}

async function confirmResend(task: CrawlTask, earlier: SentClaim, signal: AbortSignal) {
  const when = new Intl.DateTimeFormat('ko-KR', {
    dateStyle: 'long',
    timeStyle: 'short',
    hourCycle: 'h23',
  }).format(earlier.sentAt)
  const patient = [task.client_info?.name, describePeriod(task.client_info)].filter(Boolean).join(' · ')
  // The portal's window covers the program's, and its dialog.
  await mainWindow()
    ?.focus()
    .catch((error) => log.warn('Crawling', '질문 창을 앞으로 가져오지 못했습니다:', messageOf(error)))
  const { response } = await askUser(
    {
      type: 'question',
      buttons: ['다시 보내기', '보내지 않음'],
      defaultId: 1,
      cancelId: 1,
      title: '이미 보낸 청구',
      message: patient || `주문 ${earlier.orderId}`,
      detail: [
        `${when}에 전송했으나 공단의 확인을 받지 못했습니다. 접수되었을 수 있습니다.`,
        '공단 청구내역을 먼저 확인해 주세요. 다시 보내면 같은 청구가 두 번 접수될 수 있습니다.',
      ].join('\n'),
    },
    signal,
  )
  return response === 0
}
