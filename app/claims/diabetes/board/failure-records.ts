import { $dialog, $toast, ask, failureReason } from '@/core'
import { automationFailures, type FailureEntry } from '../../batch/failures'

const removed = () => $toast.success('실패 기록을 삭제했습니다.')
const notRemoved = (description: string) => $toast.error('실패 기록 삭제 실패', description)

/** All failures of an order. */
export async function removeFailuresOf(orderId: number): Promise<void> {
  const { total, failed } = await automationFailures.removeOfOrder('diabetes', orderId)
  if (failed) notRemoved(`${total}건 중 ${failed}건을 지우지 못했습니다.`)
  else removed()
  await automationFailures.load('diabetes')
}

export async function removeFailure(entry: FailureEntry): Promise<void> {
  try {
    if (!entry.local_only) await ask('DELETE /automationFailure/:num', { num: entry.num }, { silent: true })
    removed()
  } catch (error) {
    notRemoved(failureReason(error, '잠시 후 다시 시도해주세요.'))
  }
  await automationFailures.load('diabetes')
}

export async function clearDiabetesFailures(): Promise<void> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '실패 기록 전체 삭제',
    ok: '삭제',
    danger: true,
    focus: 'cancel',
    text: '당뇨 청구 자동화의 실패 기록을 모두 지웁니다.',
  })
  if (answer !== 'ok') return
  const count = automationFailures.of.diabetes.length
  try {
    await ask('DELETE /automationFailure', { claimType: 'diabetes' }, { silent: true })
    $toast.success('실패 기록을 모두 삭제했습니다.', `${count}건 삭제`)
  } catch (error) {
    notRemoved(failureReason(error, '잠시 후 다시 시도해주세요.'))
  }
  await automationFailures.load('diabetes')
}
