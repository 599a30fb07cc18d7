/*
 * Checks that bytes of workbooks and text files become rows of clean text. Workbooks are built in
 * memory, written to bytes and read back, so no sample files are needed. The library reader is
 * held against literal rows; the quick reader is then held against the library reader on the same
 * bytes.
 */
import * as library from '@e965/xlsx'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readAnySheet, readQuickSheet } from './read-sheet'

const headers = ['거래처명', '전화번호', '등록일', '금액']
const zone = process.env.TZ
// In a zone ahead of UTC, a day built at local midnight but printed in UTC would come out one day
// early.
beforeAll(() => void (process.env.TZ = 'Asia/Seoul'))
afterAll(() => void (process.env.TZ = zone))

function workbook(bookType: 'xlsx' | 'biff8' = 'xlsx'): Uint8Array {
  const sheet = library.utils.aoa_to_sheet([
    ['거래처 목록'],
    [],
    headers,
    ['보기요양원', 1012345678, 46027, 1200],
    ['숨긴 행', 1, 46027, 1],
    ['\u00a0새솔의원'.normalize('NFD'), '02–000–0000', 46027.999, 20240115],
  ])
  // The format pads ten digits to eleven: 1012345678 shows as 01012345678.
  Object.assign(sheet.B4, { z: '00000000000' })
  Object.assign(sheet.D4, { z: '#,##0' })
  for (const cell of [sheet.C4, sheet.C5, sheet.C6]) Object.assign(cell, { z: 'yyyy-mm-dd' })
  sheet['!rows'] = [{}, {}, {}, {}, { hidden: true }]
  const book = library.utils.book_new()
  library.utils.book_append_sheet(book, sheet)
  return new Uint8Array(library.write(book, { type: 'array', bookType, cellStyles: true }))
}

test('filled rows are read without hidden ones and with formatted values', () => {
  // The slice skips the title and the header row; the empty row between them is already dropped,
  // yet `rowIndex` still counts it.
  expect(readAnySheet(library, workbook()).rows.slice(2)).toEqual([
    { rowIndex: 4, cells: ['보기요양원', '01012345678', '2026-01-05', '1200'] },
    { rowIndex: 6, cells: ['새솔의원', '02-000-0000', '2026-01-05', '20240115'] },
  ])
  expect(readAnySheet(library, workbook('biff8')).rows.at(-1)!.cells).toEqual([
    '새솔의원',
    '02-000-0000',
    '2026-01-05',
    '20240115',
  ])
})

test('text files in a Korean code page keep letters and zeros', () => {
  // 0xc0 never occurs in UTF-8, so the strict decoder throws and the Korean one takes over.
  const line = [0xc0, 0xcc, 0xb8, 0xa7, ...new TextEncoder().encode(',010,2026-01-05\n')]
  expect(readAnySheet(library, new Uint8Array(line)).rows[0].cells).toEqual(['이름', '010', '2026-01-05'])
})

test('a text file that begins with "P" is read as text', () => {
  const rows = readAnySheet(library, new TextEncoder().encode('PC,거래처명\n가,보기요양원\n')).rows
  expect(rows.map(({ cells }) => cells)).toEqual([
    ['PC', '거래처명'],
    ['가', '보기요양원'],
  ])
})

/**
 * A row without filled cells gives -1 + 1 = 0, hence an empty list.
 */
const trimmed = (cells: string[]) => cells.slice(0, cells.findLastIndex(Boolean) + 1)
test('the quick reader returns the same as the library', () => {
  const sheet = library.utils.aoa_to_sheet([
    ['이름 & <호>', '메모'],
    ['숨긴 행'],
    ['김하늘', 'a_b "c"\n둘째 줄', 7, 0.1, true],
    [],
    [20240115, 46027.5, 46027, '  빈칸  '],
  ])
  delete sheet.E3
  Object.assign(sheet.A5, { z: '#,##0' })
  Object.assign(sheet.B5, { z: 'yyyy"년" m"월" d"일"' })
  Object.assign(sheet.C5, { z: 'm/d/yy' })
  sheet['!rows'] = [{}, { hidden: true }]
  const book = library.utils.book_new()
  for (const [name, content] of Object.entries({ '1월': sheet, Sheet2: {}, '2월': sheet, 숨김: sheet }))
    library.utils.book_append_sheet(book, content, name)
  // Matched to the sheets by position, so the fourth is hidden.
  book.Workbook = { Sheets: [{}, {}, {}, { Hidden: 1 }] }
  // Texts are stored in a shared table or in the cells themselves.
  for (const bookSST of [true, false]) {
    const bytes = new Uint8Array(
      library.write(book, { type: 'array', bookType: 'xlsx', cellStyles: true, bookSST }),
    )
    const slow = readAnySheet(library, bytes)
    // Only the library's rows are trimmed, so the quick reader must not return trailing blanks.
    slow.rows = slow.rows.map((row) => ({ ...row, cells: trimmed(row.cells) }))
    expect(readQuickSheet(bytes)).toEqual(slow)
    // The empty fourth row does not count as hidden, nor `Sheet2` as a further sheet.
    expect(slow).toMatchObject({ hiddenRows: 1, otherSheets: ['2월'] })
    expect(slow.rows.at(-1)!.cells).toEqual(['20240115', '2026-01-05', '2026-01-05', '빈칸'])
  }
  // A telephone number with a zero only in its format, and another file type.
  expect([readQuickSheet(workbook()), readQuickSheet(workbook('biff8'))]).toEqual([null, null])
})
