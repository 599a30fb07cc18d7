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

/** The payment of a virtual account that was sent to the customer. */
type SentPayment =
  | { on: 'POST /savePaymentHistory'; payment: Input<'POST /savePaymentHistory'> }
  | { on: 'POST /saveRentalHistory'; payment: Input<'POST /saveRentalHistory'> }

const job = resumableJob<SentPayment>('accountPayment', [
  // A job whose first step is refused is discarded. This payment must stay: the customer has the account.
  async () => {},
  async ({ on, payment }) => void (await ask(on, payment as never, { silent: true })),
])
/** `resume-jobs.ts` resumes it at the next start. */
export { job as accountPayment }

/** After a failure the user can try again. False: the payment stays pending. */
async function store(id: string, work: () => Promise<unknown>): Promise<boolean> {
  for (;;) {
    try {
      await work()
      return true
    } catch (error) {
      const pending = job.pending(id)
      if (!pending || isReported(error)) return !pending
      const end = isOutcomeUnknown(error) ? '저장되었는지 알 수 없습니다' : '저장되지 않았습니다'
      const answer = await $dialog.confirm({
        kind: 'error',
        title: '결제 이력 저장 실패',
        text: `가상계좌(${$format.won(pending.payment.paymentAmount)})는 발송되었지만 결제 이력에 ${end}.\n${failureReason(error, '')}`,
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

/** Stores the pending payments of an order. Returns whether there were any. */
export async function storePendingPayments(orderId: number): Promise<boolean> {
  const pending = job.pendingIds().filter((id) => Number.parseInt(id) === orderId)
  for (const id of pending) {
    if (await store(id, () => job.resume(id)))
      $toast.success('결제 이력 저장', '앞서 발송한 가상계좌를 결제 이력에 저장했습니다.')
  }
  return pending.length > 0
}
