/*
 * Joins the routes of the migration pages into one list and handles three requests itself. Two of
 * them follow each other: convert turns a source sheet into records keyed by the wanted column
 * names, and styledWorkbook writes such records into a workbook. The third, sheet, writes headers
 * and rows as they were sent.
 */
import { withoutSpaces } from '@bridge/imports/person'
import { letterOf } from '@bridge/imports/read-rows'
import { refuse, unwrapped, workbookReply, writeWorkbook, type Call, type Route, type Row } from '../engine'
import { insurerHistoryRoutes } from './insurer-history'
import { insurerSiteRoutes } from './insurer-site'
import { orderImportRoutes } from './orders'
import { paperNumberRoutes } from './paper-numbers'
import { stockImportRoutes } from './stock'
import { templateRoutes } from './templates'
import { unitHistoryRoutes } from './unit-history'

/** Creates a workbook from rows of the page. */
function sheet({ sent }: Call) {
  const { headers, rows, widths } = sent
  const name = String(sent.name || '목록')
  if (!headers.length) refuse(400, '엑셀로 만들 내용이 없습니다.')
  return workbookReply(`${name}.xlsx`, { name, headers, rows, widths })
}

/** Maps columns by equal headers. Calls no outside service. */
function convert({ sent }: Call): Row {
  const rows: unknown[][] = (sent.fullSourceData ?? sent.sourceExcelData ?? []).filter(Array.isArray)
  const fields: string[] = sent.fixedHeaders ?? sent.targetFields ?? []
  if (fields.some((field) => typeof field !== 'string')) refuse(400, '열 이름은 글자여야 합니다.')
  // Counts for each row how many wanted columns it names, to find the header row below any titles.
  const counts = rows.map(
    (row) =>
      fields.filter((field) => row.some((cell) => withoutSpaces(cell) === withoutSpaces(field))).length,
  )
  // The first row with the highest count wins: [0, 3, 3] gives 1. Without rows the index is -1, so
  // the next check refuses that as well as a highest count of 0.
  const start = counts.indexOf(Math.max(...counts))
  if (!counts[start]) refuse(400, '템플릿과 같은 이름의 열을 찾을 수 없습니다.')
  const headers = rows[start].map(withoutSpaces)
  // A missing column gets -1, which later reads as an empty cell and leads to a warning. Of two
  // equal headers, the first is used.
  const columns = fields.map((field) => headers.indexOf(withoutSpaces(field)))
  const data = rows.slice(start + 1)
  // Measured on the data, since rows can be longer than the header row. The 0 covers a sheet
  // without data rows.
  const width = Math.max(...data.map((row) => row.length), 0)
  // Lists unused columns that contain something, by header or else by column letter, so that no
  // data is dropped silently.
  const others = Array.from({ length: width }, (_, at) => {
    const count = columns.includes(at) ? 0 : data.filter((row) => withoutSpaces(row[at])).length
    return count ? [`${headers[at] || letterOf(at)}(${count}개 행)`] : []
  }).flat()
  const warn = (text: string, names: string[]) =>
    names.length ? [{ type: 'warning', message: `${text}: ${names.join(', ')}` }] : []
  return {
    mappedData: data.map((row) =>
      Object.fromEntries(fields.map((field, at) => [field, row[columns[at]] ?? ''])),
    ),
    warnings: [
      ...warn(
        '원본에 없는 열은 비워 두었습니다',
        fields.filter((_, at) => columns[at] < 0),
      ),
      ...warn('양식에 없는 열은 옮기지 않았습니다', others),
    ],
  }
}

function styledWorkbook({ sent }: Call) {
  const headers: string[] = sent.fixedHeaders ?? []
  // The headers fix the order of the cells; a record without a header's key gets an empty cell
  // there.
  const rows = ((sent.mappedData ?? []) as Row[]).map((record) =>
    headers.map((header) => record[header] ?? ''),
  )
  const name = String(sent.category ?? '이관')
  const fileName = `${name}_이관템플릿.xlsx`
  const base64Data = writeWorkbook({ name, headers, rows }).toString('base64')
  return unwrapped({ success: true, base64Data, fileName })
}

export const migrationRoutes: Route[] = [
  ...templateRoutes,
  { on: 'POST /downloadCareDashboardExcel', required: ['headers[]', 'rows[]'], run: sheet },
  {
    on: 'POST /analyzeExcel',
    required: ['fixedHeaders[]?', 'fullSourceData[]?', 'sourceExcelData[]?', 'targetFields[]?'],
    run: convert,
  },
  { on: 'POST /generateStyledExcel', required: ['mappedData[]', 'fixedHeaders[]'], run: styledWorkbook },
  ...orderImportRoutes,
  ...stockImportRoutes,
  ...unitHistoryRoutes,
  ...paperNumberRoutes,
  ...insurerHistoryRoutes,
  ...insurerSiteRoutes,
]
