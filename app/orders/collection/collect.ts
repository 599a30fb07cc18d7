/*
 * Leads the user through registering a collection and through undoing one, for a whole order or a
 * single device. collectDevices plans the transfers first, then opens the form; the form's store
 * callback settles the plan and registers through registerCollection, which ends the transfers in
 * the background. The two undo functions confirm, send one request and report the result. All
 * three return true only after the server side is done, and refuse handles their failed requests
 * in the same way.
 */
import type { PartialCollection } from '@bridge/server'
import {
  $dialog,
  ask,
  dialogInfoBox,
  dialogLabelValueBox,
  dialogParagraph,
  dialogSmallNote,
  escapeHtml,
  failureReason,
  type HttpError,
  isReported,
  isOutcomeUnknown,
  showFailure,
} from '@/core'
import { isRental } from '@/core/order/line-kinds'
import type { OrderLine } from '@/core/order/line'
import { fetchStaffNames } from '@/core/order/staff'
import {
  type AutoDebitPlan,
  confirmAutoDebitForPartialReturn,
  confirmCollectionCancelWithAutoDebit,
  notifyHeld,
  planAutoDebitTermination,
} from './auto-debit'
import { registerCollection } from './collection-job'
import CollectionForm, { type CollectionChoice } from './CollectionForm.vue'

/** Resumed at the next program start. */
export { collection } from './collection-job'

const options = { silent: true }
const alert = (kind: 'success' | 'error', title: string, html: string) =>
  $dialog.alert(kind, title, undefined, { html })

/** Whether the patient keeps a rented item. */
const hasRemainingRentalLines = (lines: readonly OrderLine[], chosen: readonly OrderLine[]): boolean =>
  lines.some((line) => !chosen.includes(line) && isRental(line) && line.quantity > 0)

/**
 * Exactly one of the two product numbers is filled, depending on where the item comes from. A
 * quantity of 0 is sent as 1.
 */
const returned = ({ item, quantity }: OrderLine) => ({
  product_id: item.from === 'stock' ? null : item.num,
  b_product_id: item.from === 'stock' ? item.num : null,
  return_quantity: quantity || 1,
})

/**
 * An error already shown to the user is not shown twice. An unknown outcome goes to showFailure,
 * because calling it a refusal would claim that nothing happened. Only a definite failure gets the
 * reason and the note.
 */
async function refuse(error: unknown, title: string, text: string, note = ''): Promise<void> {
  if (isReported(error)) return
  if (isOutcomeUnknown(error)) return showFailure(error, title, text)
  const reason = dialogParagraph(escapeHtml(failureReason(error, text)))
  await alert('error', title, note ? reason + dialogSmallNote(note) : reason)
}

/** Registers a collection and ends its transfers; true once it is registered. */
export async function collectDevices(orderId: number, lines: readonly OrderLine[]): Promise<boolean> {
  // Checked before the first request, so an empty order does not bring up the transfer question.
  if (!lines.length) {
    const note = '품목을 먼저 추가한 뒤 다시 시도하세요.'
    const text = dialogParagraph('이 주문서에는 회수할 품목이 없습니다.') + dialogSmallNote(note)
    await alert('error', '회수할 물품이 없습니다', text)
    return false
  }
  // Neither depends on the other, so the staff names load while the user may still be answering
  // the transfer question.
  const [first, staff] = await Promise.all([planAutoDebitTermination(orderId), fetchStaffNames()])
  if (!first.proceed) return false
  // Both are set inside register and read after the form has closed, so they describe the last
  // try.
  let plan: AutoDebitPlan | null = null
  let isEarlier = false
  async function register({ lines: chosen, ...facts }: CollectionChoice): Promise<boolean> {
    // Starts from the first plan on every try. After a failure the user may choose other lines,
    // and an earlier answer must not carry over.
    plan = await confirmAutoDebitForPartialReturn(first, hasRemainingRentalLines(lines, chosen))
    // Returning false leaves the form without a stored result, so the user can change the
    // selection and try again.
    if (!plan) return false
    try {
      const memberIds = plan.members.map(({ memberId }) => memberId)
      // Holds only numbers, since this part is kept with the job. The entered names and reasons
      // are in input, which is used only by the request itself.
      const about = { orderId, memberIds, lines: chosen.map(({ num }) => num) }
      const input = { orderId, ...facts, products: chosen.map(returned) }
      // Resolves at the registration and does not wait for the transfers. True means that an
      // earlier try had already registered these lines and input was not needed or not accepted.
      isEarlier = await registerCollection(about, () => ask('POST /registerReturn', input, options))
      return true
    } catch (error) {
      const note = '입력한 내용을 확인한 뒤 다시 시도하세요.<br>문제가 계속되면 관리자에게 문의하세요.'
      await refuse(error, '회수등록에 실패했습니다', '회수등록 중 오류가 발생했습니다.', note)
      return false
    }
  }
  const facts = await $dialog.form<CollectionChoice>(
    CollectionForm,
    { lines, staff },
    { title: '회수등록', ok: '회수등록', cancel: '취소', width: '900px', focus: 'first', store: register },
  )
  // The form was closed without a registration, so no held transfers are announced.
  if (!facts || !plan) return false
  notifyHeld(plan)
  // The earlier request may have had another date and reason.
  const earlierText = '앞서 보낸 회수등록이 처리되어 있었습니다. 회수일자와 사유를 주문서에서 확인해주세요.'
  // The entered values are shown only if this request was the one stored.
  const stored = isEarlier
    ? dialogParagraph(earlierText)
    : dialogLabelValueBox([
        ['회수일자', facts.returnDate],
        ['담당자', facts.returnManager || '-'],
        ['사유', facts.returnReason || '-'],
      ])
  await alert('success', '회수등록이 완료되었습니다', stored)
  return true
}

