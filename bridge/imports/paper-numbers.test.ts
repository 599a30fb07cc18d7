/*
 * Runs rows of invoices and receipts against small sets of claims and compares the fate of each
 * row with the claim it reached. The builders' defaults fit one another, so a case spells out only
 * what differs from a plain match. Rows of one case are placed in order, and later ones see the
 * numbers stored by earlier ones. Claims such as `own` can be shared between cases because placing
 * works on copies.
 */
import { expect, test } from 'vitest'
import {
  placeInvoices,
  placeReceipts,
  type InvoiceRow,
  type PaperClaim,
  type ReceiptRow,
} from './paper-numbers'

/**
 * The default status counts as open, and only the home period is set. A case about portable
 * devices has to add a mobile date itself.
 */
const claim = (num: number, name: string, number: string, fields: Partial<PaperClaim> = {}): PaperClaim => ({
  num,
  name,
  number,
  status: '환자등록',
  patient_type: '일반',
  home_start_date: '2026-01-01',
  home_end_date: '2026-01-31',
  ...fields,
})
/**
 * The default invoice day, 2026-01-20, lies outside this period, so the date alone never leads
 * such an invoice here while a January claim fits.
 */
const february = { home_start_date: '2026-02-01', home_end_date: '2026-02-28' }
/**
 * The category matters: with "가정용" a full `tax_invoice` is not sidestepped by using `tax_invoice2`
 * of the same claim.
 */
const invoice = (fields: Partial<InvoiceRow> = {}): InvoiceRow => ({
  registrationNumber: '500101-1000001',
  recipientName: '김가온',
  subType: '일반',
  category: '가정용',
  supplyAmount: 108_000,
  taxInvoiceNumber: 'N1',
  taxInvoiceDate: '2026-01-20',
  ...fields,
})
/**
 * Without a telephone the patient is sought by `birth6`, or by `issuanceMethod` if that is given.
 * A telephone takes precedence over both.
 */
const receipt = (fields: Partial<ReceiptRow> = {}): ReceiptRow => ({
  approvalNumber: 'R1',
  transactionDate: '2026-01-20',
  totalAmount: 12_000,
  birth6: '500101',
  phone: null,
  slotNumber: 1,
  ...fields,
})

const own = claim(1, '김가온', '5001011000001')
/**
 * Yields texts such as "new 1 tax_invoice". The slots are those newly written, so a merged row
 * whose home number is already stored shows only `tax_invoice2`. A row without a claim is just
 * "none".
 */
const fates = (rows: InvoiceRow[], claims: PaperClaim[]) =>
  placeInvoices(rows, claims).map(({ fate, claim, papers = [] }) =>
    [fate, claim?.num, ...papers.map(({ slot }) => slot)].filter(Boolean).join(' '),
  )

