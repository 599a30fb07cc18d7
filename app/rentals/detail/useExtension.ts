/*
 * Takes the payment for a rental extension, then stores the new end and the history entry, which
 * can fail separately. If only the entry fails, the payment stays pending and has to be stored
 * before another extension starts. Work runs through `order.runExclusive`, so an extension and a
 * save do not overlap. After each attempt the order and history are loaded again, and the report
 * warns if a colleague extended from the same day meanwhile.
 */
import { reactive, toRef } from 'vue'
import type { RentalHistoryEntry } from '@bridge/server'
import {
  $dialog,
  $format,
  dialogInfoBox,
  dialogLabelValueBox,
  dialogParagraph,
  escapeHtml,
  failureReason,
  isOutcomeUnknown,
  isReported,
  showFailure,
} from '@/core'
import { addDays, dayOf } from '@/core/text/days'
import { fieldsOf, type OrderEditor } from '@/orders/detail'
import { nextEnd } from '../list/extend-rentals'
import {
  extendedTo,
  extension,
  extensionError,
  extensionMemo,
  rentalPayment,
  type Payment,
} from './extension'
import type { PaidExtension } from './ExtensionPayment.vue'
import { amountOf, extendedFrom } from './periods'
import { rentalChange } from './rental-change'
import { askForPayment, type RentalHistory } from './useRentalHistory'

const MONTH_DAYS = 30
const MAX_DAYS = 3650

