import { computed, reactive, toRefs, watch } from 'vue'
import type { RentalHistoryEntry } from '@bridge/server'
import { $dialog, $format, ask, RefusedPayload, showFailure } from '@/core'
import { dayOf } from '@/core/text/days'
import type { OrderEditor } from '@/orders/detail'
import {
  accountMemo,
  isOfSentAccount,
  rentalAccountPayments,
  storeSentPayment,
  usePaymentList,
  type AccountSentForOrder,
} from '@/payments'
import { extendedTo, rentalPayment } from './extension'
import ExtensionPayment, { type PaidExtension } from './ExtensionPayment.vue'
import { amountOf, momentOf, rentalPeriods, type RentalPeriod } from './periods'

export const askForPayment = (
  props: { period: string; end?: string },
  store: (paid: PaidExtension) => Promise<boolean>,
) =>
  $dialog.form<PaidExtension>(ExtensionPayment, props, {
    title: '대여 연장 결제',
    ok: '결제하기',
    cancel: '취소',
    width: '500px',
    focus: 'first',
    store,
  })

/** The history of a rental, and its numbered periods. */
export function useRentalHistory(order: OrderEditor) {
  const silent = { silent: true }
  const list = usePaymentList<RentalHistoryEntry>({
    title: '대여 이력',
    customer: () => order.fields,
    idOf: ({ num }) => num,
    read: async (request) =>
      (await ask('GET /getRentalHistory/:orderId', { orderId: order.id }, request)).data,
    accountPaymentsOf: rentalAccountPayments,
    saveMemo: (num, text, request) =>
      ask('PUT /updateRentalHistoryMemo/:num', { num, memo: text || null }, request),
    reportMemoFailure: (error) => showFailure(error, '메모 저장 중 오류가 발생했습니다.'),
  })
  const { accounts, load } = list
  const state = reactive({
    ...toRefs(list),
    periods: computed((): RentalPeriod[] => {
      const { rental_start, rental_end } = order.stored
      const rental = { start: dayOf(rental_start), end: dayOf(rental_end) }
      return rentalPeriods(state.entries, rental, accounts.all)
    }),
    recordAccount,
    setStatus,
    remove,
    pay,
  })

  // Every change of the order can add an entry.
  watch(() => order.stored, list.reload, { immediate: true })

  const dateOf = (extension: RentalHistoryEntry) => new Date(momentOf(extension)).toISOString()

  /** Records the pending payment of a virtual account that was sent: for the newest period, or a further one if that has a payment. */
  async function recordAccount(sent: AccountSentForOrder): Promise<void> {
    const [newest] = state.periods
    const unpaid = newest?.payment ? null : newest?.extension
    const payment = rentalPayment(order.stored, {
      type: unpaid ? '결제' : '연장',
      paymentType: '가상계좌',
      paymentAmount: sent.paymentAmount,
      memo: accountMemo('가상계좌 발송', sent.vano, sent.bank),
      date: unpaid ? dateOf(unpaid) : undefined,
    })
    const on = 'POST /saveRentalHistory'
    if (!(await storeSentPayment({ on, payment: { orderId: order.id, ...payment } }))) return
    await accounts.identify(sent)
  }

  /** Adds the payment of an extension without one, such as a bulk extension. Its date assigns it to that period. */
  async function pay(number: number): Promise<void> {
    const { extension, start, end } = periodOf(number) ?? {}
    if (!extension) return
    async function store({ type, amount }: PaidExtension): Promise<boolean> {
      try {
        await load()
        // A colleague has stored one meanwhile.
        if (state.periods.find((period) => period.extension?.num === extension!.num)?.payment)
          throw new RefusedPayload('이 기간의 결제가 이미 저장되어 있습니다.')
        const payment = rentalPayment(order.stored, {
          type: '결제',
          paymentType: type,
          paymentAmount: amount,
          memo: '',
          date: dateOf(extension!),
        })
        await ask('POST /saveRentalHistory', { orderId: order.id, ...payment }, silent)
        await load()
        return true
      } catch (error) {
        await showFailure(error, '결제 오류', '결제를 저장하지 못했습니다.')
        return false
      }
    }
    await askForPayment({ period: $format.period(start, end), end: extendedTo(extension.memo) || end }, store)
  }

  const periodOf = (number: number) => state.periods.find((period) => period.number === number)

  async function setStatus(number: number, payment_status: string): Promise<boolean> {
    const num = periodOf(number)?.payment?.num
    if (!num) return false
    try {
      await ask('PUT /updateRentalHistoryPaymentStatus/:num', { num, payment_status }, silent)
    } catch (error) {
      await showFailure(error, '입금 처리 업데이트에 실패했습니다.')
      return false
    }
    await load()
    return true
  }

  /** Deletes the period's payment, else its extension, else its newest memo. Left alone, a payment would move to another period. */
  async function remove(number: number): Promise<void> {
    const period = periodOf(number)
    const entry = period?.payment ?? period?.extension ?? period?.memos[0]
    if (!entry) return
    const { type, date, created_at, memo, num, payment_type } = entry
    // The entry of a sent virtual account has the same type, but did not move the rental's end.
    const isMove = type === '연장' && !isOfSentAccount({ memo: memo ?? '' })
    const end = dayOf(order.stored.rental_end)
    const text = [
      '해당 대여 이력을 삭제하시겠습니까?',
      [dayOf(date || created_at), type, memo].filter(Boolean).join(' · '),
      amountOf(entry) && `결제 ${payment_type} ${$format.won(amountOf(entry))}도 함께 삭제됩니다.`,
      isMove && end && `대여 종료일은 ${end}로 남습니다. 필요하면 직접 수정해주세요.`,
    ]
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '삭제 확인',
      text: text.filter(Boolean).join('\n'),
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer !== 'ok') return
    try {
      await ask('DELETE /deleteRentalHistory/:num', { num }, silent)
    } catch (error) {
      await showFailure(error, '대여 이력 삭제 중 오류가 발생했습니다.')
      // A colleague may have deleted it first.
      return load()
    }
    state.entries = state.entries.filter((one) => one.num !== num)
    await $dialog.alert('success', '삭제 완료', '대여 이력이 성공적으로 삭제되었습니다.', {
      brief: true,
    })
  }

  return state
}
export type RentalHistory = ReturnType<typeof useRentalHistory>