// In the case of three invoices on one day, N1 fills January by its date. N2 finds January filled
// from this file and moves to claim 2, the only month left. N3 finds both filled for that day and
// is reported as known for claim 1. A number stored before the import does not count as filled,
// which is why N9 stays out of February.
test.each<[string, InvoiceRow[], PaperClaim[], string[]]>([
  [
    'the month of the invoice takes it',
    [invoice({ taxInvoiceDate: '2026-02-03' })],
    [own, claim(2, '김가온', own.number!, february)],
    ['new 2 tax_invoice'],
  ],
  [
    'a number that is stored is not stored again, not even in another month',
    [invoice()],
    [
      claim(1, '김가온', own.number!, { tax_invoice: 'N-1', status: '청구완료' }),
      claim(2, '김가온', own.number!, february),
    ],
    ['known 1'],
  ],
  [
    'the same row twice in one file',
    [invoice(), invoice()],
    [own, claim(2, '김가온', own.number!, february)],
    ['new 1 tax_invoice', 'known 1'],
  ],
  [
    'a full month keeps its number, and the next month is not filled in its place',
    [invoice({ taxInvoiceNumber: 'N9' })],
    [claim(1, '김가온', own.number!, { tax_invoice: 'N1' }), claim(2, '김가온', own.number!, february)],
    ['known 1'],
  ],
  [
    'an invented number of the same day is the same invoice',
    [invoice({ taxInvoiceNumber: 'TI-20260120-30' })],
    [
      claim(1, '김가온', own.number!, { tax_invoice: 'TI-20260120-8', status: '청구완료' }),
      claim(2, '김가온', own.number!, february),
    ],
    ['known 1'],
  ],
  [
    'namesakes born on one day are told apart by the whole number, else nobody gets it',
    [invoice(), invoice({ registrationNumber: '500101', taxInvoiceNumber: 'N2' })],
    [own, claim(2, '김가온', '5001012000002')],
    ['new 1 tax_invoice', 'none'],
  ],
  [
    'an invoice for a closed month, or for a possible namesake, fills no open month',
    [invoice(), invoice({ registrationNumber: '', taxInvoiceNumber: 'N2' })],
    [
      claim(1, '김가온', own.number!, { status: '청구완료' }),
      claim(2, '김가온', own.number!, february),
      claim(3, '김가온', '7001012000002', { status: '청구완료' }),
    ],
    ['none', 'none'],
  ],
  [
    'home and portable in one row',
    [
      invoice({
        category: '동시접수',
        isMerged: true,
        homeData: invoice({ taxInvoiceNumber: 'H' }),
        mobileData: invoice({ taxInvoiceNumber: 'M' }),
      }),
    ],
    [claim(1, '김가온', own.number!, { tax_invoice: 'H', mobile_end_date: '2026-01-31' })],
    ['new 1 tax_invoice2'],
  ],
  [
    'an amount stands for all who pay it, a written type for itself',
    [
      invoice({ subType: '차상위', isTypeOfAmount: true }),
      invoice({ subType: '차상위', taxInvoiceNumber: 'N2' }),
    ],
    [claim(1, '김가온', own.number!, { patient_type: '기초' })],
    ['new 1 tax_invoice', 'mismatch 1'],
  ],
  [
    'a cancelling invoice leaves the claim to the genuine one',
    [invoice({ supplyAmount: -108_000 }), invoice({ taxInvoiceNumber: 'N2' })],
    [own],
    ['none', 'new 1 tax_invoice'],
  ],
  [
    'two invoices of one day are for two months, if there is only one other',
    [invoice(), invoice({ taxInvoiceNumber: 'N2' }), invoice({ taxInvoiceNumber: 'N3' })],
    [own, claim(2, '김가온', own.number!, february)],
    ['new 1 tax_invoice', 'new 2 tax_invoice', 'known 1'],
  ],
  [
    'the second invoice of a day is left out where several months could have it',
    [invoice(), invoice({ taxInvoiceNumber: 'N2' })],
    [own, ...[2, 3].map((num) => claim(num, '김가온', own.number!, february))],
    ['new 1 tax_invoice', 'none'],
  ],
  ['no number', [invoice({ taxInvoiceNumber: null })], [own], ['none']],
  ['a number that was cut by the sheet', [invoice({ taxInvoiceNumber: '2.0260105e+23' })], [own], ['none']],
  ['nobody', [invoice({ recipientName: '이누리' })], [own], ['none']],
])('%s', (_, rows, claims, expected) => expect(fates(rows, claims)).toEqual(expected))

test('a receipt that fits two patients goes to neither, and none is stored twice', () => {
  const couple = [own, claim(2, '이누리', '5001012000002', { phone: '010-0000-0101' })]
  // Each call starts from the claims as given, so a receipt stored by one expectation is absent in
  // the next.
  const place = (rows: ReceiptRow[], claims: PaperClaim[]) =>
    placeReceipts(rows, claims).map(({ fate, claim }) => [fate, claim?.num])
  expect(place([receipt()], couple)).toEqual([['none', undefined]])
  expect(place([receipt({ birth6: null, phone: '01000000101' })], couple)).toEqual([['new', 2]])
  expect(place([receipt({ issuanceMethod: '500101-2000002' })], couple)).toEqual([['new', 2]])
  const [first, second] = couple
  // The closed claim could be the right one for that day, so it still makes the patient ambiguous
  // although only one claim is open.
  expect(place([receipt()], [first, { ...second, status: '청구완료' }])).toEqual([['none', undefined]])
  // The third row repeats R1 with the other slot: a stored number is recognised in either field.
  const rows = [receipt(), receipt({ approvalNumber: 'R2', slotNumber: 2 }), receipt({ slotNumber: 2 })]
  expect(place(rows, [own])).toEqual([
    ['new', 1],
    ['new', 1],
    ['known', 1],
  ])
  // Both rows are turned away before anything is stored, so the first slot is still empty for the
  // valid receipt after them.
  const unusable = [receipt({ totalAmount: -12_000 }), receipt({ approvalNumber: '1.23E+08' })]
  expect(place([...unusable, receipt()], [own])).toEqual([
    ['none', undefined],
    ['none', undefined],
    ['new', 1],
  ])
})
