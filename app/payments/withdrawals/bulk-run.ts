import { shallowReactive } from 'vue'
import type { CmsWithdrawal } from '@bridge/server'
import {
  $dialog,
  dialogInfoBox,
  dialogParagraph,
  emitPageEvent,
  escapeHtml,
  failureReason,
  isCanceled,
  isOutcomeUnknown,
  registerUnsaved,
  session,
  type HttpError,
} from '@/core'
import {
  cancelDuplicates,
  DuplicateWithdrawalError,
  withdraw,
  type Sent,
  type WithdrawalOrder,
} from './withdraw'

/** `refused`: it can be sent again. `held`: the member's money is drawn already, or may be. */
export type WithdrawalEnd = 'done' | 'refused' | 'held'

/** Many withdrawals, one after the other. They go on when their window is closed, and end with the session. */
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

/** Sends each of them; `onEnd` hears what became of it, and the user is told of all in the end. */
export async function registerAll(
  orders: readonly WithdrawalOrder[],
  onEnd: (order: WithdrawalOrder, end: WithdrawalEnd, reason: string) => void,
): Promise<void> {
  if (bulkRun.isOn || !orders.length) return
  const user = session.number
  Object.assign(bulkRun, { user, orders, done: 0 })
  const failures: string[] = []
  const sent: Sent[] = []
  for (const order of orders) {
    // The next user's company has members of the same numbers.
    if (session.number !== user) return
    try {
      sent.push(await withdraw(order))
      onEnd(order, 'done', '')
    } catch (error) {
      if (session.number !== user || isCanceled(error)) break
      const isBlocked = error instanceof DuplicateWithdrawalError || isOutcomeUnknown(error)
      const reason = failureReason(error, '등록 실패')
      onEnd(order, isBlocked ? 'held' : 'refused', reason)
      failures.push(`${nameAmong(orders, order)}: ${reason}`)
      const left = orders.length - bulkRun.done - 1
      // Without a look at what is there nothing is sent, and the others would wait for theirs in vain.
      if ((error as HttpError).isUnsent && left) {
        failures.push(`나머지 ${left}건: 서버가 응답하지 않아 보내지 않았습니다.`)
        break
      }
    }
    bulkRun.done++
  }
  if (session.number !== user) return
  const doubles = await cancelDuplicates(sent)
  bulkRun.orders = []
  emitPageEvent('refresh-cms-withdrawals')
  await tellEnd(sent.length, orders.length - sent.length, failures, doubles)
}

/** Names the members who are to be drawn from twice in a month, in a dialog; nothing where there are none. */
export function doublesBox(doubles: readonly CmsWithdrawal[]): string {
  const names = [...new Set(doubles.map(({ member_id, member_name }) => `${member_name}(${member_id})`))]
  const lines = [
    `같은 달에 두 번 등록된 회원이 있습니다: <b>${escapeHtml(names.join(', '))}</b>`,
    '출금 내역에서 두 건을 확인하고 한 건을 취소해주세요.',
  ]
  return names.length ? dialogInfoBox(lines, 'bad') : ''
}

/** Two of one name are told apart. */
const nameAmong = (orders: readonly WithdrawalOrder[], { memberName, memberId }: WithdrawalOrder) =>
  orders.filter((one) => one.memberName === memberName).length > 1 ? `${memberName}(${memberId})` : memberName

function tellEnd(
  done: number,
  failed: number,
  failures: readonly string[],
  doubles: readonly CmsWithdrawal[],
) {
  const lines = failures.map((line) => `· ${escapeHtml(line)}`)
  const html = [
    dialogParagraph(failed ? `성공 ${done}건 / 실패 ${failed}건` : `${done}건의 출금을 등록했습니다.`),
    lines.length && dialogInfoBox(lines),
    doublesBox(doubles),
  ]
  const isFine = !failed && !doubles.length
  const title = failed ? '일부 등록 실패' : '일괄 등록 완료'
  return $dialog.alert(isFine ? 'success' : 'warning', title, undefined, {
    html: html.filter(Boolean).join(''),
  })
}