const confirmUndo = async (title: string, html: string, ok: string) =>
  (await $dialog.confirm({ kind: 'warning', title, html, ok, cancel: '닫기', focus: 'cancel' })) === 'ok'

/** Restores the whole order to its state before the collection; true on success. */
export async function cancelCollection(orderId: number): Promise<boolean> {
  // Ended transfers are mentioned first, then the undo itself is confirmed. Declining either one
  // leaves the order untouched.
  if (!(await confirmCollectionCancelWithAutoDebit(orderId))) return false
  const html =
    dialogParagraph('주문서를 회수 전 상태로 되돌립니다.') +
    dialogInfoBox([
      '배송 상태 → <b>배송대기</b>',
      '대여 상태 → <b>대여중</b>',
      '품목 수량·산소발생기 배정 → 회수 전으로',
    ]) +
    dialogSmallNote('회수일자·사유·담당자 기록은 지워집니다.')
  if (!(await confirmUndo('회수등록을 취소하시겠습니까?', html, '회수등록 취소'))) return false
  try {
    await ask('POST /cancelReturnRental', { orderId }, options)
  } catch (error) {
    // A conflict is taken to mean that the oxygen device is now in another rental, so only then
    // does the note say to settle that one first. Errors without a response get no note.
    const isElsewhere = (error as HttpError).response?.status === 409
    const note = isElsewhere ? '그 산소발생기의 다른 대여를 먼저 정리한 뒤 다시 시도하세요.' : ''
    await refuse(error, '회수등록을 취소하지 못했습니다', '회수등록 취소 중 오류가 발생했습니다.', note)
    return false
  }
  const text = dialogParagraph('주문서가 <b>대여중</b> 상태로 돌아왔습니다.')
  await alert('success', '회수등록이 취소되었습니다', text)
  return true
}

/**
 * Leaves out blank parts together with their separators: without a kind, "HC-500" and "A1" give
 * "HC-500 · A1". If everything is blank, a general word is used.
 */
export function partialReturnLabel({ productKind, productName, oxyNumber }: PartialCollection): string {
  const name = [productKind, productName].filter(Boolean).join(' ')
  return [name, oxyNumber].filter(Boolean).join(' · ') || '산소발생기'
}

/** Restores one device to its state before the collection; true on success. */
export async function cancelPartialReturn(entry: PartialCollection): Promise<boolean> {
  // Escaped once here, because the same label goes into the HTML of the question and of the
  // success message.
  const device = `<b>${escapeHtml(partialReturnLabel(entry))}</b>`
  const html =
    dialogParagraph(`${device} 한 대만 회수 전으로 되돌립니다.`) +
    dialogInfoBox([
      '품목 수량·산소발생기 배정 → 회수 전으로',
      '주문서의 다른 기기와 배송·대여 상태는 그대로',
    ]) +
    dialogSmallNote('이 기기의 회수일자·사유·담당자 기록과 회수제품점검은 지워집니다.')
  if (!(await confirmUndo('부분 회수를 취소하시겠습니까?', html, '부분 회수 취소'))) return false
  try {
    // Names the single collection entry and not the order, so the other devices keep their state.
    await ask('POST /cancelPartialReturn', { returnNum: entry.num }, options)
  } catch (error) {
    await refuse(error, '부분 회수를 취소하지 못했습니다', '부분 회수 취소 중 오류가 발생했습니다.')
    return false
  }
  await alert(
    'success',
    '부분 회수가 취소되었습니다',
    dialogParagraph(`${device} 이(가) 다시 대여 중으로 돌아왔습니다.`),
  )
  return true
}