/** Extends a rental and records the payment. An unfinished extension is completed before the next one, also after a restart. */
export function useExtension(order: OrderEditor, history: RentalHistory) {
  const state = reactive({
    /** Payment of an unfinished extension. */
    missing: null as Payment | null,
    extend,
    recordMissing,
  })
  // The kept extension is the source of truth, and `state.missing` only mirrors it for the page.
  // Call this after each step that may add or finish one.
  async function readPending() {
    const pending = await extension.pending(order.id)
    state.missing = pending?.payment ?? null
    return pending
  }
  void readPending()

  /** Reloads the rental. Returns whether its end is `end`, which then replaces another typed end. */
  async function reload(end: string): Promise<boolean> {
    // Both are needed: the order for the end, the history for the entries that `report` compares.
    await Promise.all([order.load(), history.load()])
    const isMoved = dayOf(order.stored.rental_end) === end
    if (isMoved) order.fields.rental_end = end
    return isMoved
  }

  const warn = (title: string, text: string) => $dialog.alert('warning', title, text)

  /** Returns whether the extension and its payment are stored. */
  function extend(typed: number | null): Promise<boolean | undefined> {
    return order.runExclusive(async () => {
      // Read again instead of trusting `state.missing`, whose first read may not have finished.
      const earlier = await readPending()
      if (earlier) {
        const text = `지난 연장의 결제(${describePayment(earlier.payment)})를 이력에 저장했습니다. 더 연장하려면 다시 눌러주세요.`
        // Completing the earlier payment uses up this call. Extending as well would move the end
        // by days the user may not expect.
        if (await resume()) await $dialog.alert('info', '이번에는 연장하지 않았습니다', text)
        return false
      }
      const fault = extensionError(order.stored)
      if (fault) return void (await warn('연장 불가', fault))
      // No typed number means 30 days, so 2026-01-31 becomes 2026-03-02.
      const days = typed ?? MONTH_DAYS
      if (days < 1) return void (await warn('입력 오류', '1 이상의 숫자를 입력해주세요.'))
      if (days > MAX_DAYS) return void (await warn('입력 오류', `${MAX_DAYS}일까지 연장할 수 있습니다.`))
      if (!order.fields.rental_end) {
        const text = '대여 종료일이 설정되어 있지 않습니다. 먼저 대여 종료일을 설정해주세요.'
        return void (await warn('대여 종료일 없음', text))
      }
      const period = days === MONTH_DAYS ? '1개월(30일)' : `${days}일`
      // `seen` is the end last read from the server and reveals a colleague's change. `end` counts
      // from the end on the page, which may be typed and unsaved.
      const readEnds = () => ({
        seen: dayOf(order.stored.rental_end),
        end: addDays(order.fields.rental_end, days),
      })
      const ends = reactive(readEnds())
      // A ref into `ends`, so the open form shows the corrected end after a failed attempt.
      const shown = reactive({ period, end: toRef(ends, 'end') })
      // Taken before the form opens. Entries that appear from then on, including this user's own,
      // count as new.
      const known = new Set(history.entries.map(({ num }) => num))
      const paid = await askForPayment(shown, async (paid) => {
        const isStored = await store(paid, { period, ...ends })
        // A colleague has extended the rental first, and the user was told: the next try starts from the new end.
        if (!isStored) Object.assign(ends, readEnds())
        return isStored
      })
      // The form also closes when only the payment entry is missing, so a result alone does not
      // prove success.
      if (!paid || state.missing) return false
      await report(paid, period, ends.end, known)
      return true
    })
  }

  /** Returns false if nothing was stored. `state.missing` is the payment if only that could not be stored. */
  async function store(
    { type, amount }: PaidExtension,
    { period, seen, end }: { period: string; seen: string; end: string },
  ): Promise<boolean> {
    const { id, stored, fields } = order
    try {
      // `read` holds the values last loaded and `typed` those on the page, so unsaved input can be
      // told apart from the server's state.
      await extension.run(id, {
        orderId: id,
        seen,
        end,
        read: rentalChange(fieldsOf(stored)),
        typed: rentalChange(fields),
        payment: rentalPayment(stored, {
          type: '연장',
          paymentType: type,
          paymentAmount: amount,
          memo: extensionMemo(period, end),
        }),
      })
    } catch (error) {
      // True closes the form. That is also right when only the entry is missing, because the end
      // has moved and paying again in the form would extend twice.
      return (await offerToResume(error)) || state.missing !== null
    }
    return true
  }

  async function report(
    { type, amount }: PaidExtension,
    period: string,
    end: string,
    known: ReadonlySet<number>,
  ) {
    await reload(end)
    const facts: [string, string][] = [
      ['결제 수단:', type],
      ['결제 금액:', $format.won(amount)],
      ['연장 기간:', period],
      ['연장 후 종료일:', end],
    ]
    const html = dialogLabelValueBox(facts)
    await $dialog.alert('success', '결제 및 연장 완료', undefined, { html })
    // The start day is derived from the memo, so extensions of different length can be matched: 30
    // days to 2026-03-02 and 10 days to 2026-02-10 both start from 2026-01-31.
    const from = extendedFrom(extensionMemo(period, end))
    // The bulk extension adds a calendar month instead of 30 days.
    const isFromSameDay = ({ memo }: RentalHistoryEntry) =>
      extendedFrom(memo) === from || extendedTo(memo) === nextEnd(from)
    const doubled = history.entries.filter((entry) => !known.has(entry.num) && isFromSameDay(entry))
    // One match is this user's own entry, so a duplicate needs at least two.
    if (doubled.length > 1) await reportDuplicates(doubled)
  }

  /** Two users extended from the same day at the same moment. Only one new end is stored, but both entries. */
  async function reportDuplicates(entries: readonly RentalHistoryEntry[]) {
    // Each row reads like "카드 50,000원 · 10일 (2026-02-10까지)". It is escaped because it is placed
    // into HTML.
    const payments = entries.map((entry) => {
      const { payment_type, memo } = entry
      const paid = payment_type ? `${payment_type} ${$format.won(amountOf(entry))}` : '결제 없음'
      const period = /종료일이 (.+) 연장되어/.exec(memo ?? '')?.[1]
      return escapeHtml(`${paid} · ${period} (${extendedTo(memo)}까지)`)
    })
    // Entries without a payment type do not count, so a paid and an unpaid extension are reported
    // as a double extension only.
    const isPaidTwice = entries.filter(({ payment_type }) => payment_type).length > 1
    const title = isPaidTwice ? '같은 기간의 결제가 두 번 저장되었습니다' : '같은 기간이 두 번 연장되었습니다'
    const html =
      dialogParagraph('다른 사용자가 동시에 연장했습니다. 대여 종료일은 한 번만 연장되었습니다.') +
      dialogInfoBox([...payments, `저장된 대여 종료일: <b>${dayOf(order.stored.rental_end)}</b>`], 'warn') +
      dialogParagraph('잘못 저장된 내역은 대여 이력에서 삭제해주세요.')
    await $dialog.alert('warning', title, undefined, { html })
  }

  /** Reports the error. If only the payment is missing, offers to store it now or later. */
  async function offerToResume(error: unknown): Promise<boolean> {
    const pending = await readPending()
    // Reloading comes before any message, so the caller can compute the next end from current
    // values once this returns.
    const isMoved = await reload(pending?.end ?? '')
    if (!pending) await showFailure(error, '결제 오류', '결제 처리 중 오류가 발생했습니다.')
    // Without a pending payment nothing can be resumed, and the form may stay open for another
    // try.
    if (!pending || isReported(error)) return false
    // With an unknown outcome the entry may exist already, so the text must not claim that it was
    // not stored.
    const isUnknown = isOutcomeUnknown(error)
    const end = isUnknown ? '저장되었는지 알 수 없습니다' : '저장되지 않았습니다'
    const moved = `대여 종료일은 변경되었지만 결제 이력이 ${end}.`
    const answer = await $dialog.confirm({
      kind: isUnknown ? 'warning' : 'error',
      title: isUnknown ? '처리 결과를 확인해주세요' : '결제 오류',
      html:
        (isMoved ? dialogParagraph(moved) : '') +
        dialogLabelValueBox([['결제', describePayment(pending.payment)]]) +
        dialogParagraph(escapeHtml(failureReason(error, ''))),
      ok: '결제 이력 다시 저장',
      cancel: '나중에',
    })
    // If this attempt fails too, `resume` comes back here, and the question repeats until it
    // succeeds or the user leaves it for later.
    return answer === 'ok' && resume()
  }
  async function resume(): Promise<boolean> {
    try {
      const ended = await extension.resume(order.id)
      // Clears `state.missing` before the reload, so the page stops showing the payment as
      // missing.
      await readPending()
      if (ended) await reload(ended.end)
      return true
    } catch (error) {
      return offerToResume(error)
    }
  }
  // For a call from the page. `extend` uses `resume` directly because it is already inside the
  // exclusive run.
  function recordMissing(): Promise<boolean | undefined> {
    return order.runExclusive(resume)
  }

  return state
}

export const describePayment = ({ paymentType, paymentAmount }: Payment): string =>
  `${paymentType} ${$format.won(paymentAmount)}`
