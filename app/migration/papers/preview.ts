/*
 * Holds what the previews of paper imports share: rows joined with their placements, column
 * helpers, the split of a workbook into valid and refused rows, and the confirmation dialog. The
 * groups given to confirmPapers supply both its tiles and the count on its button.
 */
import type { Placement } from '@bridge/imports/paper-numbers'
import { readRows, type Sheet } from '@bridge/imports/read-rows'
import type { SheetContent } from '@bridge/imports/read-sheet'
import { $format } from '@/core'
import { tones } from '@/shell/theme/tones'
import { confirmImport } from '../preview/ask'
import { shown, type PreviewColumn, type RowGroup } from '../preview/groups'

/** Joins rows with their placements; the result filters them by outcome. */
export function sortRows<Row extends object>(rows: readonly Row[], placements: readonly Placement[]) {
  // Rows and placements must have the same length and order, as they are paired by index. The
  // added facts replace fields of the same name in a row.
  const judged = rows.map((row, at) => ({ ...row, ...factsOf(placements[at]) }))
  return (fate: Placement['fate']) => judged.filter((_, at) => placements[at].fate === fate)
}
const factsOf = ({ reason, claim }: Placement) => ({
  reason,
  claimStatus: claim?.status || '-',
  mismatchedPatientType: claim?.patient_type || '-',
  matchedName: claim?.name ?? '',
})

export const badge = (key: string, label: string, table: typeof tones.formStage) => ({
  key,
  label,
  width: '104px',
  align: 'center' as const,
  // A dash stands for a missing value and gets no badge colour; nor does a word that the table
  // lacks.
  tone: (word: string) => (word && word !== '-' ? table[word] : undefined),
})
export const amount = (value: number) => (value ? $format.price(value) : '-')
export const reason: PreviewColumn = { key: 'reason', label: '사유', format: shown, wrap: true }

export const warningText = (text: string) => `⚠ ${text}`

/** The valid rows of a workbook; the notes name the others. */
export function readPapers<Of extends Sheet>(sheet: Of, content: SheetContent, ignored?: readonly string[]) {
  const { rows, headers, remarks } = readRows(sheet, content, ignored)
  // A refused row becomes a note with its row number, such as "12행: " and the fault.
  const refused = rows.filter(({ fault }) => fault).map(({ rowIndex, fault }) => `${rowIndex}행: ${fault}`)
  return {
    rows: rows.filter(({ fault }) => !fault),
    headers,
    notes: [...remarks, ...refused].map(warningText),
  }
}

/** The first group holds the rows to store. */
export function confirmPapers(
  groups: readonly RowGroup[],
  question: { title: string; width: string; notes: readonly string[] },
): Promise<boolean> {
  // The order of groups matters: the button counts the rows of the first one, and an empty list of
  // groups would throw here.
  const [{ rows: fresh }] = groups
  const total = groups.reduce((sum, { rows }) => sum + rows.length, 0)
  // The tiles shorten the labels: '청구대기 이력 없음' becomes '이력 없음'.
  return confirmImport({
    ...question,
    ok: fresh.length ? `${fresh.length}건 매칭 및 저장` : '매칭 및 저장',
    tiles: [
      ...groups.map(({ label, rows, tone }) => ({
        label: label.replace('청구대기 ', ''),
        count: rows.length,
        tone,
      })),
      { label: '전체', count: total, tone: 'slate' },
    ],
    groups,
  })
}
