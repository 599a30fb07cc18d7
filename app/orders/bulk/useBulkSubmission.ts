import { ref } from 'vue'
import {
  $dialog,
  $notify,
  ask,
  escapeHtml,
  failureReason,
  mayBeCarriedOut,
  session,
  type HttpError,
} from '@/core'
import type { StockWarning } from '../shared/order-record'
import { aboutMany, registerNewRecipients } from '../shared/recipient-check'
import { mergeStockWarnings, showStockWarnings } from '../shared/stock-warnings'
import { findStoredOrder, noteStoredOrder } from '../shared/stored-order'
import type { BulkDraft } from './bulk-draft'
import { buildOrderData, recipientsOf } from './bulk-order-body'
import { isSent, validateRow, type BulkOrderRow } from './bulk-row'

const OK = { button: '확인' }
const FAILED = '제출 실패'

/**
 * Sends every row that is not sent yet, one after the other. A row that fails stays and is tried again by the next run;
 * whatever cuts a run off, no order is stored twice.
 */
export function useBulkSubmission(
  rows: BulkOrderRow[],
  draft: BulkDraft,
  on: { changed: () => void; done: () => void },
) {
  const isSubmitting = ref(false)
  const submittedCount = ref(0)
  const failedCount = ref(0)
  const totalToSubmit = ref(0)
  const owner = session.number

  async function submitAll(): Promise<void> {
    if (isSubmitting.value) return
    // From the press on, so that a second one finds the first during the customer checks, too.
    isSubmitting.value = true
    let report: (() => Promise<void>) | undefined
    try {
      report = await run()
    } finally {
      isSubmitting.value = false
    }
    await report?.()
  }

  /** Answers what there is to tell when the run is over. */
  async function run(): Promise<(() => Promise<void>) | undefined> {
    const waiting = rows.filter((row) => !isSent(row))
    const faults = waiting.flatMap((row) => {
      const missing = validateRow(row)
      if (missing.length) fail(row, `${missing.join(', ')} 필수`)
      return missing.length ? [`<b>${rows.indexOf(row) + 1}번 행:</b> ${escapeHtml(missing.join(', '))}`] : []
    })
    if (faults.length) {
      const html = `필수 항목이 누락되었습니다.<br><br>${faults.join('<br>')}`
      return () => $dialog.alert('warning', '입력 오류', undefined, { html, ...OK })
    }
    if (!waiting.length) return () => $dialog.alert('info', '알림', '제출할 주문서가 없습니다.', OK)

    submittedCount.value = failedCount.value = 0
    totalToSubmit.value = waiting.length
    const unregistered = await registerNewRecipients(recipientsOf(waiting), aboutMany)
    if (!unregistered) return
    if (unregistered.length) {
      const names = unregistered.map(({ name }) => name).join(', ')
      $notify('warning', '일부 신규 고객이 등록되지 않았습니다', names)
    }

    const warnings: StockWarning[] = []
    let isSignedIn = true
    for (const row of waiting) {
      isSignedIn = await submit(row, warnings)
      if (!isSignedIn) break
    }
    showStockWarnings(mergeStockWarnings(warnings))
    return isSignedIn ? () => tellOutcome(waiting) : undefined
  }

  const fail = (row: BulkOrderRow, reason: string) =>
    Object.assign(row, { _status: 'error', _errorMsg: reason })

  /** False when the session has ended: no other row would get through. */
  async function submit(row: BulkOrderRow, warnings: StockWarning[]): Promise<boolean> {
    // It may have been edited since the run began.
    const missing = validateRow(row)
    let status: number | undefined
    if (missing.length) fail(row, `${missing.join(', ')} 필수`)
    else {
      row._status = 'submitting'
      try {
        const { orderId, stockWarnings } = await store(row)
        noteStoredOrder(orderId)
        Object.assign(row, { _status: 'success', _errorMsg: '', _unanswered: '', _orderId: orderId })
        warnings.push(...(stockWarnings ?? []))
      } catch (error) {
        status = (error as HttpError).response?.status
        console.error('대량주문 제출 실패:', (error as Error).message)
        fail(row, failureReason(error, FAILED))
      }
    }
    if (isSent(row)) submittedCount.value++
    else failedCount.value++
    await draft.saveToStorage()
    return status !== 401 && session.number === owner
  }

  interface Stored {
    orderId: number
    stockWarnings?: StockWarning[] | null
  }

  /** An order that was sent before and never answered is looked for first; what was changed since is changed there. */
  async function store(row: BulkOrderRow): Promise<Stored> {
    const order = buildOrderData(row)
    const text = JSON.stringify(order)
    if (row._unanswered) row._orderId ??= await findStoredOrder(JSON.parse(row._unanswered))
    if (row._orderId) {
      if (row._unanswered === text) return { orderId: row._orderId }
      row._unanswered = ''
      const id = row._orderId
      return { ...(await ask('PUT /order/:id', { id, ...order }, { silent: true })), orderId: id }
    }
    row._unanswered = text
    // The program may end before there is an answer.
    await draft.saveToStorage()
    try {
      return await ask('POST /order', order, { silent: true })
    } catch (error) {
      if (!mayBeCarriedOut(error)) row._unanswered = ''
      throw error
    }
  }

  async function tellOutcome(sent: BulkOrderRow[]): Promise<void> {
    const failures = sent.filter((row) => !isSent(row)).length
    const count = (number: number) => `<b>${number}건</b>`
    on.changed()
    if (failures) {
      const html =
        `성공: ${count(sent.length - failures)}, 실패: ${count(failures)}<br>` +
        '실패한 주문을 수정 후 다시 제출할 수 있습니다.'
      return $dialog.alert('warning', '대량 주문 부분 완료', undefined, { html, ...OK })
    }
    // Rows that were added meanwhile are still to be sent.
    const isDone = rows.every(isSent)
    if (isDone) draft.clearStorage()
    const answer = await $dialog.confirm({
      kind: 'success',
      title: '대량 주문 완료',
      html: `총 ${count(sent.length)}의 주문이 성공적으로 제출되었습니다.`,
      ok: '확인',
      cancel: '',
    })
    if (answer === 'ok' && isDone) on.done()
  }

  return { isSubmitting, submittedCount, failedCount, totalToSubmit, submitAll }
}
export type BulkSubmission = ReturnType<typeof useBulkSubmission>
