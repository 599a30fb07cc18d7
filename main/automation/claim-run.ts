import { UNKNOWN_END, type ClaimResult, type CrawlResult, type CrawlTask, type SentClaim } from '@bridge'
import { askUser } from '../ask-user'
import { log } from '../log'
import { mainWindow } from '../window/current'
import { isClosedBrowser } from './common/errors'
import { judgeAnswer } from './common/portal-answers'
import { messageOf } from './common/redact'
import { describePeriod } from './common/task-fields'
import { claimKeyOf, earlierSent, rememberSent, takeBack } from './sent-claims'

const NOT_AGAIN =
  '이미 공단에 보낸 청구라서 다시 보내지 않았습니다. 공단 청구내역에서 접수 여부를 확인해 주세요.'

/**
 * Runs a claim so that it reaches the insurer once and its outcome is known. `work` calls `sending` right before the
 * claim may leave: from then on it counts as perhaps sent, until the insurer's own word has been read.
 */
export async function runClaim(
  task: CrawlTask,
  signal: AbortSignal,
  work: (sending: () => void) => Promise<CrawlResult>,
): Promise<ClaimResult> {
  const key = claimKeyOf(task)
  const way = { begun: false }
  try {
    const earlier = key ? earlierSent(key) : undefined
    const mayGo = !earlier || (task.sendAgain ?? (await wantsItAgain(task, earlier, signal)))
    if (!mayGo) return signal.aborted ? stopped() : { ...notSent(NOT_AGAIN), alreadySent: true }

    const sending = () => {
      if (key) rememberSent(key, false)
      way.begun = true
    }
    const result = judge(await work(sending).catch(failure), way.begun)
    if (key && way.begun && result.outcome !== 'unconfirmed') {
      if (result.outcome === 'done') rememberSent(key, true)
      else takeBack(key, earlier)
    }
    return result
  } catch (error) {
    return judge(failure(error), way.begun)
  }
}

const failure = (error: unknown): CrawlResult => ({ success: false, error: messageOf(error) })

const notSent = (error: string) =>
  ({ success: false, claimSuccess: false, outcome: 'not-sent', message: error, error }) as const

const stopped = () => {
  const error = '사용자가 청구를 중지했습니다.'
  return { ...notSent(error), outcome: 'stopped', cancelled: true } as const
}

/** The one rule for every claim: see `ClaimOutcome`. */
function judge(result: CrawlResult, mayHaveLeft: boolean): ClaimResult {
  const { success, claimSuccess, outcome, portalSaid = '', error = '청구하지 못했습니다.' } = result
  if (success && claimSuccess !== false) return { ...result, outcome: 'done' }
  const closed = isClosedBrowser(error) && { isBrowserClosed: true }
  const failed = { ...result, ...closed, success: false, claimSuccess: false, error }
  if (outcome === 'refused') return { ...failed, outcome, portalSaid }
  if (outcome !== 'not-sent' && mayHaveLeft) {
    const text = whyUnknown(failed)
    return { ...failed, outcome: 'unconfirmed', message: text, error: text }
  }
  return { ...failed, outcome: result.cancelled ? 'stopped' : 'not-sent' }
}

const WINDOW_CLOSED = '사용자의 요청으로 크롬창이 닫혔습니다.'

/**
 * What the error itself says is left out: much of it advises to try again. So is a question of the portal: it has had its
 * answer.
 */
function whyUnknown({ isBrowserClosed, portalSaid = '' }: CrawlResult): string {
  const text = isBrowserClosed ? `${WINDOW_CLOSED} ${UNKNOWN_END}` : UNKNOWN_END
  return /[가-힣]/.test(portalSaid) && !/다시|재시도|\?\s*$/.test(portalSaid)
    ? `${text} (공단 알림: ${portalSaid})`
    : text
}

/** Without a certificate nobody gets as far as a claim. */
const KEPT_OUT =
  /인증서[를가이는 ]*(찾을 수 없|없습니다|만료|폐기)|비밀번호[가이는 ]*(틀|일치하지|맞지|올바르지)|로그인에? ?실패/

const BROKEN_OFF = /time|exceeded|disconnected|not reachable|session|stale|unexpected|net::|ECONN/i
/** In the insurer's own words it may have arrived, or something went wrong on the way. */
const leavesOpen = (portalSaid: string) =>
  BROKEN_OFF.test(portalSaid) || ['confirmed', 'trouble'].includes(judgeAnswer(portalSaid, 'send'))

/** The script looked for something, perhaps for the insurer's yes, and did not find it. */
const NOT_SEEN = /(확인|찾|읽|인식)[^.!?\n]{0,8}(없|못|않|실패|불가)/
const isRefusal = (text: string) => judgeAnswer(text, 'send') === 'refused' && !NOT_SEEN.test(text)

/**
 * What an answer of the crawler scripts says about a claim. Only a known no is one: whatever else they answer, or that
 * they answer nothing, leaves open whether the claim went out.
 */
export function readScriptAnswer(result: CrawlResult): CrawlResult {
  const { success, claimSuccess, claimError, notification, isPatientNotRegistered, error = '' } = result
  if (success && claimSuccess !== false) return result
  const said = (success ? claimError : notification) ?? ''
  if (said || isPatientNotRegistered) {
    const portalSaid = said || '환자 등록이 필요합니다.'
    // A notification stands for a patient whom the insurer does not know, in whatever words.
    const isNo = isPatientNotRegistered || (!leavesOpen(portalSaid) && (!success || isRefusal(portalSaid)))
    return { ...result, ...(isNo && { outcome: 'refused' }), portalSaid, error: portalSaid }
  }
  return !success && KEPT_OUT.test(error) && !BROKEN_OFF.test(error)
    ? { ...result, outcome: 'not-sent' }
    : result
}

async function wantsItAgain(task: CrawlTask, earlier: SentClaim, signal: AbortSignal) {
  const when = new Intl.DateTimeFormat('ko-KR', {
    dateStyle: 'long',
    timeStyle: 'short',
    hourCycle: 'h23',
  }).format(earlier.sentAt)
  const patient = [task.client_info?.name, describePeriod(task.client_info)].filter(Boolean).join(' · ')
  // The portal's window lies over the program's, and with it over the question.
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
        earlier.confirmed
          ? `${when}에 공단으로 전송되었습니다.`
          : `${when}에 전송했으나 공단의 확인을 받지 못했습니다. 접수되었을 수 있습니다.`,
        '공단 청구내역을 먼저 확인해 주세요. 다시 보내면 같은 청구가 두 번 접수될 수 있습니다.',
      ].join('\n'),
    },
    signal,
  )
  return response === 0
}
