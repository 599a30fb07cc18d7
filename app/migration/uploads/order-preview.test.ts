import { expect, test } from 'vitest'
import { buildOrderMigrationPreview, orderPreviewLines } from './order-preview'

test('only rows that become orders are counted as new ones', () => {
  const row = (rowIndex: number, fields: Record<string, string>) =>
    ({ rowIndex, 고객명: '김하늘', 주문일자: '2026-01-05', 인정번호: 'L1', ...fields }) as never
  const records = [
    row(2, {}),
    row(3, { 구분: '대여', 인정번호: ' - ' }),
    row(4, { 주문일자: '작년 봄', 인정번호: '' }),
    row(5, { 고객명: '' }),
  ]
  const preview = buildOrderMigrationPreview(['고객명', '주문일자', '색깔'], records)!
  expect(preview).toEqual({
    rowCount: 2,
    typeCounts: { 구입: 1, 대여: 1 },
    missingNameCount: 1,
    missingRegNumCount: 1,
    ignoredHeaders: ['색깔'],
  })
  expect(orderPreviewLines(preview)[0].text).toBe(
    '**총 2건**이 새 주문서로 등록됩니다. (구입 1건 · 대여 1건)',
  )
})
