import type { RentalListRow } from '@bridge/server'
import { $dialog, ask, reportRun, runEach, todayInKorea, whileBusy } from '@/core'
import { addDays, dayOf, periodEnd } from '@/core/days'
import { moveEnd } from '../stored-end'
import ExtendSelection from './ExtendSelection.vue'
import { wholeRange } from './rental-lists'
import type { RentalListState } from './useRentalList'

/** A rental that ends so many days from now is extended with those that have ended. */
const SOON_DAYS = 3

/** The same day of the next month; one that the month does not have runs on into the month after. */
export const nextEnd = (end: string): string => addDays(periodEnd(end, 1), 1)

const endsSoon = ({ rental_end }: RentalListRow, today: string) =>
  !rental_end || dayOf(rental_end) <= addDays(today, SOON_DAYS)

/** Delivery states of what is no longer with the patient: collected, cancelled. */
const OVER = [4, 6]
/** The rental goes on, and its time has ended or will within days. */
export const isDue = (row: RentalListRow, today: string): boolean =>
  !row.rental_status &&
  !OVER.includes(Number(row.delivery_status)) &&
  Boolean(row.rental_end) &&
  endsSoon(row, today)

/** One month more than the user has seen. */
const extendByMonth = ({ num, rental_end }: RentalListRow) =>
  moveEnd(num, dayOf(rental_end), () =>
    ask('POST /extendRental', { rental_id: num, extend_months: 1 }, { silent: true }),
  )

/** Asks which rentals of a list are extended by a month, and extends them; true when something was sent. */
export async function extendRentals(list: RentalListState, label: string): Promise<boolean> {
  const today = todayInKorea()
  const ending = await list.readByEnd((row) => endsSoon(row, today))
  const due = ending.filter((row) => isDue(row, today))
  const { start, end } = wholeRange(list.range, today)
  const range = `조회 기간 ${start} ~ ${end}의 대여에서 찾았습니다.`
  if (!due.length) {
    const text = `대여 종료일이 지났거나 ${SOON_DAYS}일 이내인 ${label} 대여가 없습니다.\n${range}`
    await $dialog.alert('info', '연장 대상 없음', text)
    return false
  }
  const chosen = await $dialog.form<RentalListRow[]>(
    ExtendSelection,
    { rentals: due, range },
    { title: `${label} 일괄 연장`, ok: '일괄 연장 실행', cancel: '취소', width: '950px' },
  )
  if (!chosen) return false
  const outcome = await whileBusy(
    '일괄 연장 처리 중...',
    `총 ${chosen.length}건의 대여를 연장하고 있습니다.`,
    () => runEach(chosen, { name: ({ name }) => name ?? '-', send: extendByMonth, fault: '연장 실패' }),
  )
  await reportRun(outcome, {
    title: '일괄 연장 완료',
    summary: `성공: ${outcome.done}건`,
    unit: '건',
    failed: { title: '일괄 연장 실패', summary: '연장된 대여가 없습니다.' },
  })
  return true
}
