/*
 * Holds the payment method and payment history of one order as reactive state and derives the paid
 * and unpaid amounts. Reading, memos and virtual accounts are left to the shared payment list,
 * whose properties are linked into the state. Cash and card pass through a form, which stores the
 * payment before the method changes; a sent virtual account is stored first, too, and then sets
 * the method. Received and removed payments lead to a reload, while a new status is only patched
 * into the entries. The first load starts on creation and runs on after the state is returned.
 */
import { computed, reactive, toRefs } from 'vue'
import type { OrderPayment } from '@bridge/server'
import {
  $dialog,
  $format,
  $getErrorMessage,
  $toast,
  ask,
  companyKey,
  fingerprintOf,
  isOutcomeUnknown,
  isReported,
  pendingWrites,
  showFailure,
  todayInKorea,
} from '@/core'
import {
  accountMemo,
  askWhetherSame,
  hasAccounts,
  isPaid,
  orderAccountPayments,
  storeSentPayment,
  usePaymentList,
  type AccountSentForOrder,
} from '@/payments'
import { sumOfLines } from '@/core/order/line'
import { dayOf } from '@/core/text/days'
import { isClaimKind } from '../../shared/order-kind'
import type { OrderEditor } from '../record/order-editor'
import PaymentForm, { type ReceivedPayment } from './PaymentForm.vue'

/**
 * The memo is among the facts although `contentOf` ignores it: it may be what tells two equal
 * payments apart for the user.
 */
const factsOf = ({ paymentDate, paymentType, paymentAmount, memo }: OrderPayment) => [
  dayOf(paymentDate),
  paymentType,
  $format.won(paymentAmount),
  memo,
]
/** Equal for payments of one day, method and amount. */
const contentOf = (payment: Pick<OrderPayment, 'paymentDate' | 'paymentType' | 'paymentAmount'>) =>
  String([dayOf(payment.paymentDate), payment.paymentType, Number(payment.paymentAmount)])

