import type { PrescriptionNotice } from '@bridge/server'
import {
  $format,
  $globalState,
  ask,
  companyKey,
  globalMessageSystem,
  isDemoAccount,
  type NewMessage,
} from '@/core'

/**
 * The server sends patients a text message before their oxygen prescription expires. The page triggers this once a day
 * per company and shows the results in the message centre.
 */
const MAX_DISMISSALS = 200

/** The UTC day starts at nine in Korea, so that a check at eight does not prevent the one after nine. */
const today = () => new Date().toISOString().slice(0, 10)

const RECHECK_MS = 30 * 60_000

/** Checks after a sign-in and on every further day of the session. Returns the function that ends it. */
export function startPrescriptionChecks(isSignIn: boolean): () => void {
  const first = isSignIn ? setTimeout(triggerPrescriptionCheck, 1000) : undefined
  const next = setInterval(() => {
    if (localStorage.getItem(`lastPrescriptionCheck_${companyKey()}`) !== today())
      void triggerPrescriptionCheck()
  }, RECHECK_MS)
  return () => {
    clearTimeout(first)
    clearInterval(next)
  }
}

/** Failures are only logged. The demo login sends no messages. */
async function triggerPrescriptionCheck(): Promise<void> {
  if (isDemoAccount()) return
  const companykey = $globalState.company_key
  if (!companykey) return console.log('[처방전 알림] companykey 없음 - 체크 건너뜀')
  const key = `lastPrescriptionCheck_${companykey}`
  const day = today()
  if (localStorage.getItem(key) === day)
    return console.log(`[처방전 알림] 오늘(${day}) 이미 체크 완료 (회사: ${companykey}) - 건너뜀`)
  console.log(`[처방전 알림] 로그인 감지 → 자동 발송 체크 시작 (회사: ${companykey})`)
  // Stored before the request: a failed one is not repeated all day.
  localStorage.setItem(key, day)
  try {
    const { data } = await ask('POST /notification/check-prescription', {}, { silent: true })
    const { totalTargets = 0, successCount = 0, failCount = 0 } = data ?? {}
    console.log(
      `[처방전 알림] 자동 발송 체크 완료 (회사: ${companykey}) - 대상: ${totalTargets}건, 성공: ${successCount}건, 실패: ${failCount}건`,
    )
    await fetchPrescriptionNotificationLogs()
  } catch (error) {
    console.warn('[처방전 알림] 자동 발송 체크 실패:', (error as Error).message)
  }
}

/** Adds last week's results to the message centre, except those already added or deleted. */
export async function fetchPrescriptionNotificationLogs(): Promise<void> {
  if (!companyKey() || !globalMessageSystem.currentUserId) return
  try {
    const options = { silent: true, silentUnauthorized: true }
    const { data } = await ask('GET /notification/prescription-logs', { days: 7 }, options)
    // A full message centre drops old messages; those added once must not return and replace newer ones.
    const key = `lastPrescriptionNotice_${companyKey()}`
    const last = Number(localStorage.getItem(key))
    const dismissed = getDismissedNotiIds()
    const news = data
      .filter(({ num }) => num > last && !dismissed.includes(num))
      .sort((one, other) => one.num - other.num)
    if (!news.length) return
    globalMessageSystem.addMessages(news.map(toMessage))
    localStorage.setItem(key, String(news.at(-1)!.num))
  } catch (error) {
    console.warn('[처방전 알림] 이력 조회 실패:', (error as Error).message)
  }
}

function toMessage({ num, patient_name, noti_type, status, oxygen_end }: PrescriptionNotice): NewMessage {
  const sent = status === 'success'
  const outcome = sent ? '완료' : '실패'
  const end = oxygen_end && new Date(`${$format.dateString(oxygen_end)}T00:00`).toLocaleDateString('ko-KR')
  return {
    type: sent ? 'info' : 'warning',
    title: `처방전 만료 알림 발송 ${outcome}`,
    text: `${patient_name}님에게 처방전 만료(${noti_type}) 안내 문자가 자동 발송 ${outcome}되었습니다.`,
    details: `처방종료일: ${end || ''}`,
    notiLogNum: num,
  }
}

const dismissedKey = () => `dismissedNotiIds_${$globalState.id || 'unknown'}`

/** Notices deleted by the user, stored across sessions. */
function getDismissedNotiIds(): number[] {
  try {
    const stored = JSON.parse(localStorage.getItem(dismissedKey()) ?? '[]')
    return Array.isArray(stored) ? stored : []
  } catch {
    return []
  }
}

export function addDismissedNotiId(num: number): void {
  const dismissed = getDismissedNotiIds()
  if (dismissed.includes(num)) return
  try {
    localStorage.setItem(dismissedKey(), JSON.stringify([...dismissed, num].slice(-MAX_DISMISSALS)))
  } catch (error) {
    console.warn('[처방전 알림] dismissed 저장 실패:', (error as Error).message)
  }
}
