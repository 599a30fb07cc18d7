import type { CmsWithdrawal } from '@bridge/server'
import { $format, ask, isOutcomeUnknown, RefusedPayload } from '@/core'
import { groupBy } from '@/core/group-by'
import { monthEnd, monthStart } from '@/core/text/days'
import { AMOUNT_TOO_HIGH, MAX_WON } from '@/core/text/money'
import { readWithdrawals } from '../cms-records'
import { toBankDate, toDashDate } from './bank-days'
import { isDue, takesMoney } from './records'
import { deleteUnknown, saveNote, unlistedNotes } from './sent-notes'

/** A withdrawal to be ordered from the bank. */
export interface WithdrawalOrder {
  memberId: string
  memberName: string
  /** "YYYY-MM-DD" */
  withdrawDate: string
  reqAmt: number
  accountDesc: string
}

/** Won. */
export const MAX_AMOUNT = 999_999_999_999

const silent = { silent: true }

const withdrawalsOfMonth = (day: string) =>
  readWithdrawals({
    startDate: toBankDate(monthStart(day)),
    endDate: toBankDate(monthEnd(day)),
  })
/** Of the month and of all days since the failed withdrawal, also later ones. */
const withdrawalsSince = (failed: CmsWithdrawal, day: string) =>
  readWithdrawals({ startDate: [failed.withdraw_date, toBankDate(monthStart(day))].sort()[0] })

/** Texts of the member's withdrawals, including those of `month` with an unknown outcome. */
function twinsOf(memberId: string, month: string, listed: readonly CmsWithdrawal[]): string[] {
  const words = (day: string, amount: number, state: string) => [day, $format.won(amount), state].join(' · ')
  return [
    ...listed
      .filter((one) => one.member_id === memberId && takesMoney(one))
      .map(({ withdraw_date, req_amt, statusText, message_no }) =>
        words(toDashDate(withdraw_date), req_amt, `${statusText ?? '등록됨'} (${message_no})`),
      ),
    ...unlistedNotes(listed, month)
      .filter((note) => note.memberId === memberId)
      .map(({ withdrawDate, reqAmt, isDrawn }) =>
        words(withdrawDate, reqAmt, isDrawn ? '출금 후 이력 삭제' : '등록 결과를 알 수 없음'),
      ),
  ]
}

/** Nothing was sent, because the member has a withdrawal in that month already, or may have. */
export class DuplicateWithdrawalError extends RefusedPayload {
  constructor(readonly twins: readonly string[]) {
    super(`같은 달 출금이 이미 있어 보내지 않았습니다. ${twins.join(', ')}`)
  }
}

/** A registered withdrawal. `known`: numbers of the member's earlier ones on that day. */
export interface Sent extends WithdrawalOrder {
  messageNo: string
  known: readonly string[]
}

/**
 * Orders one withdrawal. Rejects with `DuplicateWithdrawalError` if the member has others in that month, or since the `failed` one
 * that it repeats, unless the user has `seen` all of them and wants one more.
 */
export async function withdraw(
  order: WithdrawalOrder,
  seen: readonly string[] = [],
  failed: CmsWithdrawal | null = null,
): Promise<Sent> {
  const { memberId, withdrawDate, reqAmt } = order
  if (reqAmt > MAX_WON) throw new RefusedPayload(AMOUNT_TOO_HIGH)
  const reading = failed ? withdrawalsSince(failed, withdrawDate) : withdrawalsOfMonth(withdrawDate)
  const listed = await reading.catch((error) => {
    throw Object.assign(error, { isUnsent: true })
  })
  const twins = twinsOf(memberId, failed ? '' : withdrawDate.slice(0, 7), listed)
  if (twins.some((one) => !seen.includes(one))) throw new DuplicateWithdrawalError(twins)

  const day = toBankDate(withdrawDate)
  // Numbers are unique only within a day.
  const known = listed
    .filter((one) => one.member_id === memberId && one.withdraw_date === day)
    .map(({ message_no }) => message_no)
  const deleteNote = saveNote({ memberId, withdrawDate, reqAmt, known })
  const send = async () =>
    (await ask('POST /thebill/registerWithdrawal', { ...order, withdrawDate: day }, silent)).data.messageNo
  try {
    let messageNo = await send()
    // The result is that of an earlier order, which the user has seen. This one is still to be sent.
    if (known.includes(messageNo)) messageNo = await send()
    deleteUnknown(order)
    return { ...order, messageNo, known }
  } catch (error) {
    if (!isOutcomeUnknown(error)) deleteNote()
    throw error
  }
}

/** How often duplicates are searched: another computer may still be sending while the first ones are cancelled. */
const ROUNDS = 3

/**
 * Cancels equal withdrawals that another computer has sent in the same moment, all but the first, whichever computer does it.
 * Returns the members' other withdrawals of the month, between which only users can choose.
 */
export async function cancelDuplicates(sent: readonly Sent[]): Promise<CmsWithdrawal[]> {
  const months = [...new Set(sent.map(({ withdrawDate }) => withdrawDate.slice(0, 7)))]
  const ids = new Set(sent.map(({ memberId }) => memberId))
  try {
    for (let round = 0; ; round++) {
      const listed = (await Promise.all(months.map((month) => withdrawalsOfMonth(`${month}-01`)))).flat()
      const surplus = sent.flatMap(({ memberId, withdrawDate, reqAmt, known }) =>
        listed
          .filter((one) => one.member_id === memberId && one.withdraw_date === toBankDate(withdrawDate))
          .filter((one) => Number(one.req_amt) === reqAmt && isDue(one) && !known.includes(one.message_no))
          .sort((one, other) => (one.message_no < other.message_no ? -1 : 1))
          .slice(1),
      )
      if (!surplus.length || round === ROUNDS)
        return doublesIn(listed).filter(({ member_id }) => ids.has(member_id))
      for (const { withdraw_date: withdrawDate, message_no: messageNo } of surplus) {
        await ask('DELETE /thebill/deleteWithdrawal', { withdrawDate, messageNo }, silent).catch(() => {})
      }
    }
  } catch (error) {
    console.error('출금 등록 확인 실패:', (error as Error).message)
    return []
  }
}

/** Withdrawals of members who have several in one month. */
export function doublesIn(listed: readonly CmsWithdrawal[]): CmsWithdrawal[] {
  const months = groupBy(
    listed.filter(isDue),
    ({ member_id, withdraw_date }) => `${member_id} ${withdraw_date.slice(0, 6)}`,
  )
  // If all are completed, none can be cancelled.
  return [...months.values()]
    .filter((all) => all.length > 1 && all.some(({ status }) => Number(status) === 0))
    .flat()
}
