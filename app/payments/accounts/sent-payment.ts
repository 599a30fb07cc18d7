import type { Input } from '@bridge/server'
import {
  $dialog,
  $format,
  $toast,
  ask,
  failureReason,
  isOutcomeUnknown,
  isReported,
  resumableJob,
} from '@/core'

/** The payment that waits for the money of an account that was sent. */
type SentPayment =
  | { on: 'POST /savePaymentHistory'; payment: Input<'POST /savePaymentHistory'> }
  | { on: 'POST /saveRentalHistory'; payment: Input<'POST /saveRentalHistory'> }

const job = resumableJob<SentPayment>('accountPayment', [
  // The account is out. A refused first step would discard the payment.
  async () => {},
  async ({ on, payment }) => void (await ask(on, payment as never, { silent: true })),
])
/** For the next start of the program. */
export { job as accountPayment }

/** Stores it; where that fails, the user is offered another try. False: it is left for later. */
async function store(id: string, work: () => Promise<unknown>): Promise<boolean> {
  for (;;) {
    try {
      await work()
      return true
    } catch (error) {
      const left = job.pending(id)
      if (!left || isReported(error)) return !left
      const end = isOutcomeUnknown(error) ? '저장되었는지 알 수 없습니다' : '저장되지 않았습니다'
      const answer = await $dialog.confirm({
        kind: 'error',
        title: '결제 이력 저장 실패',
        text: `가상계좌(${$format.price(left.payment.paymentAmount)}원)는 발송되었지만 결제 이력에 ${end}.\n${failureReason(error, '')}`,
        ok: '다시 저장',
        cancel: '나중에',
      })
      if (answer !== 'ok') return false
      work = () => job.resume(id)
    }
  }
}

export function storeSentPayment(sent: SentPayment): Promise<boolean> {
  const id = `${sent.payment.orderId}-${Date.now()}`
  return store(id, () => job.run(id, sent))
}

/** Stores what an earlier try has left of an order's payments. Answers whether there was anything. */
export async function storeLeftPayments(orderId: number): Promise<boolean> {
  const left = job.pendingIds().filter((id) => Number.parseInt(id) === orderId)
  for (const id of left) {
    if (await store(id, () => job.resume(id)))
      $toast.success('결제 이력 저장', '앞서 발송한 가상계좌를 결제 이력에 저장했습니다.')
  }
  return left.length > 0
}
