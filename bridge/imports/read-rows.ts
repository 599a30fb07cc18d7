import { isBlank, type Field } from './fields'
import { RefusedWorkbook, type SheetContent, type SheetRow } from './read-sheet'

type Fields = Record<string, Field>

/** The columns of one kind of workbook. */
export interface Sheet<Of extends Fields = Fields> {
  fields: Of
  /** Error text for a row without this field. A file without its column is refused. */
  required: { [Name in keyof Of]?: string }
  /** Sample row of the template. */
  sample: { [Name in keyof Of]?: string }
}

export const sheetOf = <Of extends Fields>(
  fields: Of,
  required: Sheet<Of>['required'],
  sample: Sheet<Of>['sample'],
): Sheet<Of> => ({ fields, required, sample })

/** Blank cells are absent, so that an import changes nothing. */
export type FieldsOf<Of extends Sheet> = {
  [Name in keyof Of['fields']]?: Of['fields'][Name] extends Field<infer Value> ? Value : never
}

export interface ReadRow<Of extends Sheet> {
  /** Row number in the sheet, from 1. */
  rowIndex: number
  fields: FieldsOf<Of>
  /** Error text; "" for a valid row. */
  fault: string
  /** The original cells by the file's headers. */
  cells: Record<string, string>
}

export interface Reading<Of extends Sheet> {
  rows: ReadRow<Of>[]
  /** The file's header of each field. */
  headers: { [Name in keyof Of['fields']]?: string }
  /** What was not read, for the user. */
  remarks: string[]
}

const templateFields = ({ fields }: Sheet) => Object.entries(fields).filter(([, { isExtra }]) => !isExtra)

export const templateHeaders = (sheet: Sheet): string[] =>
  templateFields(sheet).map(([, { headers }]) => headers[0])

export const sampleCells = (sheet: Sheet): string[] =>
  templateFields(sheet).map(([name]) => sheet.sample[name] ?? '')

/** "* 고객명", "고객 명(필수)" → "고객명". Other brackets belong to the name: "연락처(보호자)". */
const plainHeader = (header: string): string => header.replace(/[\s*]|\((필수|선택)\)/g, '')

const namesOf = (fields: readonly Field[]) =>
  new Set(fields.flatMap(({ headers }) => headers.map(plainHeader)))

/** An approval box and several titles fit above the headers. */
const HEADER_WITHIN = 30

/** Index of the row with the most names of columns, among them all required ones; -1 if none has `least`. */
export function headerRow({ fields, required }: Sheet, rows: readonly SheetRow[], least = 1): number {
  const known = namesOf(Object.values(fields))
  const needed = Object.keys(required).map((name) => namesOf([fields[name]]))
  const counts = rows.slice(0, HEADER_WITHIN).map(({ cells }) => {
    const names = new Set(cells.map(plainHeader).filter((name) => known.has(name)))
    return needed.every((one) => [...one].some((name) => names.has(name))) ? names.size : 0
  })
  const most = Math.max(...counts)
  return most >= least ? counts.indexOf(most) : -1
}

/**
 * Refuses names of columns that are merged with other filled rows or columns, also in the row above: "연락처" above "본인" and
 * "자녀", but not a title above all columns. Exports merge every cell with empty neighbours, and print footers anywhere.
 */
function refuseMergedNames({ fields }: Sheet, rows: readonly SheetRow[], start: number): void {
  const known = namesOf(Object.values(fields))
  const table = rows.slice(start)
  const countOf = (cells: readonly string[], from = 0, to = Infinity) =>
    cells.filter((cell, at) => cell && at >= from && at <= to).length
  const joinsColumns = (first: number, last: number) =>
    table.some(({ cells }) => countOf(cells, first + 1, last) && (cells[first] || countOf(cells) > 2))
  for (const { rowIndex, cells, merged = [] } of rows.slice(Math.max(0, start - 1), start + 1)) {
    const distance = table[0].rowIndex - rowIndex
    for (const { first, last, isShared } of distance > 1 ? [] : merged) {
      const isTitle = distance && countOf(table[0].cells, first, last) === countOf(table[0].cells)
      const isJoined = (isShared && !distance) || (joinsColumns(first, last) && !isTitle)
      if (isJoined && known.has(plainHeader(cells[first])))
        throw new RefusedWorkbook(
          `열 이름 '${cells[first]}' 칸이 다른 칸과 병합되어 있습니다. 병합을 풀고 열마다 이름을 한 줄에 적은 뒤 다시 올려주세요.`,
        )
    }
  }
}

/** 3 → "D열" */
export function letterOf(at: number): string {
  let letters = ''
  for (let rest = at; rest >= 0; rest = Math.floor(rest / 26) - 1)
    letters = String.fromCharCode(65 + (rest % 26)) + letters
  return `${letters}열`
}

/** Each column fills one field, and each field takes one column: its first header that the file has. */
function columnsOf({ fields }: Sheet, headers: readonly string[]) {
  const free = headers.map(plainHeader)
  return Object.entries(fields).flatMap(([name, field]) => {
    const at = field.headers.map((header) => free.indexOf(plainHeader(header))).find((found) => found >= 0)
    if (at === undefined) return []
    free[at] = ''
    return [{ name, field, at }]
  })
}

/** "합계", "합계: 84명", "총 수량(개)", and Excel's own subtotals, "서울지점 요약". */
const TOTAL = /^(총?합계|[총소누]?계|총(수량|인원|건수|금액)|총(?=\d))(\(.*\))?:?([\d,.]+[명건개원]?)?$/
const isTotal = (text: string) => TOTAL.test(text.replace(/\s/g, '')) || /\S 요약$/.test(text)

const listed = (rows: readonly number[]) => (rows.length > 5 ? `${rows.length}개 행` : `${rows.join(', ')}행`)

