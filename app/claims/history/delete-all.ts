import { saveCrawledClaimsRequest } from '@bridge/index'
import {
  $dialog,
  $toast,
  ask,
  companyKey,
  dialogDangerNote,
  dialogParagraph,
  failureReason,
  withBusyDialog,
} from '@/core'
import { HISTORY_TABS, type HistoryTab } from './history-row'

const silent = { silent: true } as const

/** Returns the server's message, if it sends one. */
async function clear(tab: HistoryTab): Promise<string | null | undefined> {
  if (tab === 'claim-list') return (await ask('DELETE /deleteAllDelegationClaims', {}, silent)).message
  if (tab === 'oxygen') return (await ask('DELETE /deleteAllOxygenClaims', {}, silent)).message
  if (tab === 'monthly') return (await ask('DELETE /deleteAllMonthlyNhisAmount', {}, silent)).message
  // For the other two tabs, saving an empty list deletes the rows.
  await ask('POST /saveCrawledClaims', saveCrawledClaimsRequest(companyKey(), tab, []), silent)
  return null
}

/** Deletes all stored rows of a tab after a confirmation; true if deleted. */
export async function deleteAllClaims(tab: HistoryTab, count: number): Promise<boolean> {
  const { label } = HISTORY_TABS.find(({ key }) => key === tab)!
  const what = tab === 'monthly' ? '데이터를' : `<b style="color:var(--danger)">${count}건</b>을`
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: `${label} 전체 삭제`,
    html:
      dialogParagraph(`${label} ${what} 모두 삭제하시겠습니까?`) +
      dialogDangerNote('이 작업은 되돌릴 수 없습니다.'),
    ok: '전체 삭제',
    cancel: '취소',
    danger: true,
    focus: 'cancel',
  })
  if (answer !== 'ok') return false
  try {
    const message = await withBusyDialog('삭제 중...', '', () => clear(tab))
    $toast.success('삭제 완료', message || `${label}이 삭제되었습니다.`)
    return true
  } catch (error) {
    const description = failureReason(error, `${label} 삭제 중 오류가 발생했습니다.`)
    $toast.error('삭제 실패', description)
    return false
  }
}
