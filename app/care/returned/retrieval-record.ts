/*
 * Turns stored inspections of returned devices into editable rows, and these rows into fields to
 * save or a table to export. On the way in, unknown texts become ""; on the way out, blank ones
 * become null. One map of checks sets the order of the groups, the headers and the exported cells,
 * so adding or moving a check affects them all.
 */
import type { RetrievalFields, RetrievalInspection } from '@bridge/server'
import type { ExportTable } from '@/core'
import { dayOf } from '@/core/text/days'
import { withoutDash } from '../texts'

/** In the order of the record. */
export const CHECKS = {
  dust_removal: '먼지제거',
  disinfectant: '소독제도포',
  exterior_cleaning: '외관세척',
  primary_filter: '1차필터',
  secondary_filter: '2차필터',
  o2_concentration: 'O2농도',
  flow_meter: '유량계',
  vibration: '진동',
  noise: '소음',
  alarm: '경보',
} as const
export type Check = keyof typeof CHECKS
/**
 * Keys keep the order in which they are written above. The groups below cut this list by position
 * (0 to 4, 5 and 6, 7 to 9), so a check inserted early pushes later ones into the next group.
 */
export const CHECK_NAMES = Object.keys(CHECKS) as Check[]
/** The column groups of the record. */
export const GROUPS: readonly { name: string; checks: readonly Check[] }[] = [
  { name: '외상상태(세척)', checks: CHECK_NAMES.slice(0, 5) },
  { name: '성능검사(측정)', checks: CHECK_NAMES.slice(5, 7) },
  { name: '기능검사', checks: CHECK_NAMES.slice(7) },
]

type Text = 'inspection_date' | 'inspector' | 'product_name' | 'product_barcode' | 'judgment' | 'notes'
/** A row of the record. Unknown values are "". */
export interface InspectionRow extends Record<Check | Text, string> {
  /**
   * The number of the stored inspection. A row from `nextRow` has none.
   */
  num?: number
  /** The inspector's name was typed, not chosen from the staff. */
  isTyped?: boolean
}

/** The fields that "초기화" (reset) empties. */
export const CLEARED = {
  ...(Object.fromEntries(CHECK_NAMES.map((name) => [name, ''])) as Record<Check, string>),
  judgment: '',
  notes: '',
}

/**
 * The checks are picked by name, so other stored fields do not get into the row. `isTyped` is not
 * stored and stays unset here.
 */
export const rowOf = (stored: RetrievalInspection): InspectionRow => ({
  ...(Object.fromEntries(CHECK_NAMES.map((name) => [name, withoutDash(stored[name])])) as Record<
    Check,
    string
  >),
  num: stored.num,
  inspection_date: dayOf(stored.inspection_date),
  inspector: withoutDash(stored.inspector),
  product_name: withoutDash(stored.product_name),
  product_barcode: withoutDash(stored.product_barcode),
  judgment: withoutDash(stored.judgment),
  notes: withoutDash(stored.notes),
})

/** Same unit and inspector as the last row. */
export const nextRow = (last: InspectionRow | undefined, today: string): InspectionRow => ({
  ...CLEARED,
  inspection_date: today,
  inspector: last?.inspector ?? '',
  isTyped: last?.isTyped,
  product_name: last?.product_name ?? '',
  product_barcode: last?.product_barcode ?? '',
})

/** Without a product name, the barcode is stored as the name. */
export function fieldsOf({ num: _, isTyped: __, ...row }: InspectionRow): RetrievalFields {
  // A name of "  " with the barcode "B-12" gives the name "B-12".
  const texts = { ...row, product_name: row.product_name.trim() || row.product_barcode }
  // `num` and `isTyped` have been taken out above, so only strings are left to trim. " ok "
  // becomes "ok", and "  " becomes null.
  const orNull = Object.entries(texts).map(([name, text]) => [name, text.trim() || null])
  return Object.fromEntries(orNull) as RetrievalFields
}

/**
 * A barcode of nothing but spaces counts as missing.
 */
export const lacksRequired = ({ inspection_date, product_barcode }: InspectionRow): boolean =>
  !inspection_date || !product_barcode.trim()

/** "93" → "93%" */
export const withPercent = (value: string): string => (value && !value.includes('%') ? `${value}%` : value)

/**
 * Each row needs one cell per column, in the same order: four fixed ones, ten checks, judgment and
 * notes. "NO" counts the exported rows from 1 and is not the stored `num`.
 */
export const recordTable = (rows: readonly InspectionRow[]): ExportTable => ({
  name: '회수장비점검',
  isBoxed: true,
  above: [['회수장비 성능검사 기록지'], []],
  columns: [
    { header: 'NO', width: 5 },
    { header: '점검일', width: 12 },
    { header: '점검자', width: 8 },
    { header: 'S/N', width: 22 },
    ...[...Object.values(CHECKS), '판정', '비고'].map((header) => ({ header, width: 10 })),
  ],
  rows: rows.map((row, at) => [
    at + 1,
    row.inspection_date,
    row.inspector,
    row.product_barcode,
    ...CHECK_NAMES.map((name) => row[name]),
    row.judgment,
    row.notes,
  ]),
})
