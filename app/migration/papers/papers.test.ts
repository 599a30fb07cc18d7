/*
 * Tests the path from sheet rows to papers ready for matching: the tariff that turns amounts into
 * devices, the reading of invoices and receipts, the joining of invoices and the slots of
 * receipts. The sheets are built in memory, so neither a workbook nor a server is needed. Expected
 * amounts are written out, so a change of the tariff shows up here.
 */
import { expect, test } from 'vitest'
import type { PaperClaim } from '@bridge/imports/paper-numbers'
import { joinInvoices, readInvoices } from './invoices'
import { readReceipts, withSlots } from './receipts'
import { OXYGEN_TAX_INVOICE_TARIFF } from './tariff'

/**
 * Row numbers start at 1, as in a workbook.
 */
const sheet = (...rows: string[][]) => ({
  rows: rows.map((cells, at) => ({ rowIndex: at + 1, cells })),
  hiddenRows: 0,
  otherSheets: [],
})
const headers = ['성함', '주민등록번호', '자격유형', '구분', '승인번호', '작성일자', '합계금액']

test('the amount of an invoice determines eligibility and device', () => {
  const said = [...OXYGEN_TAX_INVOICE_TARIFF].map(
    ([amount, { subType, category }]) => `${amount} ${subType} ${category}`,
  )
  // Two eligibilities with five amounts each give ten entries. Two equal amounts would overwrite
  // each other in the Map and shorten the list. Both sides are sorted, so the order of entries
  // does not matter.
  expect(said.sort()).toEqual(
    [
      ...['108000 일반 가정용', '120000 차상위 가정용', '90000 일반 휴대용', '100000 차상위 휴대용'],
      ...['180000 일반 휴대용', '200000 차상위 휴대용', '198000 일반 동시접수', '220000 차상위 동시접수'],
      ...['288000 일반 동시접수', '320000 차상위 동시접수'],
    ].sort(),
  )
})

test('invoices are read by headers below a title, or by fixed columns from the ninth row', () => {
  const row = ['김가온', '500101-1000001', '일반', '가정용', 'N1', '20260120', '108,000원']
  expect(readInvoices(sheet(['1월 세금계산서'], headers, row)).rows).toMatchObject([
    { recipientName: '김가온', taxInvoiceDate: '2026-01-20', supplyAmount: 108_000, taxInvoiceNumber: 'N1' },
  ])
  // The device is left blank here, so 180000 has to supply 휴대용.
  const [unsaid] = readInvoices(
    sheet(headers, ['김가온', '500101', '일반', '', 'M1', '20260120', '180000']),
  ).rows
  expect(unsaid.category).toBe('휴대용')
  // Eight filler rows without known headers put the data in the ninth row, where columns are taken
  // by position: the amount is the 13th cell. 120000 yields both 차상위 and 가정용, and the missing
  // approval number is replaced by one made of the date and 8.
  const blank = Array.from({ length: 8 }, (_, at) => [`줄 ${at}`])
  const line = ['', '2026-01-20', '5001011', '', '김가온', ...Array<string>(7).fill(''), '120000']
  expect(readInvoices(sheet(...blank, line)).rows).toMatchObject([
    { subType: '차상위', isTypeOfAmount: true, category: '가정용', taxInvoiceNumber: 'TI-20260120-8' },
  ])
})

test('home and portable invoice of one month are joined; other months stay separate', () => {
  const { rows } = readInvoices(
    sheet(
      headers,
      ['김가온', '500101', '일반', '', 'H1', '2026-01-20', '108000'],
      ['김가온', '500101', '일반', '', 'M1', '2026-01-21', '180000'],
      ['김가온', '500101', '일반', '', 'H2', '2026-02-20', '108000'],
    ),
  )
  // This claim has no end date for either device. The copy with both dates is the one that lets H1
  // and M1 become a single row.
  const claim = { num: 1, name: '김가온', number: '5001011000001', status: '환자등록' } as PaperClaim
  const both = { ...claim, home_end_date: '2026-01-31', mobile_end_date: '2026-01-31' }
  const numbers = (claims: PaperClaim[]) =>
    joinInvoices(rows, claims).map(({ taxInvoiceNumber }) => taxInvoiceNumber)
  // H1 and M1 share January and are joined, with 108,000 + 180,000 = 288,000 as the amount. H2 is
  // of February and stays alone.
  expect(numbers([both])).toEqual(['H1 / M1', 'H2'])
  expect(numbers([claim])).toEqual(['H1', 'M1', 'H2'])
  expect(joinInvoices(rows, [both])[0]).toMatchObject({
    category: '동시접수',
    supplyAmount: 288_000,
    supplyAmountDisplay: '108,000 / 180,000',
  })
})

test('approved receipts are read with birthday or telephone, and two a month get slots', () => {
  const head = ['거래일시', '승인번호', '발급수단', '거래구분', '총거래금액']
  const { receipts, notApproved } = readReceipts(
    sheet(
      head,
      ['20260105143000', '1', '5001011000001', '승인', '12,000'],
      ['2026.1.6 09:00', '2', '010-1234-5678', '0', '20000'],
      ['20260107', '3', '500101', '취소', '12000'],
    ),
  )!
  // '승인' and '0' both count as approved, so only the row with '취소' is counted here.
  expect(notApproved).toBe(1)
  expect(receipts).toMatchObject([
    { transactionDate: '2026-01-05', birth6: '500101', phone: null, category: '가정용' },
    { transactionDate: '2026-01-06', birth6: null, phone: '01012345678', category: '휴대용' },
  ])
  const [first] = receipts
  const february = { ...first, transactionDate: '2026-02-05' }
  const cancelled = { ...first, totalAmount: -12_000 }
  // The cancellation gets slot 1 without being counted. The three equal receipts then get 1, 2 and
  // none, and February starts again at 1.
  const { rows, leftOut } = withSlots([cancelled, first, first, first, february])
  expect([rows.map(({ slotNumber }) => slotNumber), leftOut]).toEqual([[1, 1, 2, 1], 1])
  // Patients with the same birthday have their own slots.
  const born = (issuanceMethod: string) => ({ ...first, issuanceMethod, birth6: '500101' })
  // The whole number takes precedence over birth6 as the key. By birthday alone the second
  // person's receipts would be the third and fourth of the month and be left out.
  const couple = ['5001011000001', '5001012000002'].flatMap((number) => [born(number), born(number)])
  expect(withSlots(couple).rows.map(({ slotNumber }) => slotNumber)).toEqual([1, 2, 1, 2])
  expect(readReceipts(sheet(['이름', '금액']))).toBeNull()
})
