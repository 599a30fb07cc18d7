import type { VirtualAccountRecord } from '@bridge/server'
import {
  $dialog,
  $format,
  companyKey,
  dialogParagraph,
  dialogTable,
  escapeHtml,
  isDemoAccount,
  markOf,
  mayBeCarriedOut,
  unanswered,
} from '@/core'
import { dayOf } from '@/core/days'
import { nameWithPhone } from './issue-rules'
import { accountKey, amountOf, customerKey, stateOf } from './record'

/** What is asked before the bank opens an account or a customer gets a message. */

export async function maySend(): Promise<boolean> {
  if (!isDemoAccount()) return true
  await $dialog.alert('info', '시연용 계정', '시연용 계정에서는 가상계좌와 문자를 발송하지 않습니다.')
  return false
}

/** An earlier press or a colleague has sent it already: only the user knows whether one more is meant. */
async function isOneMoreMeant(
  customer: VirtualAccountRecord,
  earlier: readonly VirtualAccountRecord[],
): Promise<boolean> {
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

/** Nobody has said what became of the last try, and the bank may still be at it. */
async function isTriedAgain(customer: VirtualAccountRecord): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '앞선 발송의 결과를 아직 모릅니다',
    text: `${nameWithPhone(customer)} 고객에게 같은 금액으로 보낸 발송이 발송내역에 늦게 나타날 수 있습니다.\n지금 다시 발송하면 계좌가 두 번 발급될 수 있습니다.`,
    ok: '다시 발송',
    cancel: '취소',
    focus: 'cancel',
  })
  return answer === 'ok'
}

/**
 * Has an account opened for an amount, once: where there is one for the same money (`earlier`), or may be, the user is asked.
 * One that has come since a try without an answer is what that try was for. Answers whether it was sent.
 */
export async function sendOnce(
  wanted: Pick<VirtualAccountRecord, 'CUSNM' | 'MOBILENO' | 'PAYITEMAMT'>,
  earlier: readonly VirtualAccountRecord[],
  send: () => Promise<unknown>,
): Promise<boolean> {
  const mark = markOf(companyKey(), 'virtual account', customerKey(wanted), amountOf(wanted))
  const before = unanswered.noteOf<string[]>(mark)
  if (before && earlier.some((row) => !before.includes(accountKey(row)))) {
    unanswered.forget(mark)
    return true
  }
  if (earlier.length && !(await isOneMoreMeant(wanted, earlier))) return false
  if (before && !earlier.length && !(await isTriedAgain(wanted))) return false
  const busy = $dialog.busy('가상계좌 발송 중...')
  unanswered.keep(mark, earlier.map(accountKey))
  try {
    await send()
    unanswered.forget(mark)
    return true
  } catch (error) {
    if (!mayBeCarriedOut(error)) unanswered.forget(mark)
    throw error
  } finally {
    busy.close()
  }
}
