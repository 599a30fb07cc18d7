/*
 * Deletes failure records of diabetes claims from the log, either a whole list after a
 * confirmation or those of one order. chooseRemovable decides which records may go, and its text
 * about the kept ones is shown to the user.
 */
import { $dialog, $toast, failureReason } from '@/core'
import { chooseRemovable } from '../../batch/failures'
import { claimFailures, claimLog, type ClaimEntry } from '../../run/claim-log'

/** Asks for a confirmation if `areAll`. */
export async function removeDiabetesFailures(listed: readonly ClaimEntry[], areAll: boolean): Promise<void> {
  if (areAll && !(await confirmDeletion())) return
  const chosen = await chooseRemovable(listed, areAll)
  if (!chosen) return
  const { entries, keptText } = chosen
  if (!entries.length) return void $toast.info('삭제할 기록이 없습니다', keptText)
  const { left, error } = await claimLog.remove(entries)
  if (left) {
    const reason = failureReason(error, '잠시 후 다시 시도해주세요.')
    // With several records the text gives numbers, so 2 left of 5 reads 5건 중 2건; with one it gives
    // the reason.
    const text = entries.length > 1 ? `${entries.length}건 중 ${left}건을 지우지 못했습니다.` : reason
    $toast.error('실패 기록 삭제 실패', text)
  } else if (areAll)
    $toast.success('실패 기록을 모두 삭제했습니다.', [`${entries.length}건 삭제`, keptText].join('\n').trim())
  else $toast.success('실패 기록을 삭제했습니다.')
  // Also runs after a partial failure, so that the list shows what is really left.
  await claimLog.load('diabetes')
}

export const removeFailuresOf = (orderId: number): Promise<void> =>
  removeDiabetesFailures(
    claimFailures.diabetes.filter(({ order_id }) => Number(order_id) === orderId),
    false,
  )

async function confirmDeletion(): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '실패 기록 전체 삭제',
    ok: '삭제',
    danger: true,
    focus: 'cancel',
    text: '당뇨 청구 자동화의 실패 기록을 모두 지웁니다.',
  })
  return answer === 'ok'
}