/** Reads the rows below the headers. Cells without a field are named, except those of `ignored` columns. */
function readTable<Of extends Sheet>(
  sheet: Of,
  written: readonly string[],
  rows: readonly SheetRow[],
  ignored: readonly string[] = [],
): Reading<Of> {
  const width = rows.reduce((most, { cells }) => Math.max(most, cells.length), written.length)
  // Equal headers stay apart by blanks, which `plainHeader` ignores.
  const headers = Array.from({ length: width }, (_, at) => written[at] || letterOf(at)).map(
    (header, at, all) => header + ' '.repeat(all.slice(0, at).filter((other) => other === header).length),
  )
  const columns = columnsOf(sheet, written)
  const fieldAt = new Map(columns.map(({ name, field, at }) => [at, { name, field }]))
  /** A merged cell that crosses the headers is no value. */
  const isFilled = (cell: string, at: number) => !isBlank(cell) && cell !== written[at]
  const filled = columns.filter(({ at }) => rows.some(({ cells }) => isFilled(cells[at] ?? '', at)))
  const leftOut = new Map<string, number[]>()
  const samples: number[] = []
  const sample = Object.values(sheet.sample)

  const read = rows.map(({ rowIndex, cells, merged }): ReadRow<Of> => {
    const own: Record<string, string> = {}
    const fields: Record<string, unknown> = {}
    const unplaced: string[] = []
    let fault = ''
    let count = 0
    cells.forEach((cell, at) => {
      own[headers[at]] = cell
      if (!isFilled(cell, at)) return
      const { name = '', field } = fieldAt.get(at) ?? {}
      if ((!count++ || field?.isOwn) && isTotal(cell)) fault = '합계 행은 등록하지 않습니다.'
      const value = field ? field.read(cell) : ''
      if (field?.isOwn && merged?.some(({ first, isShared }) => isShared && first === at))
        fault ||= `'${headers[at]}' 칸이 여러 행에 병합되어 있습니다. 병합을 풀고 행마다 채워주세요.`
      if (value === undefined) fault ||= `'${field!.headers[0]}' ${field!.fault} (입력값: ${cell})`
      else if (value !== '') fields[name] = value
      else if (!field || cell !== '0') unplaced.push(headers[at].trim())
    })
    if (!count && cells.some(Boolean)) fault = '열 이름이 반복된 행입니다.'
    else if (count === 1 && filled.length > 1) fault ||= '한 칸만 채워진 행은 등록하지 않습니다.'
    const missing = Object.keys(sheet.required).find((name) => !(name in fields))
    if (missing) fault ||= sheet.required[missing]!
    if (!fault) {
      for (const header of unplaced) {
        if (!leftOut.get(header)?.push(rowIndex) && !ignored.includes(header)) leftOut.set(header, [rowIndex])
      }
      if (sample.length && sample.every((text) => cells.includes(text!))) samples.push(rowIndex)
    }
    return { rowIndex, fields: fields as FieldsOf<Of>, fault, cells: own }
  })
  const columnsLeftOut = [...leftOut].map(([header, found]) => `${header}(${listed(found)})`)
  const remarks = [
    ...(columnsLeftOut.length ? [`인식되지 않아 무시되는 열: ${columnsLeftOut.join(', ')}`] : []),
    ...(samples.length ? [`템플릿의 예시가 그대로 있습니다: ${listed(samples)}`] : []),
  ]
  const names = Object.fromEntries(columns.map(({ name, at }) => [name, headers[at]]))
  return { rows: read, headers: names as Reading<Of>['headers'], remarks }
}

/** Names hidden rows and further sheets. */
export const describeUnreadParts = ({ hiddenRows, otherSheets }: SheetContent): string[] => [
  ...(hiddenRows ? [`필터 등으로 숨겨진 ${hiddenRows}개 행은 읽지 않습니다.`] : []),
  ...(otherSheets.length ? [`첫 번째 시트만 읽습니다. 읽지 않는 시트: ${otherSheets.join(', ')}`] : []),
]

/** Reads the first sheet of a workbook. Throws a `RefusedWorkbook` if the columns can't be told. */
export function readRows<Of extends Sheet>(
  sheet: Of,
  content: SheetContent,
  ignored?: readonly string[],
): Reading<Of> {
  const { rows } = content
  const start = headerRow(sheet, rows)
  if (rows.length && start < 0) {
    const written = new Set(rows.slice(0, HEADER_WITHIN).flatMap(({ cells }) => cells.map(plainHeader)))
    const needed = Object.keys(sheet.required).map((name) => sheet.fields[name].headers)
    const isMissing = (names: readonly string[]) => !names.some((name) => written.has(plainHeader(name)))
    const [header] = needed.find(isMissing) ?? needed[0]
    throw new RefusedWorkbook(`'${header}' 열을 찾을 수 없습니다. 열 이름을 확인한 뒤 다시 올려주세요.`)
  }
  if (rows.length) refuseMergedNames(sheet, rows, start)
  const reading = readTable(sheet, rows[start]?.cells ?? [], rows.slice(start + 1), ignored)
  return { ...reading, remarks: [...reading.remarks, ...describeUnreadParts(content)] }
}

/** Reads rows that a page has sent for a preview, by the file's headers. */
export function readSentRows<Of extends Sheet>(
  sheet: Of,
  records: readonly Record<string, unknown>[],
): ReadRow<Of>[] {
  const headers = [...new Set(records.flatMap(Object.keys))].filter((header) => header !== 'rowIndex')
  const rows = records.map((record, at) => ({
    rowIndex: Number(record.rowIndex) || at + 2,
    cells: headers.map((header) => String(record[header] ?? '').trim()),
  }))
  return readTable(sheet, headers, rows).rows
}
