import { $dialog, showFailure } from '@/core'
import { claimLog, type ClaimEntry } from '../run/claim-log'

/**
 * Without its entry, a claim that the insurer may have is sent again by the next run of any computer. Deleting all failures
 * therefore keeps these entries, and deleting single ones needs a confirmation. Null: the user deletes nothing.
 */
export async function chooseRemovable(
  entries: readonly ClaimEntry[],
  areAll: boolean,
): Promise<{ entries: readonly ClaimEntry[]; keptText: string } | null> {
  const unknown = entries.filter(({ state }) => state === 'unknown')
  if (!unknown.length) return { entries, keptText: '' }
  if (areAll) {
    const keptText = `접수 여부를 모르는 ${unknown.length}건은 남겨 두었습니다. 공단 청구내역에서 확인한 뒤 하나씩 삭제해주세요.`
    return { entries: entries.filter((entry) => !unknown.includes(entry)), keptText }
  }
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '공단 청구내역에서 확인하셨습니까?',
    text: `${unknown[0].patient_name}님의 청구는 공단에 접수되었을 수 있습니다.\n기록을 삭제하면 다음 자동화가 묻지 않고 다시 청구합니다.`,
    ok: '확인함, 삭제',
    cancel: '취소',
    danger: true,
    focus: 'cancel',
  })
  return answer === 'ok' ? { entries, keptText: '' } : null
}

/** Deletes failures and reports the result. */
export async function removeFailures(listed: readonly ClaimEntry[], areAll: boolean): Promise<void> {
  const chosen = await chooseRemovable(listed, areAll)
  if (!chosen) return
  const { entries, keptText } = chosen
  if (!entries.length) return $dialog.alert('info', '삭제할 기록이 없습니다', keptText)
  const { left, error } = await claimLog.remove(entries)
  if (left) {
    const text = areAll ? '전체 실패 목록 삭제에 실패했습니다.' : '실패 목록 삭제에 실패했습니다.'
    return void (await showFailure(error, '삭제 실패', text))
  }
  if (keptText)
    await $dialog.alert('success', '삭제 완료', `${entries.length}건을 삭제했습니다.\n${keptText}`)
  else if (areAll) await $dialog.alert('success', '삭제 완료', '모든 실패 내역이 삭제되었습니다.')
  else await $dialog.alert('success', '삭제 완료', '실패 내역이 삭제되었습니다.', { brief: true })
}
