import { $notify, companyKey } from '@/core'
import { readMembers, readWithdrawals } from '../cms-records'
import { toBankDate } from './bank-days'
import { takesMoney } from './records'
import { unlistedNotes } from './sent-notes'
import type { WithdrawalOrder } from './withdraw'

/** Withdrawals that a run has not sent yet. Stored beyond the session, so without names. */
type Unsent = Pick<WithdrawalOrder, 'memberId' | 'withdrawDate'>
const storageKey = () => `cmsUnsent_${companyKey()}`

export function saveUnsent(orders: readonly Unsent[]): void {
  const unsent = orders.map(({ memberId, withdrawDate }) => ({ memberId, withdrawDate }))
  if (unsent.length) localStorage.setItem(storageKey(), JSON.stringify(unsent))
  else localStorage.removeItem(storageKey())
}

/** Names the members whose withdrawals were not sent because the session or the program ended during the run. */
export async function reportUnsent(): Promise<void> {
  const unsent = JSON.parse(localStorage.getItem(storageKey()) ?? '[]') as Unsent[]
  if (!unsent.length) return
  const days = unsent.map(({ withdrawDate }) => toBankDate(withdrawDate)).sort()
  const [members, withdrawals] = await Promise.all([
    readMembers(),
    readWithdrawals({ startDate: days[0], endDate: days.at(-1) }),
  ])
  // The last one may have arrived although the session ended before its response.
  const isSent = ({ memberId, withdrawDate }: Unsent) =>
    unlistedNotes(withdrawals, withdrawDate.slice(0, 7)).some((note) => note.memberId === memberId) ||
    withdrawals.some(
      (one) =>
        one.member_id === memberId && one.withdraw_date === toBankDate(withdrawDate) && takesMoney(one),
    )
  const names = unsent
    .filter((one) => !isSent(one))
    .map(({ memberId }) => {
      const name = members.find(({ member_id }) => member_id === memberId)?.member_name
      return name ? `${name}(${memberId})` : memberId
    })
  saveUnsent([])
  if (!names.length) return
  const text = `등록이 끝나기 전에 로그아웃되거나 프로그램이 종료되어 ${names.length}명의 출금을 보내지 않았습니다: ${names.join(', ')}`
  $notify('warning', '일괄 출금 등록이 중단되었습니다', text, { stays: true })
}
