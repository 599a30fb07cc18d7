/*
 * Checks how a customer record is turned into the portal's names, product lines, documents and
 * summary. The functions need no setup, and the last two tests share the record `info`.
 */
import type { CrawlClientInfo, CrawlProduct } from '@bridge'
import { expect, test } from 'vitest'
import {
  buildTaxItems,
  describeClaim,
  extractEquipmentCode,
  matchDiabetesType,
  matchInsulinType,
  usageLines,
} from './claim-fields'

// "1 형" covers the optional space in the pattern, and "당뇨" alone names no type, hence null.
test.each([
  ['제2형 당뇨', '제2형당뇨'],
  ['1 형', '제1형당뇨'],
  ['임신성', '임신성당뇨'],
  ['당뇨', null],
])('type of diabetes: "%s" is %s', (text, kind) => expect(matchDiabetesType(text)).toBe(kind))

test.each([
  ['인슐린 미투여', '미투여'],
  ['투여', '투여'],
  ['', null],
])('use of insulin: "%s" is %s', (text, use) => expect(matchInsulinType(text)).toBe(use))

test('each product gives a line with its code and total', () => {
  const product = (barcode: string, quantity: unknown, price: number) =>
    ({ barcode, quantity, price }) as CrawlProduct
  // The second code is trimmed, and the quantity "x" counts as 0, so its total is 0 × 1000 = 0.
  expect(usageLines([product('ABC-1 (12345)', 3, 1000), product(' 777 ', 'x', 1000)])).toEqual([
    { code: '12345', quantity: 3, total: 3000 },
    { code: '777', quantity: 0, total: 0 },
  ])
  expect(extractEquipmentCode(null)).toBe('')
})

/**
 * Mixes both spellings, `purchaseDate` and `payment_days`, with a blank invoice number and a
 * numeric receipt number.
 */
const info = {
  name: '홍길동',
  diabetesType: '2형',
  diseaseCode: 'E11',
  diseaseName: '당뇨',
  purchaseDate: '2026-03-06',
  payment_days: 90,
  taxInvoice: 'T-1',
  taxInvoiceDate: '2026-03-06',
  taxInvoiceAmount: 5000,
  taxInvoice2: ' ',
  cashReceipt: 7,
} satisfies CrawlClientInfo

test('documents without a number are left out', () => {
  expect(buildTaxItems(info)).toEqual([
    { label: '세금계산서', docType: '전자세금계산서', date: '20260306', docNo: 'T-1', amount: '5000' },
    { label: '현금영수증', docType: '현금영수증', date: '', docNo: '7', amount: '' },
  ])
})

test('the summary of a claim leaves out empty fields', () => {
  // The blank second invoice is not counted, and missing products count as 0.
  expect(describeClaim(info, { files: ['a'] })).toBe(
    '청구 정보 — 당뇨구분: 제2형당뇨 | 상병: E11 당뇨 | 구입일: 2026.03.06 | 지급일수: 90일 | 제품: 0건 | 국세청: 2건 | 첨부: 1건',
  )
})
