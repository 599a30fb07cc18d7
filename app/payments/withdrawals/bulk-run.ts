import { shallowReactive } from 'vue'
import type { CmsWithdrawal } from '@bridge/server'
import {
  $dialog,
  dialogInfoBox,
  dialogParagraph,
  emitPageEvent,
  escapeHtml,
  failureReason,
  isOutcomeUnknown,
  isReported,
  registerUnsaved,
  session,
  type HttpError,
} from '@/core'
import { saveUnsent } from './unsent'
import {
  cancelDuplicates,
  DuplicateWithdrawalError,
  withdraw,
  type Sent,
  type WithdrawalOrder,
} from './withdraw'

/** `refused`: it can be sent again. `blocked`: the member has a withdrawal in that month already, or may have. */
export type WithdrawalEnd = 'done' | 'refused' | 'blocked'

/** Withdrawals sent one after the other. The run continues after its window is closed, and ends with the session. */
export const bulkRun = shallowReactive({
  user: 0,
  orders: [] as readonly WithdrawalOrder[],
  done: 0,
  get isOn(): boolean {
    return this.orders.length > 0 && this.user === session.number
  },
})
registerUnsaved({
  isChanged: false,
  get isSaving() {
    return bulkRun.isOn
  },
})

/** Without a response, each withdrawal takes two minutes. */
const MAX_UNKNOWN_IN_A_ROW = 2

/**
 * Sends the withdrawals one by one and reports them in a dialog. `onEnd` gets the result of each that was sent or refused.
 * If the session ends before the run, the next sign-in names the members whose withdrawals were not sent (`unsent.ts`).
 */
export async function registerAll(
  orders: readonly WithdrawalOrder[],
  onEnd: (order: WithdrawalOrder, end: WithdrawalEnd, reason: string) => void,
): Promise<void> {
  if (bulkRun.isOn || !orders.length) return
  const user = session.number
  Object.assign(bulkRun, { user, orders, done: 0 })
  const failures: string[] = []
  const sent: Sent[] = []
  const counts = { done: 0, failed: 0, unknown: 0, unsent: 0 }
  let unknownInARow = 0
  for (const [at, order] of orders.entries()) {
    // Members of the next user's company may have the same IDs.
    if (session.number !== user) return
    saveUnsent(orders.slice(at))
    try {
      sent.push(await withdraw(order))
      counts.done++
      unknownInARow = 0
      onEnd(order, 'done', '')
    } catch (error) {
      if (session.number !== user) return
      if (isReported(error)) {
        bulkRun.orders = []
        return
      }
      const isUnknown = isOutcomeUnknown(error)
      const isBlocked = isUnknown || error instanceof DuplicateWithdrawalError
      const reason = failureReason(error, '등록 실패')
      onEnd(order, isBlocked ? 'blocked' : 'refused', reason)
      failures.push(`${nameAmong(orders, order)}: ${reason}`)
      counts[isUnknown ? 'unknown' : 'failed']++
      if (isUnknown) unknownInARow++
      else if (!isBlocked) unknownInARow = 0
      const rest = orders.slice(at + 1)
      if (rest.length && ((error as HttpError).isUnsent || unknownInARow === MAX_UNKNOWN_IN_A_ROW)) {
        counts.unsent = rest.length
        const names = rest.map((one) => nameAmong(orders, one)).join(', ')
        failures.push(`나머지 ${rest.length}건: 응답이 없어 보내지 않았습니다. 체크해 두었습니다. (${names})`)
        break
      }
    }
    bulkRun.done++
  }
  saveUnsent([])
  const doubles = await cancelDuplicates(sent)
  if (session.number !== user) return
  bulkRun.orders = []
  emitPageEvent('refresh-cms-withdrawals')
  await reportResult(counts, failures, doubles)
}

/** Names members with two withdrawals in a month, for a dialog; "" if there are none. */
export function doublesBox(doubles: readonly CmsWithdrawal[]): string {
  const names = [...new Set(doubles.map(({ member_id, member_name }) => `${member_name}(${member_id})`))]
  const lines = [
    `같은 달에 두 번 등록된 회원이 있습니다: <b>${escapeHtml(names.join(', '))}</b>`,
    '출금 내역에서 두 건을 확인하고 한 건을 취소해주세요.',
  ]
  return names.length ? dialogInfoBox(lines, 'bad') : ''
}

type Payer = Pick<WithdrawalOrder, 'memberId' | 'memberName'>
/** Adds the ID if several members have the same name. */
export const nameAmong = (orders: readonly Payer[], { memberName, memberId }: Payer) =>
  orders.filter((one) => one.memberName === memberName).length > 1 ? `${memberName}(${memberId})` : memberName

function reportResult(
  { done, failed, unknown, unsent }: Record<'done' | 'failed' | 'unknown' | 'unsent', number>,
  failures: readonly string[],
  doubles: readonly CmsWithdrawal[],
) {
  const lines = failures.map((line) => `· ${escapeHtml(line)}`)
  const counts = [
    `성공 ${done}건 / 실패 ${failed}건`,
    unknown && `결과 모름 ${unknown}건`,
    unsent && `보내지 않음 ${unsent}건`,
  ]
  const html = [
    dialogParagraph(lines.length ? counts.filter(Boolean).join(' / ') : `${done}건의 출금을 등록했습니다.`),
    lines.length && dialogInfoBox(lines),
    doublesBox(doubles),
  ]
  const isFine = !lines.length && !doubles.length
  const title = lines.length ? '일부 등록 실패' : '일괄 등록 완료'
  return $dialog.alert(isFine ? 'success' : 'warning', title, undefined, {
    html: html.filter(Boolean).join(''),
  })
}
