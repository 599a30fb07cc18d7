import type { CmsWithdrawal } from '@bridge/server'
import { $format, ask, mayBeCarriedOut, RefusedPayload } from '@/core'
import { monthEnd, monthStart } from '@/core/days'
import { toBankDate, toDashDate } from './bank-days'
import { keepNote, notesBeside } from './sent-notes'

/** What the bank is asked for. */
export interface WithdrawalOrder {
  memberId: string
  memberName: string
  /** "YYYY-MM-DD" */
  withdrawDate: string
  reqAmt: number
  accountDesc: string
}

const silent = { silent: true }

export async function withdrawalsOfMonth(day: string): Promise<CmsWithdrawal[]> {
  const span = { startDate: toBankDate(monthStart(day)), endDate: toBankDate(monthEnd(day)) }
  return (await ask('GET /thebill/getCmsWithdrawals', span, silent)).data ?? []
}

/** Waiting, drawn, or perhaps still drawn: neither failed nor cancelled. */
export const takesMoney = ({ status }: CmsWithdrawal) => [0, 1, 3].includes(Number(status))

/** What else takes money from the member in that month, or may do so, in words. */
function twinsOf({ memberId, withdrawDate }: WithdrawalOrder, listed: readonly CmsWithdrawal[]): string[] {
  const words = (day: string, amount: number, state: string) =>
    `${day} · ${$format.price(amount)}원 · ${state}`
  const isTheirs = (one: CmsWithdrawal) => one.member_id === memberId && takesMoney(one)
  const notes = notesBeside(listed, withdrawDate.slice(0, 7)).filter((note) => note.memberId === memberId)
  return [
    ...listed
      .filter(isTheirs)
      .map((one) =>
        words(
          toDashDate(one.withdraw_date),
          one.req_amt,
          `${one.statusText ?? '등록됨'} (${one.message_no})`,
        ),
      ),
    ...notes.map((note) =>
      words(note.withdrawDate, note.reqAmt, note.isDrawn ? '출금 후 이력 삭제' : '등록 결과를 알 수 없음'),
    ),
  ]
}

/** Nothing was sent: the member would be drawn from twice in a month. */
export class DrawnTwice extends RefusedPayload {
  constructor(readonly twins: readonly string[]) {
    super(`이번 달 출금이 이미 있어 보내지 않았습니다. ${twins.join(', ')}`)
  }
}

/**
 * Asks the bank to draw once, after a look at what there is for the member's month, and answers the number of the order. Rejects
 * with `DrawnTwice` unless the user has seen all of that and wants one more.
 */
export async function withdraw(order: WithdrawalOrder, seen: readonly string[] = []): Promise<string> {
  const listed = await withdrawalsOfMonth(order.withdrawDate).catch((error) => {
    throw Object.assign(error, { isUnsent: true })
  })
  const twins = twinsOf(order, listed)
  if (twins.some((one) => !seen.includes(one))) throw new DrawnTwice(twins)

  const { memberId, withdrawDate, reqAmt } = order
  const day = toBankDate(withdrawDate)
  // Day and number together are a withdrawal's own.
  const known = listed
    .filter((one) => one.member_id === memberId && one.withdraw_date === day)
    .map(({ message_no }) => message_no)
  const forget = keepNote({ memberId, withdrawDate, reqAmt, known })
  const send = async () =>
    (await ask('POST /thebill/registerWithdrawal', { ...order, withdrawDate: day }, silent)).data.messageNo
  try {
    const messageNo = await send()
    // That was the answer to an earlier one, which the user has seen: this one is still to be sent.
    const mine = known.includes(messageNo) ? await send() : messageNo
    forget()
    return mine
  } catch (error) {
    if (!mayBeCarriedOut(error)) forget()
    throw error
  }
}

/** Members from whom several withdrawals are to be drawn in one month: two computers may have asked in the same moment. */
export function doublesIn(listed: readonly CmsWithdrawal[]): CmsWithdrawal[] {
  const months = new Map<string, CmsWithdrawal[]>()
  for (const one of listed.filter(takesMoney)) {
    const key = `${one.member_id} ${one.withdraw_date.slice(0, 6)}`
    months.set(key, [...(months.get(key) ?? []), one])
  }
  // What has been drawn already can no longer be chosen between.
  return [...months.values()]
    .filter((all) => all.length > 1 && all.some(({ status }) => Number(status) === 0))
    .flat()
}