/** The payment method and the payments of an order. */
export function usePayments(order: OrderEditor) {
  const options = { silent: true }
  const list = usePaymentList<OrderPayment>({
    title: '결제 이력',
    customer: () => order.fields,
    idOf: ({ id }) => id,
    read: async (request) =>
      (await ask('GET /getPaymentHistory/:orderId', { orderId: order.id }, request)).data,
    accountPaymentsOf: orderAccountPayments,
    saveMemo: (id, memo, request) => ask('POST /updatePaymentMemo/:id', { id, memo }, request),
    reportMemoFailure: (error) => showFailure(error, '메모 저장 실패', '메모를 저장하지 못했습니다.'),
  })
  const { accounts, load } = list
  // `toRefs` keeps both sides linked: a reload of the list updates the totals here, and assigning
  // `state.entries` changes the list. `method` is a copy taken once, so the order should be loaded
  // before.
  const state = reactive({
    ...toRefs(list),
    /** As stored on the server. */
    method: order.stored.payment || '현금',
    isChanging: false,
    paid: computed((): number =>
      state.entries
        .filter(({ paymentStatus }) => isPaid(paymentStatus))
        .reduce((sum, { paymentAmount }) => sum + (Number(paymentAmount) || 0), 0),
    ),
    unpaid: computed((): number =>
      order.stored.is_canceled ? 0 : Math.max(0, sumOfLines(order.lines).total - state.paid),
    ),
    choose,
    setStatus,
    remove,
    recordAccount,
  })

  // For method changes that follow from a payment rather than from the user's choice. They are
  // logged without a dialog and don't stop the steps after them.
  const logMethodFault = (error: Error) => console.error('결제 수단 업데이트 실패:', error.message)

  // The state and the listeners change only after the server has accepted the method. A failure is
  // passed on to the caller with the old method still in place.
  async function storeMethod(payment: string): Promise<void> {
    await ask('PUT /order/:id/payment', { id: order.id, payment })
    state.method = payment
    order.notify.paymentUpdated(payment)
  }

  /**
   * For cash and card, the user enters the received payment. If the server refuses it, the method still changes. Pressing
   * the current method again records another payment, except for claims.
   */
  async function choose(method: string): Promise<void> {
    const isNew = method !== state.method
    const isReceived = method === '현금' || method === '카드'
    // With "카드" as the method, pressing "카드" again goes on to the form for an order but ends here
    // for a claim. Methods without a form end here, too, if they are already set.
    if (state.isChanging || (!isNew && (!isReceived || isClaimKind(order.kind)))) return
    if (isReceived) {
      const texts = { title: '결제 금액 입력', ok: '저장', cancel: '취소' }
      // Taken before the form opens. Equal payments with other ids are ones that the user can't
      // have seen on opening it.
      const shown = state.entries.map(({ id }) => id)
      const record = (received: ReceivedPayment) => recordReceived(method, received, isNew, shown)
      // A cancelled form also leaves the method unchanged.
      if (!(await $dialog.form<ReceivedPayment>(PaymentForm, { method }, { ...texts, store: record }))) return
    }
    if (!isNew) return
    state.isChanging = true
    try {
      await storeMethod(method)
      const description = `${method}(으)로 결제 수단이 변경되었습니다.`
      $toast.success('결제 수단 변경 완료', description)
    } catch (error) {
      await showFailure(error, '결제 수단 변경 실패', '결제 수단 변경 중 오류가 발생했습니다.')
    } finally {
      state.isChanging = false
    }
  }

  /** Returns whether the form can close. If the outcome is unknown, it stays open: a retry does not store the payment twice. */
  async function recordReceived(
    paymentType: string,
    received: ReceivedPayment,
    isNew: boolean,
    shown: readonly number[],
  ) {
    const title = '결제 이력 저장 실패'
    const on = 'POST /savePaymentHistory'
    // The same object is fingerprinted and sent. An unchanged retry therefore matches its earlier
    // attempt, while an edited amount or date makes it a different payment.
    const payment = { ...received, paymentType, paymentStatus: '납부', orderId: order.id }
    // The user's own payment of an earlier attempt is recognised without a question.
    if (!pendingWrites.getNote(fingerprintOf(companyKey(), on, payment))) {
      // Fetches what others have entered while the form was open; the comparison below would miss
      // it otherwise.
      await load()
      const isSame = (one: OrderPayment) => contentOf(one) === contentOf(payment)
      const found = state.entries.filter((one) => !shown.includes(one.id) && isSame(one))
      const answer = found.length ? await askWhetherSame(found.map(factsOf)) : 'more'
      // "same" closes the form without storing anything, as the money is already recorded. Any
      // other answer but "more" leaves the form open.
      if (answer !== 'more') return answer === 'same'
    }
    try {
      await ask(on, payment, options)
    } catch (error) {
      // The form stays open if there is no new method to go on with, or if the failure was already
      // reported or has an unknown outcome. Just a plain refusal with a new method gets past this,
      // to a warning and then true.
      if (!isNew || isReported(error) || isOutcomeUnknown(error)) {
        await showFailure(error, title, '결제 이력 저장 중 오류가 발생했습니다.')
        return false
      }
      const fallback = '결제 이력 저장 중 오류가 발생했습니다. 결제 수단은 변경되었습니다.'
      await $dialog.alert('warning', title, $getErrorMessage(error, fallback))
    }
    await load()
    return true
  }

  /** Records the pending payment for a virtual account that was sent to the customer. */
  async function recordAccount(sent: AccountSentForOrder): Promise<void> {
    const payment = {
      orderId: order.id,
      paymentType: '가상계좌',
      paymentStatus: '대기',
      paymentDate: todayInKorea(),
      paymentAmount: sent.paymentAmount,
      memo: accountMemo('가상계좌', sent.vano, sent.bank),
    }
    if (!(await storeSentPayment({ on: 'POST /savePaymentHistory', payment }))) return
    // The payment is stored by now, so a failed method change must not keep the account from being
    // identified.
    await storeMethod('가상계좌').catch(logMethodFault)
    await accounts.identify(sent)
  }

  async function setStatus(id: number, paymentStatus: string): Promise<boolean> {
    try {
      await ask('POST /updatePaymentStatus/:id', { id, paymentStatus })
      // A new array with a replaced entry, without a reload. The paid and unpaid amounts follow
      // from it.
      state.entries = state.entries.map((entry) => (entry.id === id ? { ...entry, paymentStatus } : entry))
      return true
    } catch (error) {
      await showFailure(error, '업데이트 실패', '결제 상태 업데이트 중 오류가 발생했습니다.')
      return false
    }
  }

  async function remove(id: number): Promise<void> {
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '결제 이력 삭제',
      text: '해당 결제 이력을 삭제하시겠습니까?',
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer !== 'ok') return
    try {
      await ask('DELETE /deletePaymentHistory/:id', { id })
    } catch (error) {
      await showFailure(error, '삭제 실패', '결제 이력 삭제 중 오류가 발생했습니다.')
      // A colleague may have deleted it first.
      return load()
    }
    // Reloaded before the message, so that the payment is already gone from the list while the
    // dialog is open.
    await load()
    await $dialog.alert('success', '삭제 완료', '결제 이력이 삭제되었습니다.')
  }

  async function start(): Promise<void> {
    // For a claim, the history is read only if virtual accounts are available.
    if (!isClaimKind(order.kind) || hasAccounts()) await load()
    // "현금" is the default, so an order with payments by virtual account only has never had a method set.
    const isOnlyAccounts =
      state.entries.length && state.entries.every((one) => one.paymentType === '가상계좌')
    // With an empty history `isOnlyAccounts` is 0, so an order without payments keeps "현금",
    // although `every` alone would be true for it.
    if (state.method === '현금' && isOnlyAccounts) {
      await storeMethod('가상계좌').catch(logMethodFault)
    }
    await accounts.follow()
  }
  void start()

  return state
}
