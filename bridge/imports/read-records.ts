import { isBlank, type Field } from './fields'
import {
  headerRow,
  plainHeader,
  RefusedWorkbook,
  underHeaders,
  type SheetContent,
  type SheetRow,
} from './sheet'

type Fields = Record<string, Field>

/** The columns of one kind of workbook. */
export interface Sheet<Of extends Fields = Fields> {
  fields: Of
  /** Error text for a row without this field. */
  required: { [Name in keyof Of]?: string }
  /** Sample row of the template. */
  sample: { [Name in keyof Of]?: string }
  /** Refuses a file without the required columns, and searches them below the first five rows. */
  needsHeaders: boolean
}

export const sheetOf = <Of extends Fields>(
  fields: Of,
  required: Sheet<Of>['required'],
  sample: Sheet<Of>['sample'],
  { needsHeaders = false } = {},
): Sheet<Of> => ({ fields, required, sample, needsHeaders })

/** Blank cells are absent, so that an import changes nothing. */
export type FieldsOf<Of extends Sheet> = {
  [Name in keyof Of['fields']]?: Of['fields'][Name] extends Field<infer Value> ? Value : never
}

export interface ReadRow<Of extends Sheet> {
  /** Row number in the sheet, from 1. */
  rowIndex: number
  fields: FieldsOf<Of>
  /** The original text of each field. */
  texts: { [Name in keyof Of['fields']]?: string }
  /** Error text; "" for a valid row. */
  fault: string
  /** The original cells by the file's headers. */
  cells: Record<string, string>
  /** Headers of cells whose values are not in `fields`. */
  leftOut: string[]
}

export const templateHeaders = ({ fields }: Sheet): string[] =>
  Object.values(fields).map(({ headers }) => headers[0])

export const sampleCells = ({ fields, sample }: Sheet): string[] =>
  Object.keys(fields).map((name) => sample[name] ?? '')

const knownHeaders = ({ fields }: Sheet) => Object.values(fields).flatMap(({ headers }) => headers)

/** Whether a file has at least three of the columns. */
export const hasHeaders = (sheet: Sheet, rows: readonly SheetRow[]): boolean =>
  headerRow(rows, knownHeaders(sheet)) >= 0

/** An approval box and several titles fit above. */
const HEADER_WITHIN = 30

/** The rows of a file by the file's headers. */
export function recordsOf(sheet: Sheet, rows: readonly SheetRow[]) {
  const { fields, required, needsHeaders } = sheet
  const kinds = new Map(
    Object.values(fields).flatMap((field) => field.headers.map((header) => [plainHeader(header), field])),
  )
  const kindOf = (header: string) => kinds.get(plainHeader(header))
  const read = underHeaders(rows, knownHeaders(sheet), kindOf, needsHeaders ? HEADER_WITHIN : undefined)
  const found = new Set(read.headers.map(kindOf))
  const missing = Object.keys(required).find((name) => !found.has(fields[name]))
  if (needsHeaders && rows.length && missing) {
    const [header] = fields[missing].headers
    throw new RefusedWorkbook(`'${header}' 열을 찾을 수 없습니다. 열 이름을 확인한 뒤 다시 올려주세요.`)
  }
  return read
}

/** "합계", "합계: 84명", "총 수량(개)", and Excel's own subtotals, "서울지점 요약". */
const TOTAL = /^(총?합계|[총소누]?계|총(수량|인원|건수|금액)|총(?=\d))(\(.*\))?:?([\d,.]+[명건개원]?)?$/
const isTotal = (cells: Record<string, unknown>) => {
  const text = String(Object.values(cells).find((cell) => !isBlank(String(cell ?? '').trim())) ?? '').trim()
  return TOTAL.test(text.replace(/\s/g, '')) || /\S 요약$/.test(text)
}

/** A note below the table: "※ 2027년 1월 기준", "작성자: 홍길동". */
const isNote = (cells: Record<string, unknown>) => {
  const [text, ...others] = Object.values(cells).filter(Boolean)
  return !others.length && /^(※|[가-힣\s]+[:：])/.test(String(text).trim())
}

/** Joins the different ones of several values. */
const joined = <Value>(values: Value[], { separator }: Field) =>
  values.length > 1 ? [...new Set(values)].join(separator) : values[0]

