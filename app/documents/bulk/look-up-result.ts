/*
 * Asks for a submission id, fetches the result and shows it in a dialog. An id from `submissions`
 * takes a longer path: its rows are refreshed and the caller is told before the relay is asked, so
 * the rows can stand in if that request fails. For any other id the relay is the only source, and
 * its failure is shown to the user.
 */
import type { BulkDocumentResult } from '@bridge/server'
import {
  $dialog,
  ask,
  dialogInfoBox,
  dialogLabelValueBox,
  dialogSection,
  escapeHtml,
  showFailure,
  withBusyDialog,
} from '@/core'
import { relayAccount } from '../issuing'
import { refreshResult, type Submission } from './submission'

/**
 * Option value for typing an id instead. It must never equal a real submission id.
 */
const TYPED = '-'

async function askForId(submissions: readonly Submission[]): Promise<string | null> {
  if (submissions.length) {
    const chosen = await $dialog.prompt({
      title: '발행 결과 확인',
      text: '확인할 대량 발행의 ID를 입력하거나 선택하세요.',
      type: 'select',
      placeholder: 'ID 선택',
      options: [
        ...submissions.map(({ id }, at) => ({ value: id, label: `${at + 1}. ${id}` })),
        { value: TYPED, label: '직접 입력' },
      ],
      check: (value) => (value ? null : 'ID를 선택하거나 직접 입력해주세요!'),
    })
    // A cancelled selection also returns here. Only the option for typing goes on to the second
    // dialog.
    if (chosen !== TYPED) return chosen
  }
  const typed = await $dialog.prompt({
    title: submissions.length ? 'ID 직접 입력' : '발행 결과 확인',
    text: submissions.length ? undefined : '확인할 대량 발행의 ID를 입력하세요.',
    placeholder: '예: 20260121-111811-1',
    check: (value) => (value.trim() ? null : 'ID를 입력해주세요!'),
  })
  return typed && typed.trim()
}

const fetchBulkResult = async (submitID: string) =>
  (await ask('GET /popbill/taxinvoice/getBulkResult', { submitID, ...relayAccount() }, { silent: true })).data
type BulkResult = Awaited<ReturnType<typeof fetchBulkResult>>

/** Results from the rows, after `refreshResult`. */
const resultsOf = ({ jobs }: Submission): BulkDocumentResult[] =>
  jobs.map(({ row, slot, key }) =>
    row.issued[slot]?.number
      ? { mgtKey: key, code: 1 }
      : { mgtKey: key, code: '-', message: '발행이 확인되지 않았습니다.' },
  )

/** Shows the relay's result of a submission. Results of submissions from this dialog are also saved. */
export async function lookUpResult(
  submissions: readonly Submission[],
  onCollected: () => void,
): Promise<void> {
  const submitID = await askForId(submissions)
  if (!submitID) return
  try {
    // A typed id counts as known too if it matches a submission of this dialog.
    const known = submissions.find(({ id }) => id === submitID)
    const data = await withBusyDialog('결과 조회 중...', '대량 발행 결과를 조회하고 있습니다.', async () => {
      if (!known) return fetchBulkResult(submitID)
      await refreshResult(known)
      onCollected()
      // This request may not find cash receipts.
      return fetchBulkResult(submitID).catch((): BulkResult => ({ results: resultsOf(known) }))
    })
    const results = data?.results ?? []
    // `Number` accepts 1 as a number or as text. The "-" of an unconfirmed row becomes NaN and
    // counts as failed, so one such row among 3 gives 2 successes and 1 failure.
    const failed = results.filter(({ code }) => Number(code) !== 1)
    // The lines are joined as HTML, so values from the relay have to be escaped.
    const failures = failed.map(
      ({ invoicerMgtKey, mgtKey, code, message }, at) =>
        `${at + 1}. 문서번호: ${escapeHtml(invoicerMgtKey || mgtKey || '-')}<br>에러 코드: ${escapeHtml(code)}<br>에러 메시지: ${escapeHtml(message)}`,
    )
    const counts = `성공: ${results.length - failed.length}건 / 실패: ${failed.length}건 / 전체: ${results.length}건`
    // Without results or failures, a section is 0 instead of HTML, and the filter below drops it.
    const html = [
      dialogLabelValueBox([
        ['ID:', submitID],
        ['접수 상태:', data?.txState],
        ['접수 일시:', data?.regDT],
        ['완료 일시:', data?.completeDT],
      ]),
      results.length && dialogSection('처리 결과 요약', counts),
      failures.length && dialogSection('실패 항목 상세', dialogInfoBox(failures, 'warn')),
    ]
    await $dialog.alert('info', '대량 발행 결과', undefined, { html: html.filter(Boolean).join('') })
  } catch (error) {
    await showFailure(error, '결과 조회에 실패했습니다.')
  }
}
