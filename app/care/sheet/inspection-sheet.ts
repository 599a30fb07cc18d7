/*
 * Turns stored rows into one editable inspection sheet, merges it with the version of a colleague
 * and lays it out for export. The header is read from the first stored row, the visits from all of
 * them. Unknown values are "" throughout, which the fallbacks and the test for blank visits rely
 * on.
 */
import type { Reply, SheetField, SheetVisitField } from '@bridge/server'
import { mergeEdits, type ExportTable } from '@/core'
import { dayOf } from '@/core/text/days'
import type { SheetTarget } from '../screens'
import { withoutDash } from '../texts'
import { isBlankRow } from '../card/care-card'
import { mergeRows } from '../merge-rows'

export type SheetVisit = Record<SheetVisitField, string>
/** Dates are "YYYY-MM-DD", unknown values "". */
export type InspectionSheet = Record<SheetField, string> & { visits: SheetVisit[] }

export const VISIT_LABELS: Record<SheetVisitField, string> = {
  visit_date: '방문일자',
  disinfection: '소독',
  flow_rate: '유량(LPM)',
  oxygen_concentration: '산소농도(%)',
  noise_level: '소음(db)',
  replacement_part: '교체소모품명',
  inspection_result: '점검결과',
  patient_confirm: '수진자확인',
  inspector_confirm: '점검자확인',
}
/**
 * This order is also that of the exported columns, and `WIDTHS` follows it by position.
 */
export const VISIT_FIELDS = Object.keys(VISIT_LABELS) as SheetVisitField[]

/** In the order of the sheet. */
export const SHEET_LABELS: Record<SheetField, string> = {
  patient_name: '수진자성명',
  company_name: '업체명',
  manager_name: '담당자',
  first_rental_date: '최초대여일',
  contract_date: '계약일자',
  visit_cycle: '방문주기',
  device_model: '기기모델',
  oxy_number: '관리번호',
  memo: '비고',
}
export const SHEET_LINES: SheetField[][] = [
  ['patient_name', 'company_name', 'manager_name'],
  ['first_rental_date', 'contract_date', 'visit_cycle'],
  ['device_model', 'oxy_number', 'memo'],
]

/**
 * Every field is present as "", and `visit_date` comes after the spread so that `day` replaces the
 * blank.
 */
export const newVisit = (day = ''): SheetVisit => ({
  ...(Object.fromEntries(VISIT_FIELDS.map((field) => [field, ''])) as SheetVisit),
  visit_date: day,
})

type Stored = Reply<'GET /getInspectionSheetDetail/:sheetNum'>['data']

/**
 * Only visit fields are picked, as header values would keep a row without a visit from counting as
 * blank. Such rows are dropped. One with entries but no date stays, and `lacksDay` finds it.
 */
export const visitsOf = (stored: Stored): SheetVisit[] =>
  stored
    .map((row) => ({
      ...(Object.fromEntries(VISIT_FIELDS.map((field) => [field, row[field] ?? ''])) as SheetVisit),
      visit_date: dayOf(row.visit_date),
    }))
    .filter((visit) => !isBlankRow(visit))

/** Header fields that belong to the target. They are read-only. */
export const TARGET_FIELDS: readonly SheetField[] = ['patient_name', 'device_model', 'oxy_number']

/** The stored sheet. Missing values come from the target and the session. */
export function sheetOf(
  target: SheetTarget,
  stored: Stored,
  session: { company: string; manager: string },
): InspectionSheet {
  // With nothing stored, `first` is {}, and each field falls back to the target, the session or
  // "".
  const [first = {}] = stored
  // `||` is needed because `withoutDash` returns "" for an unknown value, which `??` would keep.
  // Company, manager and cycle prefer what is stored, the model prefers the target, and patient
  // and number come from the target alone.
  return {
    patient_name: withoutDash(target.name),
    company_name: withoutDash(first.company_name) || session.company,
    manager_name: withoutDash(first.manager_name) || session.manager,
    first_rental_date: dayOf(first.first_rental_date),
    contract_date: dayOf(first.contract_date),
    visit_cycle: withoutDash(first.visit_cycle) || withoutDash(target.visitCycle),
    device_model: withoutDash(target.productName) || withoutDash(first.device_model),
    oxy_number: withoutDash(target.barcode),
    memo: withoutDash(first.memo),
    visits: visitsOf(stored),
  }
}

/** `mergeEdits` that keeps both versions of a visit that two people changed. */
export function mergeSheets(base: InspectionSheet, mine: InspectionSheet, theirs: InspectionSheet) {
  // Visits are merged as whole rows first. The same result then goes into all three sheets, so
  // `mergeEdits` sees no difference in them and the conflicts name header fields only, as the cast
  // to `SheetField` below requires.
  const visits = mergeRows(base.visits, mine.visits, theirs.visits)
  const found = mergeEdits({ ...base, visits }, { ...mine, visits }, { ...theirs, visits })
  // The new base gets the visits of the colleague, not the merged ones. A visit that only the user
  // has would otherwise be in the base but not in what is stored, and the next `mergeRows` would
  // take it for removed and drop it.
  return {
    merged: found.merged,
    base: { ...found.base, visits: theirs.visits },
    conflicts: found.conflicts.map((name) => ({
      label: SHEET_LABELS[name as SheetField],
      theirs: theirs[name],
      mine: mine[name],
    })),
  }
}

/** Whether a visit has entries but no date. */
export const lacksDay = (visit: SheetVisit): boolean => !visit.visit_date && !isBlankRow(visit)

/**
 * One width for each of the nine `VISIT_FIELDS`, by position.
 */
const WIDTHS = [14, 10, 12, 12, 10, 14, 12, 12, 12]

/**
 * A header line has three pairs of label and value, with an empty cell before the second and the
 * third, so eight cells in all.
 */
export const sheetTable = (sheet: InspectionSheet): ExportTable => ({
  name: '점검표',
  isBoxed: true,
  above: [
    ['산소치료서비스 점검표'],
    [],
    ...SHEET_LINES.map((line) =>
      line.flatMap((field, at) => [...(at ? [''] : []), SHEET_LABELS[field], sheet[field]]),
    ),
    [],
  ],
  columns: VISIT_FIELDS.map((field, at) => ({ header: VISIT_LABELS[field], width: WIDTHS[at] })),
  rows: sheet.visits.map((visit) => VISIT_FIELDS.map((field) => visit[field])),
})