/** Parses rows. Previews and imports share it, so that they agree. */
export function readRecords<Of extends Sheet>(
  sheet: Of,
  records: readonly Record<string, unknown>[],
): ReadRow<Of>[] {
  const written = new Set<string>()
  for (const record of records) for (const header in record) written.add(header)
  const plain = [...written].map((header) => [header, plainHeader(header)])
  const columns = Object.entries(sheet.fields).map(([name, field]) => ({
    name,
    field,
    headers: field.headers.flatMap((known) =>
      plain.flatMap(([header, text]) => (text === plainHeader(known) ? header : [])),
    ),
  }))
  return records.map(({ rowIndex, ...record }, index) => {
    const cells = record as Record<string, string>
    const fields: Record<string, unknown> = {}
    const texts: Record<string, string> = {}
    const leftOut: string[] = []
    let fault = isTotal(cells)
      ? '합계 행은 등록하지 않습니다.'
      : isNote(cells)
        ? '안내 문구로 보여 등록하지 않습니다.'
        : ''
    for (const { name, field, headers } of columns) {
      const found = headers.flatMap((header) => {
        const text = String(cells[header] ?? '').trim()
        return isBlank(text) ? [] : { header, text, value: field.read(text) }
      })
      if (!found.length) continue
      // The second of two columns "수량" counts something else.
      const filled = found.filter(
        ({ header, value }) => value !== '' && !(field.isAmount && header.endsWith(' ')),
      )
      const used = field.separator ? filled : filled.slice(0, 1)
      const unread = used.find(({ value }) => value === undefined)
      const source = used.length ? used : found.slice(0, 1)
      texts[name] = joined(
        source.map(({ text }) => text),
        field,
      )
      if (unread) fault ||= `'${field.headers[0]}' ${field.fault} (입력값: ${unread.text})`
      else if (used.length)
        fields[name] = joined(
          used.map(({ value }) => value),
          field,
        )
      for (const { header, text, value } of found)
        if (text !== '0' && !used.some((cell) => cell.value === value)) leftOut.push(header.trim())
    }
    const missing = Object.keys(sheet.required).find((name) => !(name in fields))
    if (missing) fault ||= sheet.required[missing]!
    return { rowIndex: Number(rowIndex) || index + 2, fields, texts, fault, cells, leftOut } as ReadRow<Of>
  })
}

const listed = (rows: readonly { rowIndex: number }[]) =>
  rows.length > 5 ? `${rows.length}개 행` : `${rows.map(({ rowIndex }) => rowIndex).join(', ')}행`

/**
 * Remarks on a file: unknown columns, values without a field, totals, sample rows, hidden rows and unread sheets. `others` are
 * known columns that are not imported.
 */
export function remarksOf(
  sheet: Sheet,
  { rows, hiddenRows, otherSheets }: SheetContent,
  others: readonly string[] = [],
): string[] {
  const { headers, records, rowsBelow } = recordsOf(sheet, rows)
  const known = new Set([...knownHeaders(sheet), ...others].map(plainHeader))
  const ignored = headers.filter((header) => !known.has(plainHeader(header)))
  const totals = records.filter(({ rowIndex: _, ...cells }) => isTotal(cells))
  const sample = Object.entries(sheet.sample)
  const samples = records.filter((record) => {
    const texts = new Set(Object.values(record))
    return sample.length > 0 && sample.every(([, text]) => texts.has(text!))
  })
  const leftOut = new Map<string, ReadRow<Sheet>[]>()
  for (const row of readRecords(sheet, records))
    for (const header of row.fault ? [] : new Set(row.leftOut))
      leftOut.set(header, [...(leftOut.get(header) ?? []), row])
  const listedColumns = [...leftOut].map(([header, found]) => `${header}(${listed(found)})`)
  return [
    ignored.length && `인식되지 않아 무시되는 열: ${ignored.join(', ')}`,
    listedColumns.length && `다른 열과 겹쳐 저장되지 않는 값: ${listedColumns.join(', ')}`,
    totals.length && `합계 행으로 보입니다: ${listed(totals)}`,
    samples.length && `템플릿의 예시가 그대로 있습니다: ${listed(samples)}`,
    rowsBelow && `"이하여백" 아래의 ${rowsBelow}개 행은 읽지 않습니다.`,
    hiddenRows && `필터 등으로 숨겨진 ${hiddenRows}개 행은 읽지 않습니다.`,
    otherSheets.length && `첫 번째 시트만 읽습니다. 읽지 않는 시트: ${otherSheets.join(', ')}`,
  ].filter((text) => typeof text === 'string')
}
