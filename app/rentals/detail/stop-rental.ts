/*
 * Asks the user, sends the stop or its reversal, reports the outcome and loads the order again.
 * Both directions share one path and differ in their texts and request.
 */
import { $dialog, ask, failureReason, isReported } from '@/core'
import { tellRunningTransfers } from '@/core/order/running-transfers'
import type { OrderEditor } from '@/orders/detail'

const silent = { silent: true }

/**
 * `alreadyDone` is matched against the failure reason, so it has to stay equal to the wording used
 * there.
 */
const TEXTS = {
  stop: {
    question: { title: '대여를 중지하시겠습니까?', ok: '중지', danger: true },
    done: '대여 중지 성공',
    failed: '대여 중지 중 오류가 발생했습니다.',
    refused: '대여 중지 불가',
    alreadyDone: '이미 중지된 대여입니다',
  },
  resume: {
    question: { title: '대여 중지를 취소하시겠습니까?', text: '대여가 다시 활성화됩니다.', ok: '활성화' },
    done: '대여 중지 취소 성공',
    failed: '대여 중지 취소 중 오류가 발생했습니다.',
    refused: '대여 중지 취소 불가',
    alreadyDone: '중지된 대여가 아닙니다',
  },
} as const

/** Stops or resumes a rental, and reloads it, also after a failure. */
export async function changeRental(order: OrderEditor, change: keyof typeof TEXTS): Promise<void> {
  const { question, done, failed, refused, alreadyDone } = TEXTS[change]
  const answer = await $dialog.confirm({ kind: 'warning', cancel: '취소', focus: 'cancel', ...question })
  // Closing the question counts as no: nothing is sent or reloaded.
  if (answer !== 'ok') return
  const { id } = order
  const send = () =>
    change === 'stop'
      ? ask('POST /stopRental', { orderId: id }, silent)
      : ask('POST /cancelStopRental/:id', { id, orderId: id }, silent)
  try {
    const { message } = await send()
    // Bank transfers continue after the stop, so the user is told.
    if (change === 'stop') void tellRunningTransfers([id])
    await $dialog.alert('success', done, message ?? '', { closeOnBackdrop: false })
    order.notify.orderUpdated()
  } catch (error) {
    // An error that was already shown is not shown twice. If the rental was already in the wanted
    // state, the title is a mere notice.
    if (!isReported(error)) {
      const reason = failureReason(error, failed)
      await $dialog.alert('warning', reason.includes(alreadyDone) ? '알림' : refused, reason)
    }
  }
  // Reached after success and failure alike, so the page shows the server's status.
  await order.load()
}
