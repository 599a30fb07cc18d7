import { utils, write, type WorkSheet } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { readWorkbook } from '../../../server/engine'
import { readSheet, underHeaders } from './read-workbook'

const headers = ['거래처명', '전화번호', '등록일', '금액']
function workbook(change: (sheet: WorkSheet) => void): Uint8Array {
  const day = new Date(2026, 0, 5)
  const sheet = utils.aoa_to_sheet(
    [
      ['거래처 목록'],
      [],
      headers,
      ['보기요양원', 1012345678, day, 1200],
      ['숨긴 행', 1, day, 1],
      ['새솔의원', '02-000-0000'],
    ],
    { cellDates: true },
  )
  change(sheet)
  const book = utils.book_new()
  utils.book_append_sheet(book, sheet)
  return new Uint8Array(write(book, { type: 'array', bookType: 'xlsx', cellStyles: true }))
}

test('page and server read the same rows: below titles, without hidden ones, numbers and days as people see them', async () => {
  const bytes = workbook((sheet) => {
    sheet.B4.z = '00000000000'
    sheet.D4.z = '#,##0'
    sheet['!rows'] = [{}, {}, {}, {}, { hidden: true }]
  })
  const { records } = underHeaders(await readSheet(new Blob([bytes as BlobPart])), headers)
  expect(records).toEqual([
    { rowIndex: 4, 거래처명: '보기요양원', 전화번호: '01012345678', 등록일: '2026-01-05', 금액: '1200' },
    { rowIndex: 6, 거래처명: '새솔의원', 전화번호: '02-000-0000', 등록일: '', 금액: '' },
  ])
  const asText = (row: object) =>
    Object.fromEntries(
      Object.entries(row).map(([name, value]) => [name, name === 'rowIndex' ? value : String(value ?? '')]),
    )
  expect(readWorkbook(bytes, headers).map(asText)).toEqual(records)
})
