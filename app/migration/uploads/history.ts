/*
 * Previews a workbook of device events and asks whether to import it. The rows are read here, but
 * the server sorts them into matched, unmatched and invalid ones, and each kind becomes a group
 * and a tile. The returned promise gives true only if the user confirms.
 */
import { HISTORY_SHEET } from '@bridge/imports/columns'
import { ask } from '@/core'
import { LONG_REQUEST } from '../long-request'
import { confirmImport } from '../preview/ask'
import { columnIfUsed, textColumns, type RowGroup } from '../preview/groups'
import { analyse, readFileOf, type PreviewFile } from './previews'

const columns = textColumns({
  oxyNumber: ['제품관리번호', '130px'],
  oxyName: '제품명',
  category: ['분류', '70px'],
  historyType: ['구분', '60px'],
  historyCategory: ['유형', '60px'],
  customerName: ['고객명', '80px'],
  registDate: ['등록일', '100px'],
  scheduleStart: ['일정시작일', '100px'],
  scheduleEnd: ['일정종료일', '100px'],
  notes: ['비고', '120px'],
})

/** Shows the events of registered devices. */
export const previewOxygenHistory: PreviewFile = async (file) => {
  const read = await analyse('산소발생기 이력', async () => {
    const read = await readFileOf('HISTORY_SHEET', file)
    if (!read) return null
    // Maps each field to the heading that this workbook uses for it.
    const own: Record<string, string | undefined> = read.headers
    const fields = Object.entries(HISTORY_SHEET.fields)
    // Cells are sent under the first heading listed for their field, whichever accepted heading
    // the workbook has. A column that is absent is sent as an empty text.
    const rows = read.rows.map(({ cells }) =>
      Object.fromEntries(fields.map(([name, { headers }]) => [headers[0], cells[own[name] ?? ''] ?? ''])),
    )
    const { data } = await ask('POST /previewOxygenHistory', { rows }, LONG_REQUEST)
    // `read` is spread last, so its values win where both have a key of the same name.
    return { ...data, ...read }
  })
  // No preview could be made, which callers see as the same false as a refusal.
  if (!read) return false
  const { matchedRows, unmatchedRows, invalidRows, lines } = read
  // The match method and the reason get a column only in groups where some row has one.
  const group = (label: string, tone: RowGroup['tone'], rows: typeof matchedRows, note?: string) => ({
    label,
    tone,
    note,
    rows,
    columns: [
      ...columns,
      ...columnIfUsed(rows, 'matchMethod', { label: '매칭방식', width: '110px' }),
      ...columnIfUsed(rows, 'reason', { label: '사유', width: '240px', wrap: true }),
    ],
  })
  return confirmImport({
    title: '산소발생기 이력 이관 미리보기',
    ok: matchedRows.length ? `${matchedRows.length}건 이관 실행` : '이관 실행',
    width: '1300px',
    tiles: [
      { label: '저장 가능', count: matchedRows.length, tone: 'green' },
      { label: '기기 미등록', count: unmatchedRows.length, tone: 'red' },
      { label: '데이터 오류', count: invalidRows.length, tone: 'amber' },
      {
        label: '전체',
        count: matchedRows.length + unmatchedRows.length + invalidRows.length,
        tone: 'slate',
      },
    ],
    lines,
    groups: [
      group('저장 가능', 'green', matchedRows),
      group('기기 미등록', 'red', unmatchedRows, '(스킵됩니다)'),
      group('데이터 오류', 'amber', invalidRows, '(스킵됩니다)'),
    ],
    notes: [
      '**제품관리번호** 또는 **제품명**으로 등록된 산소발생기를 매칭하여 이력을 저장합니다.',
      '**유형**이 입원/사망/기타인 경우 달력 일정도 함께 등록됩니다. (일정시작일 필수)',
      '기기 미등록·데이터 오류 건은 저장되지 않습니다.',
    ],
  })
}
