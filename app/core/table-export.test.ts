// @vitest-environment happy-dom
import { read, utils } from '@e965/xlsx'
import { afterEach, expect, test, vi } from 'vitest'
import { $globalState } from './global-state'
import { $toast } from './notify'
import { saveWorkbook, tableHtml, type ExportTable } from './table-export'
import { writeWorkbook } from './xlsx'

/**
 * Hoisted along with `vi.mock`, whose factory would otherwise refer to a constant that isn't set
 * yet.
 */
const save = vi.hoisted(() => vi.fn())
vi.mock('./save-file', () => ({ saveFile: save }))
afterEach(() => vi.restoreAllMocks())

/**
 * Awkward on purpose: the name has characters that a sheet name can't hold, the first text looks
 * like a formula and contains markup and a control character, and one amount is missing.
 */
const table: ExportTable = {
  name: '산소[1/2]',
  facts: ['2건'],
  columns: [
    { header: '성함', width: 15 },
    { header: '금액', width: 13, isAmount: true },
  ],
  rows: [
    ['=1+1 <b>&\u0001', 120_000],
    ['이하늘', null],
  ],
  redRows: [1],
}

test('a workbook holds its tables as they were given, amounts as numbers, texts as texts', () => {
  const empty = { name: '빈 표', columns: [{ header: '월' }], rows: [], isBoxed: true }
  const book = read(writeWorkbook([table, empty]), { cellStyles: true, cellNF: true })
  // Each of `[`, `/` and `]` becomes a space, which leaves one at the end.
  expect(book.SheetNames).toEqual(['산소 1 2 ', '빈 표'])
  const [first, second] = book.SheetNames.map((name) => book.Sheets[name])
  // The control character is dropped, "=1+1" stays a text instead of being calculated, and the
  // null amount leaves no cell, so the last row has one entry.
  expect(utils.sheet_to_json(first, { header: 1 })).toEqual([
    ['성함', '금액'],
    ['=1+1 <b>&', 120_000],
    ['이하늘'],
  ])
  expect(first.B2).toMatchObject({ t: 'n', z: '#,##0' })
  // The filter covers the head and both rows; a boxed table gets none.
  expect([first['!autofilter'], second['!autofilter']]).toEqual([{ ref: 'A1:B3' }, undefined])
  expect(utils.sheet_to_json(second, { header: 1 })).toEqual([['월']])
})

test('on paper nothing in a table is markup, and many columns lie on their side', () => {
  const html = tableHtml(table)
  expect(html).toContain('<td>=1+1 &lt;b&gt;&amp;')
  expect(html).toContain('<td class="amount">120,000원</td>')
  // Seven columns of 15 characters make 105, over the limit of 100; the table itself has 15 + 13 =
  // 28 and stays upright.
  const wide = { ...table, columns: Array.from({ length: 7 }, () => table.columns[0]) }
  expect([html, tableHtml(wide)].map((one) => one.includes('landscape'))).toEqual([false, true])
})

test.each([
  ['admin', false, true],
  ['test', false, false],
  ['test', true, true],
])('%s saves a table (open to all: %s): %s', async (id, openToAll, isSaved) => {
  save.mockClear()
  const warned = vi.spyOn($toast, 'warning')
  $globalState.id = id
  expect(await saveWorkbook('목록.xlsx', table, { openToAll })).toBe(isSaved)
  expect(save).toHaveBeenCalledTimes(isSaved ? 1 : 0)
  expect(warned).toHaveBeenCalledTimes(isSaved ? 0 : 1)
})
