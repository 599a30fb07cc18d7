import type { VirtualAccountRecord } from '@bridge/server'
import { $dialog, $format, dialogParagraph, dialogTable, escapeHtml, isDemoAccount } from '@/core'
import { dayOf } from '@/core/days'
import { nameWithPhone } from './issue-rules'
import { amountOf, stateOf } from './record'

/** What is asked before the bank opens an account or a customer gets a message. */

export async function maySend(): Promise<boolean> {
  if (!isDemoAccount()) return true
  await $dialog.alert('info', '시연용 계정', '시연용 계정에서는 가상계좌와 문자를 발송하지 않습니다.')
  return false
}

/** An earlier press, a colleague or a try whose answer was lost may have sent it already: only the user knows whether one more is meant. */
export async function isOneMoreMeant(
  customer: VirtualAccountRecord,
  earlier: readonly VirtualAccountRecord[],
): Promise<boolean> {
  if (!earlier.length) return true
  const rows = earlier.map((row) => [
    dayOf(row.PAYMASDT),
    row.PAYITEMNM,
    row.VANO,
    `${$format.price(amountOf(row))}원`,
    stateOf(row),
  ])
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '이미 발송한 가상계좌가 있습니다',
    html:
      dialogParagraph(
        `<b>${escapeHtml(nameWithPhone(customer))}</b> 고객에게 같은 금액으로 발송한 내역입니다.`,
      ) + dialogTable(rows, ['등록일', '항목명', '가상계좌번호', '금액', '입금여부']),
    ok: '한 번 더 발송',
    cancel: '취소',
    focus: 'cancel',
    width: '600px',
  })
  return answer === 'ok'
}
