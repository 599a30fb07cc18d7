import type { CrawlResult, CrawlTask } from '@bridge/index'
import { ref, watch } from 'vue'
import { $dialog, $globalState, crawler, desktop, failureReason, session, NO_CERTIFICATE } from '@/core'
import { showErrorNotification } from '../notices'

export const UNKNOWN = '알 수 없는 오류가 발생했습니다.'
export const NO_LIST = '공단 응답에 목록이 없습니다.'

/** Name of the current run; "" without one. Two runs would share one browser window. */
export const running = ref('')

/** Whether a run can start. If not, shows the reason. */
export async function mayAskInsurer(name: string): Promise<boolean> {
  if (!(await crawler())) return false
  if (!running.value) return true
  await $dialog.alert('warning', name, `${running.value}이 진행 중입니다. 끝난 뒤 다시 시작해주세요.`)
  return false
}

export async function hasCertificate(): Promise<boolean> {
  const { company_certificate_id: certificate, company_certificate_pw: password } = $globalState
  if (certificate && password) return true
  await $dialog.alert('warning', '인증서 정보 없음', NO_CERTIFICATE)
  return false
}

export interface Visit {
  /** The user has signed out: the run must fetch, store and show nothing more. */
  isOver: () => boolean
  crawl: (task: CrawlTask & { claimId: string }) => Promise<CrawlResult>
}

/** Reserves the insurer's site for one run. Stops at sign-out and shows uncaught errors. */
export async function runOnSite(name: string, work: (visit: Visit) => Promise<unknown>): Promise<void> {
  const { number } = session
  const isOver = () => session.number !== number || !session.signedIn
  let claimId = ''
  const stopWatching = watch(isOver, () => void desktop()?.stopCrawling(claimId))
  running.value = name
  try {
    await work({
      isOver,
      crawl: (task) => {
        claimId = task.claimId
        return desktop()!.startCrawling(task)
      },
    })
  } catch (error) {
    if (isOver()) return
    const details = failureReason(error, (error as Error).message || UNKNOWN)
    showErrorNotification(`${name} 실패`, '크롤링 중 오류가 발생했습니다.', { details })
  } finally {
    stopWatching()
    running.value = ''
  }
}
