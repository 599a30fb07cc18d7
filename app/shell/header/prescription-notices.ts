import type { PrescriptionNotice } from '@bridge/server'
import { $globalState, ask, companyKey, globalMessageSystem, type NewMessage } from '@/core'

/**
 * The server tells patients by text message that their oxygen prescription runs out. The page asks it to do so once a day
 * and company, and files what came of it in the message centre.
 */
const KEPT_DISMISSALS = 200

/** The UTC day: a check at eight in the morning does not stand in the way of the one after nine. */
const today = () => new Date().toISOString().slice(0, 10)

/** After a sign-in. Nobody is told when it fails. */
export async function triggerPrescriptionCheck(): Promise<void> {
  const companykey = $globalState.company_key
  if (!companykey) return console.log('[처방전 알림] companykey 없음 - 체크 건너뜀')
  const key = `lastPrescriptionCheck_${companykey}`
  const day = today()
  if (localStorage.getItem(key) === day)
    return console.log(`[처방전 알림] 오늘(${day}) 이미 체크 완료 (회사: ${companykey}) - 건너뜀`)
  console.log(`[처방전 알림] 로그인 감지 → 자동 발송 체크 시작 (회사: ${companykey})`)
  // Before the request, so that one that fails is not repeated all day.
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

/** Files the last week's messages to patients, but for those that were filed before or deleted by the user. */
export async function fetchPrescriptionNotificationLogs(): Promise<void> {
  if (!companyKey() || !globalMessageSystem.currentUserId) return
  try {
    const options = { silent: true, silentUnauthorized: true }
    const { data } = await ask('GET /notification/prescription-logs', { days: 7 }, options)
    // A full centre lets go of old messages: what was filed once does not come back over what is newer.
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
  return {
    type: sent ? 'info' : 'warning',
    title: `처방전 만료 알림 발송 ${outcome}`,
    text: `${patient_name}님에게 처방전 만료(${noti_type}) 안내 문자가 자동 발송 ${outcome}되었습니다.`,
    details: `처방종료일: ${oxygen_end ? new Date(oxygen_end).toLocaleDateString('ko-KR') : ''}`,
    notiLogNum: num,
  }
}

const dismissedKey = () => `dismissedNotiIds_${$globalState.id || 'unknown'}`

/** The notices that the user has deleted; they outlive the session. */
function getDismissedNotiIds(): number[] {
  try {
    const kept = JSON.parse(localStorage.getItem(dismissedKey()) ?? '[]')
    return Array.isArray(kept) ? kept : []
  } catch {
    return []
  }
}

export function addDismissedNotiId(num: number): void {
  const dismissed = getDismissedNotiIds()
  if (dismissed.includes(num)) return
  try {
    localStorage.setItem(dismissedKey(), JSON.stringify([...dismissed, num].slice(-KEPT_DISMISSALS)))
  } catch (error) {
    console.warn('[처방전 알림] dismissed 저장 실패:', (error as Error).message)
  }
}
