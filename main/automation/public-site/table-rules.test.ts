import { expect, test } from 'vitest'
import { pairsToRecord, parseTotalInfo } from './table-rules'

test.each([
  ['총 1,230건 (1/123 페이지)', '1,230', { totalCount: 1230, currentPage: 1, totalPages: 123 }],
  ['총 7건 ( 2 / 3페이지 )', ' 7 ', { totalCount: 7, currentPage: 2, totalPages: 3 }],
  ['조회 결과', null, { totalCount: 0, currentPage: 1, totalPages: 1 }],
])('total and pages in "%s"', (text, count, info) => expect(parseTotalInfo(text, count)).toEqual(info))

test('each value belongs to the header in front of it; the first match counts', () => {
  const cells = [
    { isHeader: true, text: ' 품목관리번호 ' },
    { isHeader: false, text: ' A1 ' },
    { isHeader: true, text: '모델명(규격)' },
    { isHeader: false, text: 'M' },
    { isHeader: true, text: '모델명' },
    { isHeader: false, text: 'other' },
    { isHeader: true, text: '고시가격' },
  ]
  const fields = { code: '품목관리번호', model: /모델명/, price: '고시가격' }
  expect(pairsToRecord(cells, fields)).toEqual({ code: 'A1', model: 'M', price: '' })
})
