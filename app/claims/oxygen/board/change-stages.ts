/*
 * Moves chosen oxygen claims to a new stage on the server and brings the lists into line with it.
 * The list is reloaded first, and a row whose stage has moved on since the choice fails instead of
 * being written. A failed row does not stop the others. Orders of completed claims are marked once
 * the rows are done, then the page events go out and a dialog reports the counts.
 */
import { ask, escapeHtml, failureReason, emitPageEvent, showFailure } from '@/core'
import { eachWithProgress, reportCounts } from '../../board/bulk-work'
import { claimLog, type ClaimRef } from '../../run/claim-log'
import { stepsTaken } from '../../run/stage'
import { assertNotInProgress } from '../../run/assert-not-in-progress'
import { getClaimStatusText, oxygenPatients, type OxygenPatientRow } from './patients'

/** The list shows the new stage only after the server has confirmed it. */
async function updatePatientStatus(id: number, status: string): Promise<void> {
  // A rejection here comes before the request, so neither the server nor the shown row changes.
  await assertNotInProgress('oxygen', id)
  await ask('PUT /oxygenClaimStatus/:num', { num: id, status }, { silent: true })
  oxygenPatients.patch(id, { status })
}

/** Sets the stage of many claims. Completed ones are marked in the order list too. */
export async function createBulkStatusChanges(
  rows: readonly OxygenPatientRow[],
  target: string,
): Promise<void> {
  try {
    const completed = new Set<number>()
    const changed: ClaimRef[] = []
    // Skip claims whose stage has changed since the choice: setting them back would send them again.
    await oxygenPatients.load({ silent: true })
    // `load` does not reject when its request fails but sets `error`. Without this check the rows
    // would be compared with an outdated list.
    if (oxygenPatients.error) throw new Error(oxygenPatients.error)
    const stages = new Map(oxygenPatients.rows.map(({ id, status }) => [id, status]))
    const failures = await eachWithProgress('진행단계 변경 중...', rows, async ({ id, orderId, status }) => {
      // A claim that is absent from the reloaded list counts as unchanged.
      const now = stages.get(id) ?? status
      if (now !== status) throw new Error(`그 사이 ${getClaimStatusText(now)} 단계로 바뀌었습니다.`)
      await updatePatientStatus(id, target)
      changed.push(...stepsTaken({ kind: 'oxygen', id, orderId }, target))
      // An `orderId` of 0 means that there is no order to mark. The set keeps an order with two
      // completed claims from being marked twice.
      if (target === '청구완료' && orderId) completed.add(orderId)
    })
    void claimLog.clear(...changed)
    const orderIds: number[] = []
    for (const orderId of completed) {
      // A failed marking is only logged: the stage of the claim is already stored, so it still
      // counts as changed.
      try {
        await ask('POST /updateClaimDisplayStatus', { orderId, status: '청구완료' }, { silent: true })
        orderIds.push(orderId)
      } catch (error) {
        console.error('청구 표시상태 저장 실패:', (error as Error).message)
      }
    }
    if (orderIds.length) emitPageEvent('claim-display-status-completed', { orderIds })
    emitPageEvent('refresh-oxygen-patients', {})
    const headline = `<b>${escapeHtml(getClaimStatusText(target))}</b>(으)로 변경`
    const reasons = failures.map(({ item, error }) =>
      escapeHtml(`• ${item.displayName}: ${failureReason(error, (error as Error).message)}`),
    )
    await reportCounts(
      '일괄 변경 완료',
      rows.length - failures.length,
      failures.length,
      reasons.length ? [`<small style="color:var(--danger)">${reasons.join('<br>')}</small>`] : [],
      headline,
    )
  } catch (error) {
    await showFailure(error, '진행단계 변경 중 오류가 발생했습니다.')
  }
}
