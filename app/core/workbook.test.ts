/*
 * Writes a workbook, loads its bytes again with exceljs and compares names, values, formats and
 * views.
 */
import excel from 'exceljs'
import { expect, test } from 'vitest'
import { writeWorkbook } from './workbook'

test('a workbook holds its tables as they were given, amounts as numbers', async () => {
  const bytes = await writeWorkbook([
    {
      name: '산소[1/2]',
      columns: [
        { header: '성함', width: 15 },
        { header: '금액', width: 13, format: '#,##0' },
      ],
      rows: [
        ['=1+1', 120_000],
        ['이하늘', null],
      ],
    },
    { name: '빈 표', columns: [{ header: '월', width: 8 }], rows: [], look: { frozen: false } },
  ])
  const book = new excel.Workbook()
  await book.xlsx.load(await bytes.arrayBuffer())
  const [first, empty] = book.worksheets
  // Each forbidden character becomes a blank, also the last one.
  expect(first.name).toBe('산소 1 2 ')
  // exceljs counts rows and columns from 1, hence the slice and the leading holes. "=1+1" stays
  // text.
  expect(first.getSheetValues().slice(1)).toEqual([
    [, '성함', '금액'],
    [, '=1+1', 120_000],
    [, '이하늘'],
  ])
  expect(first.getCell('B2').numFmt).toBe('#,##0')
  // A table without rows still has its head row.
  expect([first.views[0].state, empty.rowCount]).toEqual(['frozen', 1])
})
