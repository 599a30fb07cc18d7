import { $dialog, showFailure } from '@/core'
import { claimLog, type ClaimEntry } from '../run/claim-log'

/** Deletes failures and reports the result. */
export async function removeFailures(entries: readonly ClaimEntry[], areAll: boolean): Promise<void> {
  const { left, error } = await claimLog.remove(entries)
  if (left) {
    const text = areAll ? '전체 실패 목록 삭제에 실패했습니다.' : '실패 목록 삭제에 실패했습니다.'
    return void (await showFailure(error, '삭제 실패', text))
  }
  if (areAll) await $dialog.alert('success', '삭제 완료', '모든 실패 내역이 삭제되었습니다.')
  else await $dialog.alert('success', '삭제 완료', '실패 내역이 삭제되었습니다.', { brief: true })
}
