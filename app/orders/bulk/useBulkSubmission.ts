/*
 * Validates the unsent rows, offers to register new clients and then sends the orders one by one.
 * The result of each order is written into its row, which the table shares, and the draft is saved
 * before the next one starts. An error of a single order lets the run go on, while a silent server
 * or an ended session stops it. The closing report is handed back as a function, so that it opens
 * only after the run has released its lock.
 */
import { ref } from 'vue'
import type { StockWarning } from '@bridge/server'
import { $dialog, $notify, escapeHtml, failureReason, RefusedPayload, session, type HttpError } from '@/core'
import { StillProcessingError, storeNewOrder } from '../shared/store-new-order'
import { questionForMany, registerNewClients } from '../shared/register-clients'
import { mergeStockWarnings, showStockWarnings } from '../shared/stock-warnings'
import type { BulkDraft } from './bulk-draft'
import { buildOrderData, newClientsOf } from './bulk-order-body'
import { backwardDays, faultOf, isSent, validateRow, type BulkOrderRow } from './bulk-row'

const FAILED = '제출 실패'

type ServerState = 'answers' | 'silent' | 'signed out'
/**
 * Decides whether an error concerns one order or the whole run. A 409 with a body gives "answers"
 * and the next row follows; a 503 gives "silent" and a 401 "signed out", which both end the run.
 */
function stateOf(error: unknown): ServerState {
  // Tested before the response is read, so a refused payload never counts as silence.
  if (error instanceof RefusedPayload) return 'answers'
  const { response } = error as HttpError
  if (response?.status === 401) return 'signed out'
  // Without a response, the host reports a 500 without a body, and a proxy 502 to 504.
  const isSilent = !response || response.data === null || [502, 503, 504].includes(response.status)
  return isSilent ? 'silent' : 'answers'
}

/**
 * Sends all unsent rows, one after the other. The next run sends failed rows again. No order is stored twice, even if a
 * run is interrupted.
 */
export function useBulkSubmission(
  rows: BulkOrderRow[],
  draft: BulkDraft,
  on: { changed: () => void; done: () => void },
) {
  const isSubmitting = ref(false)
  // Progress of the current run. The two counts add up to the total only if the run wasn't cut
  // short.
  const submittedCount = ref(0)
  const failedCount = ref(0)
  const totalToSubmit = ref(0)
  // The session in which the table was opened. A different number later means that this session is
  // over.
  const owner = session.number

  async function submitAll(): Promise<void> {
    if (isSubmitting.value) return
    // Set before the client checks, so that a second press during them has no effect.
    isSubmitting.value = true
    // Stays undefined if the run ends without a report.
    let report: (() => Promise<void>) | undefined
    try {
      report = await run()
    } finally {
      // Also runs if `run` throws, so the table can't stay locked.
      isSubmitting.value = false
    }
    await report?.()
  }

  /** Returns a function that reports the result. */
  async function run(): Promise<(() => Promise<void>) | undefined> {
    // Fixes which rows belong to this run. They are the same objects as in the table, so edits
    // made meanwhile are seen, but rows added later are not.
    const waiting = rows.filter((row) => !isSent(row))
    // Rows are numbered by their place in the whole table: if the first row is sent, the second is
    // still "2번 행".
    const listRows = (faulty: (row: BulkOrderRow) => string[]) =>
      waiting
        .filter((row) => faulty(row).length)
        .map((row) => `<b>${rows.indexOf(row) + 1}번 행:</b> ${escapeHtml(faulty(row).join(', '))}`)
    const [missing, backwards] = [listRows(validateRow), listRows(backwardDays)]
    // One faulty row holds back all of them. Every faulty row is marked, but the dialog lists
    // backward dates only if nothing is missing.
    if (missing.length || backwards.length) {
      for (const row of waiting) if (faultOf(row)) fail(row, faultOf(row))
      const html = missing.length
        ? `필수 항목이 누락되었습니다.<br><br>${missing.join('<br>')}`
        : `종료일이 시작일보다 빠릅니다.<br><br>${backwards.join('<br>')}`
      return () => $dialog.alert('warning', '입력 오류', undefined, { html })
    }
    if (!waiting.length) return () => $dialog.alert('info', '알림', '제출할 주문서가 없습니다.')

    submittedCount.value = failedCount.value = 0
    totalToSubmit.value = waiting.length
    // Comes before the first order. Without a result the run ends with nothing sent; clients that
    // remain unregistered only cause a notice.
    const unregistered = await registerNewClients(newClientsOf(waiting), questionForMany)
    if (!unregistered) return
    if (unregistered.length) {
      const names = unregistered.map(({ name }) => name).join(', ')
      $notify('warning', '일부 신규 고객이 등록되지 않았습니다', names)
    }

    const warnings: StockWarning[] = []
    let state: ServerState = 'answers'
    // A break leaves the later rows as they are, ready for the next run.
    for (const row of waiting) {
      state = await submit(row, warnings)
      if (state !== 'answers') break
    }
    showStockWarnings(mergeStockWarnings(warnings))
    // After a sign-out there is neither a dialog nor a call of `changed`.
    return state === 'signed out' ? undefined : () => reportOutcome(waiting, state === 'silent')
  }

  const fail = (row: BulkOrderRow, reason: string) =>
    Object.assign(row, { _status: 'error', _errorMsg: reason })

  /** Returns whether the server can take the next row. */
  async function submit(row: BulkOrderRow, warnings: StockWarning[]): Promise<ServerState> {
    // The row may have been edited since the run began.
    const fault = faultOf(row)
    let state: ServerState = 'answers'
    if (fault) fail(row, fault)
    else {
      // Locks the row against picked products and addresses while its order is on the way.
      row._status = 'submitting'
      try {
        const order = buildOrderData(row)
        // The lines are passed as a copy of the array, so adding or removing one in the row
        // doesn't affect the call.
        const stored = await storeNewOrder(order, row._delivery, draft.saveToStorage, [...row.products])
        if (stored) {
          Object.assign(row, { _status: 'success', _errorMsg: '' })
          warnings.push(...(stored.stockWarnings ?? []))
        } else fail(row, '저장 여부 확인 필요')
      } catch (error) {
        console.error('대량주문 제출 실패:', (error as Error).message)
        // Its own message is shown, and the run continues with the next row.
        const isUnderWay = error instanceof StillProcessingError
        fail(row, isUnderWay ? error.message : failureReason(error, FAILED))
        if (!isUnderWay) state = stateOf(error)
      }
    }
    if (isSent(row)) submittedCount.value++
    else failedCount.value++
    // Saved after each row, so a restart knows which orders are done.
    await draft.saveToStorage()
    return session.number === owner ? state : 'signed out'
  }

  async function reportOutcome(sent: BulkOrderRow[], isInterrupted: boolean): Promise<void> {
    // Rows that the run never reached count as failures too: of three rows, with silence at the
    // second, one succeeded and two failed.
    const failures = sent.filter((row) => !isSent(row)).length
    const count = (number: number) => `<b>${number}건</b>`
    on.changed()
    if (failures) {
      const html =
        `성공: ${count(sent.length - failures)}, 실패: ${count(failures)}<br>` +
        (isInterrupted ? '서버가 응답하지 않아 멈추었습니다. 남은 주문은 그대로 있습니다.<br>' : '') +
        '실패한 주문을 수정 후 다시 제출할 수 있습니다.'
      return $dialog.alert('warning', '대량 주문 부분 완료', undefined, { html })
    }
    // Rows may have been added during the run.
    const isDone = rows.every(isSent)
    // Cleared before the dialog opens, so the draft is gone however the dialog is closed.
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
