/*
 * Checks that raw sheet rows, once read by `readSentRows`, are counted and worded as they should
 * be.
 */
import { readSentRows } from '@bridge/imports/read-rows'
import { ORDER_SHEET } from '@bridge/imports/columns'
import { expect, test } from 'vitest'
import { buildOrderMigrationPreview, orderPreviewLines } from './order-preview'

test('only valid rows count as new orders', () => {
  const row = (fields: Record<string, string>) => ({
    고객명: '김하늘',
    주문일자: '2026-01-05',
    인정번호: 'L0011112222',
    ...fields,
  })
  // Two rows stay valid: the second counts as 대여, and its number ' - ' as missing. The third lacks
  // a number too, but is refused for its date.
  const records = [
    row({}),
    row({ 구분: '렌탈', 인정번호: ' - ' }),
    row({ 주문일자: '작년 봄', 인정번호: '' }),
    row({ 고객명: '' }),
    row({ 구분: '춤' }),
  ]
  const preview = buildOrderMigrationPreview(readSentRows(ORDER_SHEET, records))
  expect(preview).toEqual({
    rowCount: 2,
    typeCounts: { 구입: 1, 대여: 1 },
    missingNameCount: 1,
    missingRegNumCount: 1,
  })
  expect(orderPreviewLines(preview, [])[0].text).toBe(
    '**총 2건**이 새 주문서로 등록됩니다. (구입 1건 · 대여 1건)',
  )
})
