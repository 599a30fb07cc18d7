/*
 * Turns the reply to an import into texts for the staff: a title and notice, a list of counts, and
 * the error and values of a refused row. A reply with `rowsSucceeded` or `rowsDuplicated` is
 * worded with duplicates, others by processed and skipped rows. Errors and row values share one
 * table of labels, taken from the headers of `ORDER_SHEET`, and fall back to the raw column name.
 */
import { ORDER_SHEET } from '@bridge/imports/columns'
import type { MigrationUploadResult } from '@bridge/server'

/** Texts of an import result. They follow from the counts, not from the server's message. */
interface Outcome {
  kind: 'success' | 'warning' | 'error'
  title: string
  notice: string
}

export function outcomeOf(label: string, result: MigrationUploadResult): Outcome {
  const { rowsProcessed = 0, rowsFailed = 0, rowsSkipped = 0, rowsSucceeded, rowsDuplicated } = result
  // Only a result in which nothing was processed or skipped is an error: 7 failed beside 81
  // skipped rows give a warning. If all counts are 0, the import is a success with '0건 이관 완료'.
  if (!rowsProcessed && !rowsSkipped && rowsFailed) {
    const notice = `${rowsFailed}건 모두 이관에 실패했습니다. 실패 사유를 확인해주세요.`
    return { kind: 'error', title: `${label} 이관 실패`, notice }
  }
  // Compares with `undefined`, so that a reported 0 still selects the wording with duplicates.
  const countsDuplicates = rowsSucceeded !== undefined || rowsDuplicated !== undefined
  const stored = countsDuplicates
    ? `${rowsSucceeded ?? 0}건 이관, ${rowsDuplicated ?? 0}건 중복`
    : `${rowsProcessed}건 이관 완료`
  // A file that is imported again can hold only known rows.
  const done = !rowsProcessed && rowsSkipped ? `${rowsSkipped}건 중복 스킵` : stored
  return rowsFailed
    ? { kind: 'warning', title: `${label} 이관 일부 완료`, notice: `${done}, ${rowsFailed}건 실패` }
    : { kind: 'success', title: `${label} 이관 완료`, notice: done }
}

type Tone = 'good' | 'changed' | 'skipped' | 'double' | 'bad'
interface Count {
  label: string
  count: number
  tone?: Tone
}

/** The counts of the summary. Optional ones are shown if the server sends them. */
export function countsOf(result: MigrationUploadResult): Count[] {
  const { rowsProcessed = 0, rowsFailed = 0, rowsSucceeded, rowsDuplicated } = result
  // These have no default, because `isSaid` must tell an absent count from a 0.
  const { rowsInserted, rowsUpdated, rowsSkipped } = result
  const isSaid = (...counts: (number | undefined)[]) => counts.some((count) => count !== undefined)
  const countsDuplicates = isSaid(rowsSucceeded, rowsDuplicated)
  // Skipped rows are not part of the total: 2 processed and 4 skipped give '총 처리 2'.
  return [
    { label: '총 처리', count: rowsProcessed + rowsFailed },
    { label: '성공', count: countsDuplicates ? (rowsSucceeded ?? 0) : rowsProcessed, tone: 'good' },
    ...(countsDuplicates ? [{ label: '중복', count: rowsDuplicated ?? 0, tone: 'double' } as const] : []),
    ...(isSaid(rowsInserted, rowsUpdated, rowsSkipped)
      ? ([
          { label: '신규', count: rowsInserted ?? 0, tone: 'good' },
          { label: '업데이트', count: rowsUpdated ?? 0, tone: 'changed' },
          { label: '중복 스킵', count: rowsSkipped ?? 0, tone: 'skipped' },
        ] as const)
      : []),
    { label: '실패', count: rowsFailed, tone: 'bad' },
  ]
}

/** Headers by the server's column names. */
const ORDER_MIGRATION_FIELD_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(ORDER_SHEET.fields).map(([column, { headers }]) => [column, headers[0]]),
)
const labelOf = (column: string) => ORDER_MIGRATION_FIELD_LABELS[column] ?? column

/** Database errors and their texts for the staff. */
const WORDINGS: [RegExp, (...parts: string[]) => string][] = [
  [
    /Column '([^']*)' cannot be null/i,
    (column) => `'${labelOf(column)}' 값이 비어 있습니다. 엑셀에서 해당 칸을 채운 뒤 다시 올려주세요.`,
  ],
  [
    /Data too long for column '([^']*)'/i,
    (column) => `'${labelOf(column)}' 값이 너무 깁니다. 내용을 줄인 뒤 다시 올려주세요.`,
  ],
  [
    /Incorrect (?:date|datetime) value: '([^']*)'[^']*column '([^']*)'/i,
    (value, column) => `'${labelOf(column)}' 의 날짜 형식이 올바르지 않습니다. (입력값: ${value})`,
  ],
  [/Duplicate entry/i, () => '이미 등록된 데이터와 중복되어 저장할 수 없습니다.'],
  [
    /ETIMEDOUT|ECONNREFUSED|Connection lost|PROTOCOL_CONNECTION_LOST/i,
    () => '서버 연결이 원활하지 않아 저장하지 못했습니다. 잠시 후 다시 시도해주세요.',
  ],
]

export function migrationErrorMessage(error?: string | null): string {
  // The patterns come before the test for Korean letters, since a database error can quote Korean
  // input, as in "Incorrect datetime value: '어제'". The first match wins and passes its captured
  // parts on in order. Unmatched text is shown as it is if it contains Korean, otherwise inside a
  // general message.
  const text = error ?? ''
  for (const [pattern, words] of WORDINGS) {
    const found = pattern.exec(text)
    if (found) return words(...found.slice(1))
  }
  return /[가-힣]/.test(text) ? text : `저장 중 오류가 발생했습니다. (${text})`
}

/** The values of a refused row as one line. */
export function failedRowDataText(data: unknown): string {
  // Null data gives an empty string. Blank values are left out, but a 0 stays, because it is
  // tested as the text '0'.
  return Object.entries((data ?? {}) as Record<string, unknown>)
    .filter(([column, value]) => column !== 'companykey' && String(value ?? '').trim())
    .map(([column, value]) => `${labelOf(column)}: ${String(value)}`)
    .join(' · ')
}
