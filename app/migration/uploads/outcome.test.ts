/*
 * Checks the texts and counts shown after an import, from the title of the whole result down to
 * the error and values of a single refused row.
 */
import { expect, test } from 'vitest'
import { countsOf, failedRowDataText, migrationErrorMessage, outcomeOf } from './outcome'

// Skipped rows keep the fifth case from being a total failure, although none was processed.
test.each([
  [{}, 'success', '주문서 이관 완료', '0건 이관 완료'],
  [{ rowsProcessed: 3 }, 'success', '주문서 이관 완료', '3건 이관 완료'],
  [{ rowsProcessed: 3, rowsFailed: 1 }, 'warning', '주문서 이관 일부 완료', '3건 이관 완료, 1건 실패'],
  [{ rowsFailed: 2 }, 'error', '주문서 이관 실패', '2건 모두 이관에 실패했습니다. 실패 사유를 확인해주세요.'],
  [{ rowsSkipped: 81, rowsFailed: 7 }, 'warning', '주문서 이관 일부 완료', '81건 중복 스킵, 7건 실패'],
  [
    { rowsProcessed: 5, rowsSucceeded: 5, rowsDuplicated: 2, rowsFailed: 1 },
    'warning',
    '주문서 이관 일부 완료',
    '5건 이관, 2건 중복, 1건 실패',
  ],
])('%o', (result, kind, title, notice) =>
  expect(outcomeOf('주문서', result)).toEqual({ kind, title, notice }),
)

test('a separate count of duplicates replaces new, changed and skipped rows', () => {
  const labels = (result: object) => countsOf(result).map(({ label, count }) => `${label} ${count}`)
  // The total is 5 processed plus 1 failed. The 2 duplicates are not added to it.
  const both = { rowsProcessed: 5, rowsSucceeded: 5, rowsDuplicated: 2, rowsFailed: 1 }
  expect(labels(both)).toEqual(['총 처리 6', '성공 5', '중복 2', '실패 1'])
  expect(labels({ rowsProcessed: 2, rowsSkipped: 4 })).toEqual([
    ...['총 처리 2', '성공 2', '신규 0', '업데이트 0', '중복 스킵 4', '실패 0'],
  ])
})

// The lower-case 'duplicate entry' shows that case is ignored. A Korean message passes unchanged,
// and a missing one leaves the parentheses empty.
test.each([
  ["Column 'orderdate' cannot be null", /^'주문일자' 값이 비어 있습니다/],
  ["Data too long for column 'memo' at row 1", /^'memo' 값이 너무 깁니다/],
  ["Incorrect datetime value: '어제' for column 'rental_start' at row 1", /'대여시작일' .*\(입력값: 어제\)$/],
  ["duplicate entry 'x'", /^이미 등록된/],
  ['connect ETIMEDOUT', /^서버 연결이/],
  ['고객명이 없습니다.', /^고객명이 없습니다\.$/],
  [undefined, /^저장 중 오류가 발생했습니다\. \(\)$/],
])('%s', (error, words) => expect(migrationErrorMessage(error)).toMatch(words))

test('the values of a refused row are shown with their headers', () => {
  // `companykey` and the empty date are dropped, while 비고 is no known column name and stands as it
  // is.
  const data = { companykey: 43, orderdate: '', name: '김하늘', 비고: '메모' }
  expect(failedRowDataText(data)).toBe('고객명: 김하늘 · 비고: 메모')
})
