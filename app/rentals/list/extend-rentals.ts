import type { RentalListRow } from '@bridge/server'
import {
  $dialog,
  ask,
  dialogInfoBox,
  dialogParagraph,
  escapeHtml,
  overwrite,
  RefusedPayload,
  reportRun,
  runEach,
  showFailure,
  todayInKorea,
  withBusyDialog,
} from '@/core'
import { addDays, dayOf, daysBetween, periodEnd } from '@/core/text/days'
import { extendedTo } from '../detail/extension'
import ExtendSelection from './ExtendSelection.vue'
import { extensionRange } from './rental-lists'
import type { RentalListState } from './useRentalList'

/** Rentals that end within this many days are extended, too. */
const SOON_DAYS = 3

/** "2026-01-15" → "2026-02-15", but "2026-01-31" → "2026-03-03". */
export const nextEnd = (end: string): string => addDays(periodEnd(end, 1), 1)

/** Delivery states without a device at the patient: collected, cancelled. */
const RETURNED = [4, 6]
/** The rental is active, and has ended or will end soon. */
export const isDue = (row: RentalListRow, today: string): boolean =>
  !row.rental_status &&
  !RETURNED.includes(Number(row.delivery_status)) &&
  Boolean(row.rental_end) &&
  dayOf(row.rental_end) <= addDays(today, SOON_DAYS)

const silent = { silent: true }
const readEnd = async (id: number) =>
  dayOf((await ask('GET /orderDetail/:id', { id }, silent)).order.rental_end)

/** A month, plus days that a colleague may add at the same moment. Two months are always longer. */
const MAX_STEP_DAYS = 55
/** A rental whose end may have moved too far. */
interface Overrun {
  id: number
  name: string
  from: string
  to: string
}
export const isOverrun = ({ from, to }: Overrun): boolean => daysBetween(from, to) > MAX_STEP_DAYS

/**
 * Extends a rental by a month from the end that the user has seen. The request has no date, only a number of months: the end
 * moves twice if a colleague extends at the same moment, or if an earlier request is executed late. Returns such an overrun.
 */
async function extendByMonth({ num: id, name, rental_end }: RentalListRow): Promise<Overrun | null> {
  const from = await readEnd(id)
  if (from !== dayOf(rental_end)) {
    const text = `대여 종료일이 이미 ${from || '없음'}(으)로 바뀌어 연장하지 않았습니다.`
    throw new RefusedPayload(text)
  }
  const extend = async () => {
    await ask('POST /extendRental', { rental_id: id, extend_months: 1 }, silent)
    return readEnd(id).catch(() => null)
  }
  let to = await extend()
  // The result is that of an earlier request, which the user has seen. This one is still to be sent.
  if (to === from) to = await extend()
  const overrun = { id, name: name ?? '-', from, to: to ?? '' }
  return isOverrun(overrun) ? overrun : null
}

/** Keeps one history entry of the extensions after `from`. Deletes the newest first, and none with a payment. */
async function removeSurplusEntries({ id, from }: Overrun): Promise<void> {
  const { data } = await ask('GET /getRentalHistory/:orderId', { orderId: id }, silent)
  const entries = data.filter((entry) => entry.type === '연장' && extendedTo(entry.memo) > from)
  const unpaid = entries.filter((entry) => !entry.payment_type).sort((one, other) => other.num - one.num)
  for (const { num } of unpaid.slice(0, Math.max(0, entries.length - 1)))
    await ask('DELETE /deleteRentalHistory/:num', { num }, silent)
}

/** Offers to correct the ends. An end that has changed meanwhile stays. */
async function confirmOverruns(overruns: readonly Overrun[]): Promise<void> {
  if (!overruns.length) return
  const lines = overruns.map(({ name, from, to }) => `${escapeHtml(name)}: ${from} → <b>${to}</b>`)
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '한 달보다 더 연장된 대여가 있습니다',
    html:
      dialogParagraph('다른 사용자가 동시에 연장했거나, 앞서 보낸 연장이 늦게 처리되었습니다.') +
      dialogInfoBox(lines, 'warn'),
    ok: '한 달만 연장',
    cancel: '그대로 두기',
    focus: 'cancel',
  })
  if (answer !== 'ok') return
  try {
    for (const overrun of overruns) {
      const { id, from, to } = overrun
      if ((await readEnd(id)) !== to) continue
      await ask('POST /updateRental/:orderId', { orderId: id, rental_end: nextEnd(from) }, overwrite)
      await removeSurplusEntries(overrun)
    }
  } catch (error) {
    await showFailure(error, '대여 종료일을 바로잡지 못했습니다.')
  }
}

/** Asks which rentals of a list to extend by a month, and extends them. Returns whether anything was sent. */
export async function extendRentals(list: RentalListState, label: string): Promise<boolean> {
  const today = todayInKorea()
  const due = (await list.readByEnd()).filter((row) => isDue(row, today))
  const { start, end } = extensionRange(list.range, today)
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
  const overruns: Overrun[] = []
  const extend = async (rental: RentalListRow) => {
    const overrun = await extendByMonth(rental)
    if (overrun) overruns.push(overrun)
  }
  const outcome = await withBusyDialog(
    '일괄 연장 처리 중...',
    `총 ${chosen.length}건의 대여를 연장하고 있습니다.`,
    () => runEach(chosen, { name: ({ name }) => name ?? '-', send: extend, fault: '연장 실패' }),
  )
  await confirmOverruns(overruns)
  await reportRun(outcome, {
    title: '일괄 연장 완료',
    summary: `성공: ${outcome.done}건`,
    unit: '건',
    failed: { title: '일괄 연장 실패', summary: '연장된 대여가 없습니다.' },
  })
  return true
}
