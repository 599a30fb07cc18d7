/*
 * Looks again at an order after a late write and compares its stored end with what the write asked
 * for. An extension is measured by `isOverrun` and passed to `confirmOverruns`. Any other write
 * matters only while its end is still the stored one: the rental history then tells whether a
 * longer extension was replaced, and the user may put it back.
 */
import {
  $dialog,
  $format,
  ask,
  dialogInfoBox,
  dialogParagraph,
  escapeHtml,
  overwrite,
  showFailure,
  type LateWrite,
} from '@/core'
import { dayOf } from '@/core/text/days'
import { extendedTo } from '../detail/extension'
import { confirmOverruns, isOverrun } from './extend-rentals'

const silent = { silent: true }

/**
 * Checks whether a late request has extended a rental twice, or replaced its end by an older one. Returns whether the user was
 * asked.
 */
export async function checkLateEnd(write: Exclude<LateWrite, { kind: 'entries' }>): Promise<boolean> {
  const { orderId: id } = write
  const { order } = await ask('GET /orderDetail/:id', { id }, silent)
  const [name, stored] = [order.name ?? '-', dayOf(order.rental_end)]
  if (write.kind === 'extension') {
    const overrun = { id, name, from: write.from, to: stored }
    if (!isOverrun(overrun)) return false
    await confirmOverruns([overrun])
    return true
  }
  // The end has become a different one than this write asked for, so it replaces no extension now.
  if (stored !== write.end) return false
  const { data } = await ask('GET /getRentalHistory/:orderId', { orderId: id }, silent)
  const sentOn = dayOf(new Date(write.at).toISOString())
  const extensions = data.filter(
    ({ type, date, created_at, memo }) =>
      type === '연장' && dayOf(date || created_at) >= sentOn && extendedTo(memo),
  )
  // Days written as year-month-day sort as text, so the last one is the latest. Without extensions
  // `at(-1)` gives undefined.
  const newest = extensions
    .map(({ memo }) => extendedTo(memo))
    .sort()
    .at(-1)
  if (!newest || newest <= stored) return false
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '연장된 대여 종료일이 이전 날짜로 바뀌었습니다',
    html:
      dialogParagraph('응답이 없던 요청이 나중에 처리되었거나, 다른 사용자가 종료일을 바꾸었습니다.') +
      dialogInfoBox(
        [
          `${escapeHtml(name)} (주문번호 ${id})`,
          `저장된 대여 종료일: <b>${stored}</b>`,
          ...extensions.map(({ payment_type, payment_amount, memo }) =>
            escapeHtml(
              [payment_type, payment_amount && $format.won(payment_amount), memo].filter(Boolean).join(' · '),
            ),
          ),
        ],
        'warn',
      ),
    ok: `${newest}로 변경`,
    cancel: '그대로 두기',
    focus: 'cancel',
  })
  // Declining also returns true, because the result tells whether the user was asked, not whether
  // the end was changed.
  if (answer !== 'ok') return true
  try {
    // The end may have moved while the dialog was open. It is overwritten only if it is still the
    // one that the user was shown.
    const { order: now } = await ask('GET /orderDetail/:id', { id }, silent)
    if (dayOf(now.rental_end) === stored)
      await ask('POST /updateRental/:orderId', { orderId: id, rental_end: newest }, overwrite)
  } catch (error) {
    await showFailure(error, '대여 종료일을 바로잡지 못했습니다.')
  }
  return true
}
