/*
 * Follows an oxygen claim from the stored record to the form entry and on to the new record. The
 * tables cover the choice of the nearest claim, the text of the counts and the adaptation to the
 * concentrators of an order; the last test covers what is sent. The claims are partial on purpose,
 * so the defaults for absent fields are tested too.
 */
import { expect, test } from 'vitest'
import {
  claimGroupsOf,
  claimRecordOf,
  nearestClaim,
  syncWithLines,
  toClaimEntry,
  type PrescriptionData,
  type StoredClaim,
} from './claim-copy'
import type { OrderLine } from '@/core/order/line'
import { itemOfStock, lineOfItem } from '@/core/order/line-sources'

/**
 * The bcode is the device number that the claim should show. Without one, the name from name3 is
 * expected, such as '휴대용 5L'.
 */
const device = (kind: string, bcode = ''): OrderLine =>
  lineOfItem(itemOfStock({ name1: '산소발생기', name2: kind, name3: `${kind} 5L`, bcode }), '대여')
const [home, mobile] = [device('가정용', 'H-1'), device('휴대용', 'X')]

// 1 June is 12 days from 20 May and 10 January is 131. In the tie, 10 and 30 May are both 10 days
// away.
test.each<[string, (string | null)[], number]>([
  ['the later one is nearer', ['2024-01-10', '2024-06-01'], 1],
  ['no start dates: the first', [null, null], 0],
  ['same distance: the first', ['2024-05-10', '2024-05-30'], 0],
  ['one without a start date comes last', [null, '1990-01-01'], 1],
])('the claim nearest to 20 May 2024: %s', (_, starts, index) => {
  const claims = starts.map((start_date) => ({ start_date }))
  // Months count from 0, so 4 is May. toBe demands the same object, not an equal one.
  expect(nearestClaim(claims, new Date(2024, 4, 20))).toBe(claims[index])
})

// Two counts appear only for '동시접수' with both present. A bare '4' gains its suffix, and a claim
// without counts starts at 1.
test.each<[StoredClaim, string]>([
  [{ receipt_type: '동시접수', home_count: '3차', mobile_count: '5차' }, '3차 / 5차'],
  [{ receipt_type: '가정용', home_count: '4차', mobile_count: '' }, '4차'],
  [{ receipt_type: '동시접수', home_count: '4' }, '4차'],
  [{}, '1차'],
])('count of %j: %s', (claim, shown) => expect(toClaimEntry(claim).billingCount).toBe(shown))

/**
 * Lists device, start, end and count in the same order for each kind, so that a kind missing from
 * the order shows as four empty texts.
 */
const usage = ({ prescriptionData: data, billingCount }: ReturnType<typeof toClaimEntry>) => ({
  billingCount,
  home: [data.oxygenHomeGenerator, data.useHomeStartDate, data.useHomeEndDate, data.homeBillingCount],
  mobile: [
    data.oxygenMobileGenerator,
    data.useMobileStartDate,
    data.useMobileEndDate,
    data.mobileBillingCount,
  ],
})

// Home use lasts one month, 15 March to 14 April, and portable use ends with the month, on 31
// March. From 31 January the month runs to 1 March, because February 2024 has no 31st and the
// surplus days count on. The case with a portable device instead of a home one checks that values
// move across before the old ones are cleared.
test.each<[string, StoredClaim, OrderLine[], Partial<PrescriptionData>, object]>([
  [
    'a home and a portable device',
    { home_start_date: '2024-03-15', home_count: '2차' },
    [home, mobile],
    { receiptType: '동시접수' },
    {
      billingCount: '2차 / 1차',
      home: ['H-1', '2024-03-15', '2024-04-14', '2차'],
      mobile: ['X', '2024-03-15', '2024-03-31', '1차'],
    },
  ],
  [
    'home from the end of January',
    { home_start_date: '2024-01-31' },
    [home],
    { receiptType: '가정용' },
    { home: ['H-1', '2024-01-31', '2024-03-01', '1차'], mobile: ['', '', '', ''] },
  ],
  [
    'portable instead of home takes over count and period',
    { home_start_date: '2024-02-10', home_end_date: '2024-03-09', home_count: '7차' },
    [mobile],
    { receiptType: '휴대용' },
    { billingCount: '7차', home: ['', '', '', ''], mobile: ['X', '2024-02-10', '2024-03-09', '7차'] },
  ],
  [
    'portable without an end date',
    { mobile_start_date: '2024-02-10' },
    [device('휴대용')],
    {},
    { mobile: ['휴대용 5L', '2024-02-10', '2024-02-29', '1차'] },
  ],
  [
    'only the prescription has dates',
    { start_date: '2024-05-02' },
    [home],
    {},
    { home: ['H-1', '2024-05-02', '2024-06-01', '1차'] },
  ],
  [
    'no concentrator',
    { home_start_date: '2024-03-15', home_count: '2차', receipt_type: '가정용', start_date: '2024-03-01' },
    [],
    { receiptType: '', oxygenSdate: '2024-03-01' },
    { billingCount: '', home: ['', '', '', ''], mobile: ['', '', '', ''] },
  ],
])('a copied claim is adapted to the order: %s', (_, claim, lines, data, expected) => {
  const entry = toClaimEntry(claim)
  // Changes the entry in place, so the checks below read the same object.
  syncWithLines(entry, lines)
  expect(entry.prescriptionData).toMatchObject(data)
  // The receipt type is held in two places, which must agree.
  expect(entry.receiptType).toBe(entry.prescriptionData.receiptType)
  expect(usage(entry)).toMatchObject(expected)
})

test('a copied claim is stored in the first stage, without documents, with plain numbers and local dates', () => {
  // 15:00 UTC is midnight of the next day at UTC+9, so the expected start of 2 March needs a local
  // time zone at least that far ahead.
  const entry = toClaimEntry({
    name: '김하늘',
    number: '520314-2000001',
    phone: '010-0000-1001',
    doctor_number: '123',
    start_date: '2024-03-01T15:00:00.000Z',
    home_start_date: '2024-04-01',
    receipt_type: '가정용',
    home_count: '3차',
    gas_item2: 1,
    oxygen_item5: 0,
    renewal_home: 1,
    patient_type: '기초',
    status: '청구완료',
    tax_invoice: '2024',
  })
  // Absent dates must be null and absent flags 0. Status and tax invoice are filled in the source,
  // to show that they are not copied.
  expect(claimRecordOf(entry)).toMatchObject({
    residentNumber: '5203142000001',
    phone: '01000001001',
    doctorLicense: '123',
    startDate: '2024-03-02',
    endDate: null,
    homeStartDate: '2024-04-01',
    homeCount: '3차',
    gasItem1: 0,
    gasItem2: 1,
    oxygenItem5: 0,
    renewalHome: 1,
    patientType: '기초',
    status: '청구정보저장',
    taxInvoice: '',
    taxInvoiceDate: null,
  })
  // The month comes from the start of home use in April, not from the prescription in March.
  expect(claimGroupsOf(entry)).toEqual([
    { groupType: 'monthly', claimMonth: 4, claimYear: 2024 },
    { groupType: 'basic' },
  ])
})
