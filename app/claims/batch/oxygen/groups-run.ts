import { $dialog, escapeHtml } from '@/core'
import { oxygenPatients, type OxygenPatientRow } from '../../oxygen/board/patients'
import { alertNoPatients, mayStart, runOrReport } from '../may-start'
import { reloadPatients, runOxygenClaims } from './automation'
import { listFiles } from './run-choice'
import { isAutomationTarget, isClaimedOnPaper, TAX_PAPERS } from './targets'

const isWaiting = (row: OxygenPatientRow) => isAutomationTarget(row) && !isClaimedOnPaper(row)

/** Sends the claims selected on the groups page, after a single confirmation. */
export async function runGroupClaims(selected: readonly { id: number }[]): Promise<void> {
  if (!(await mayStart())) return
  if (!selected.length)
    return $dialog.alert('info', '선택된 환자 없음', '자동화를 실행할 환자를 선택해주세요.')
  const chosen = await runOrReport(async () => {
    await reloadPatients()
    const ids = new Set(selected.map(({ id }) => id))
    // The page may be hours old.
    const rows = oxygenPatients.rows.filter((row) => ids.has(row.id) && isWaiting(row))
    if (!rows.length) {
      await alertNoPatients('선택된 환자 중 청구 대기 상태(위임내역등록, 청구등록)인 환자가 없습니다.')
      return null
    }
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '청구 자동화 시작',
      html: `선택된 <b>${escapeHtml(rows.length)}명</b>의 환자에 대해 청구 자동화를 시작합니다.`,
      ok: '시작',
      cancel: '취소',
    })
    if (answer !== 'ok') return null
    const papers = await listFiles(rows, TAX_PAPERS.groups)
    return rows.map((row) => ({
      row,
      files: papers.get(row.id)?.needed ?? [],
      isListUnread: !papers.has(row.id),
    }))
  })
  if (chosen) await runOxygenClaims(chosen)
}

/** Sends all waiting claims of a month, regardless of the card's filter. `select` selects them on the page. */
export async function runMonthClaims(
  month: readonly OxygenPatientRow[],
  select: (rows: readonly OxygenPatientRow[]) => void,
): Promise<void> {
  const waiting = month.filter(isWaiting)
  if (!waiting.length)
    return alertNoPatients('해당 월에 청구 대기 상태(위임내역등록, 청구등록)인 환자가 없습니다.')
  select(waiting)
  await runGroupClaims(waiting)
}
