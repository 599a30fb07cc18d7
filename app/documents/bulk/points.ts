/*
 * Checks before a bulk run whether the relay account has enough points for it. The caller goes on
 * only when the answer is true. A shortage shows the cost, can open the charging page, and ends
 * the run either way. Failed requests are logged and don't throw.
 */
import { $dialog, $getErrorMessage, ask, dialogInfoBox, dialogParagraph } from '@/core'
import { openWindow } from '@/core/page/open-window'
import { relayAccount } from '../issuing'
import { BULK_NAMES, type BulkKind } from './bulk-rows'

/** The relay charges a balance for each document. If the balance can't be read, issuing continues. */
export async function hasPoints(kind: BulkKind, count: number): Promise<boolean> {
  const docType = kind === 'taxInvoice' ? 'taxinvoice' : 'cashbill'
  const info = await ask('GET /popbill/point/info', { docType, ...relayAccount() }, { silent: true }).catch(
    (error: Error) => {
      console.error('포인트 사전 점검 실패(발행은 계속 진행):', error.message)
      return null
    },
  )
  const unitCost = Number(info?.data?.unitCost)
  const balance = Number(info?.data?.remainPoint)
  const needed = unitCost * count
  // A missing price or balance becomes NaN, which fails both comparisons, so the negated form lets
  // the run continue. With 30 documents at 100 points, 3,000 are needed: a balance of 2,500 asks
  // the user and 3,000 passes.
  if (!(unitCost > 0) || !(balance < needed)) return true
  const points = (value: number) => `${value.toLocaleString('ko-KR')}P`
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '팝빌 포인트 부족',
    html:
      dialogParagraph(`${BULK_NAMES[kind]} ${count}건 발행에 포인트가 부족합니다.`) +
      dialogInfoBox([
        `건당 단가: ${points(unitCost)}`,
        `필요 포인트: ${points(needed)}`,
        `보유 포인트: ${points(balance)}`,
        `<b>부족 포인트: ${points(needed - balance)}</b>`,
      ]) +
      dialogParagraph('충전 후 다시 발행해주세요.'),
    ok: '포인트 충전',
    cancel: '취소',
  })
  if (answer === 'ok') await openCharging()
  // False even after the charging page was opened, since nothing here waits for the payment. The
  // user starts the run again.
  return false
}

async function openCharging(): Promise<void> {
  try {
    const { url, data } = await ask('GET /popbill/point/chargeURL', relayAccount(), { silent: true })
    const chargeUrl = url || data?.url
    if (!chargeUrl) throw new Error('no url')
    await openWindow(chargeUrl, 'popbillCharge', 800, 700)
  } catch (error) {
    console.error('충전 페이지 열기 실패:', (error as Error).message)
    const text = $getErrorMessage(error, '잠시 후 다시 시도해주세요.')
    await $dialog.alert('error', '충전 페이지 열기 실패', text)
  }
}
