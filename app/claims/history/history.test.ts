/*
 * Checks the path of a claim row: parsing it from portal or stored fields, showing and filtering
 * it, matching it with bank deposits, finding its patient's order and preparing it to be sent
 * again. Most cases build their row from a few fields and compare plain results. Those that reach
 * the server install their answers with fakeServer before calling the code under test.
 */
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { $globalState } from '@/core'
import type { Deposit } from '@/payments'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { matchDeposits } from './deposits'
import {
  formatClaimAmount,
  formatClaimDate,
  formatKstDateTime,
  historyRow,
  isShownIn,
  passesFilter,
  type HistoryFilter,
  type HistoryRow,
} from './history-row'
import { orderFinder, orderOfPatient } from './order-of-row'
import { readIssuedPapers, reclaimRefusal, reclaimTask, taxFields } from './reclaim-task'
import { useClaimHistory } from './useClaimHistory'

/**
 * The given fields replace the parsed ones as they are, without passing through historyRow. Dates
 * must therefore already be written like 2024-03-05.
 */
const row = (fields: Partial<HistoryRow>): HistoryRow => ({ ...historyRow({}), ...fields })

test('the portal’s column names and ours give the same row', () => {
  const looked = historyRow({
    처리상태: '지급처리',
    접수입력일자: '2024.3.5',
    수진자명: ' 김하늘 ',
    수진자주민번호: '500101-2******',
    요양비종류: '산소치료(가정용)',
    사용시작일: '20240201',
    사용종료일: '2024. 02. 29.',
    지급금액: '108,000',
  })
  // 15:00 UTC on 4 March is midnight of 5 March in Korea, so claim_date gives the same day as
  // '2024.3.5' above. The 접수입력일자 of 1999 must lose against claim_date when a row has both.
  const stored = historyRow({
    claim_status: '지급처리',
    claim_date: '2024-03-04T15:00:00.000Z',
    patient_name: '김하늘',
    patient_number: '500101-2******',
    benefit_type: '산소치료(가정용)',
    start_date: '2024-02-01',
    end_date: '2024-02-29',
    amount: '108,000',
    reject_reason: '',
    접수입력일자: '1999-01-01',
  })
  expect(looked).toEqual(stored)
  expect(isShownIn('oxygen', row({ benefit: 'O2 홈' }))).toBe(true)
  expect(isShownIn('diabetes', looked)).toBe(false)
})

test.each([
  ['2024-03-05', '2024. 03. 05.'],
  ['미정', '미정'],
  ['', '-'],
])('the day %s is shown as %s', (given, shown) => expect(formatClaimDate(given)).toBe(shown))

test.each([
  [0, '0원'],
  ['1,234,000원', '1,234,000원'],
  ['심사중', '심사중'],
  [' ', '-'],
])('the amount %s is shown as %s', (given, shown) => expect(formatClaimAmount(given)).toBe(shown))

test('times are shown in Korean time', () => {
  // A time with Z is moved nine hours ahead, from 05:03 to 14:03. One without a zone counts as
  // Korean time already and keeps its hour.
  expect(formatKstDateTime('2025-01-05T05:03:00.000Z')).toBe('2025. 01. 05. 14:03')
  expect(formatKstDateTime('2025-01-05 14:03:00')).toBe('2025. 01. 05. 14:03')
  expect([formatKstDateTime('어제'), formatKstDateTime(null)]).toEqual(['어제', '-'])
})

const all: HistoryFilter = { status: 'all', name: '', days: { start: '', end: '' } }
/**
 * Both ends are the same day, so the case that passes shows that the start and the end are
 * inclusive.
 */
const march = { start: '2024-03-05', end: '2024-03-05' }
test.each<[string, Partial<HistoryRow>, Partial<HistoryFilter>, boolean]>([
  ['a refusal of payment is listed as approved too', { status: '지급불가' }, { status: 'approved' }, true],
  ['and as unavailable', { status: '지급불가' }, { status: 'unavailable' }, true],
  ['a row without a state only under all', {}, { status: 'pending' }, false],
  ['part of a name', { name: 'Kim 하늘' }, { name: 'kim' }, true],
  ['the one day', { claimDate: '2024-03-05' }, { days: march }, true],
  ['no day at all', { claimDate: '' }, { days: march }, false],
  ['one end limits nothing', { claimDate: '' }, { days: { start: '2024-03-05', end: '' } }, true],
])('filter: %s', (_, fields, filter, passes) =>
  expect(passesFilter(row(fields), { ...all, ...filter })).toBe(passes),
)

/**
 * The time doubles as the key, so deposits within one test need different times to stay distinct.
 */
const deposit = (time: string, remark: string, amount = 1): Deposit => ({
  time,
  remark,
  key: time,
  amount,
  account: '1',
})
test('each deposit pays one claim of its patient, and the newest claims come first', () => {
  const paid = (claimDate: string, number: string, paidOn = '') =>
    row({ status: '지급처리', claimDate, number, paidOn })
  const january = paid('2024-01-05', '500101-2******')
  const march = paid('2024-03-05', '500101-2******')
  // Two deposits carry this birth date, in January and in June. The expected one is that of the
  // payment day, 9 January.
  const namesake = paid('2024-01-05', '610203-1******', '2024-01-09')
  // Same patient and day as the March claim, but its status is not a paid one, so it must stay
  // without a deposit and leave that of 5 March to the other row.
  const refused = row({ ...march, status: '지급불가' })
  // The only deposit for this birth date came at 23:59 on the day before the claim, and money that
  // arrived earlier cannot pay it. A deposit at 00:00 on the claim's own day does count, as the
  // March claim shows.
  const early = paid('2024-03-06', '700101-1******')
  const deposits = [
    deposit('2024-01-10 09:00', '요양비500101'),
    deposit('2024-03-05 00:00', '요양비500101'),
    deposit('2024-01-09 10:00', '요양비610203'),
    deposit('2024-06-01 10:00', '요양비610203'),
    deposit('2024-03-05 23:59', '요양비700101'),
  ]
  const match = matchDeposits([january, refused, march, namesake, early], deposits)
  const times = [january, march, refused, namesake, early].map((claim) => match.get(claim)?.time)
  expect(times).toEqual(['2024-01-10 09:00', '2024-03-05 00:00', undefined, '2024-01-09 10:00', undefined])
})

test('two patients with the same date of birth each get the deposit of their amount', () => {
  const paid = (name: string, amount: string) =>
    row({
      status: '지급처리',
      claimDate: '2024-01-05',
      paidOn: '2024-01-09',
      number: '500101-',
      name,
      amount,
    })
  const [home, mobile] = [paid('가람', '108,000'), paid('나래', '180,000')]
  const day = '2024-01-09'
  // The remark holds only the birth date, which both patients share, and the days are equal as
  // well. That leaves the amount to tell the claims apart. The index gives the times 10:00 and
  // 11:00.
  const deposits = [180_000, 108_000].map((won, hour) => deposit(`${day} 1${hour}:00`, '요양비500101', won))
  const match = matchDeposits([mobile, home], deposits)
  expect([home, mobile].map((claim) => match.get(claim)?.amount)).toEqual([108_000, 180_000])
})

test('a company without an account that can be read has no payment columns, whether or not a claim was paid', async () => {
  const asked = fakeServer({
    'GET /getSavedClaims': () => ({ data: { claims: { oxygen: [{ claim_status: '지급의뢰' }] } } }),
    'GET /barobill/getBarobillInfo': () => {
      throw refusal(404)
    },
    'GET /barobill/getBarobillAccounts': () => ({ data: [] }),
  })
  // The composable runs outside a component here, so the scope takes over its effects.
  const history = effectScope().run(useClaimHistory)!
  await history.load()
  // The bank answers may still be outstanding when load() resolves, so the value is polled instead
  // of read once.
  await vi.waitFor(() => expect(history.hasBankLog.value).toBe(false))
  expect(asked[0]).toEqual(['GET /getSavedClaims', expect.objectContaining({ status: 'all' })])
})

/**
 * Entries without an order_id are skipped and the first remaining one wins. For 이하늘 that is 4,
 * because it stands before 3 in the list. Numbers occur with and without a hyphen.
 */
const patients = [
  { name: '김영수', number: '330710-1234567', order_id: 1 },
  { name: '김영수', number: '5205251234567', order_id: 2 },
  { name: '이하늘', number: '4001012234567', order_id: null },
  { name: '이하늘', number: '4001012234567', order_id: 4 },
  { name: '이하늘', number: '4001012234567', order_id: 3 },
]
test.each([
  ['a namesake by the birth date', '김영수', '520525-1******', 2],
  ['none if only the name matches', '김영수', '600101-1******', null],
  ['none if two patients have the name', '김영수', '', null],
  ['by name if only one patient has it', '이하늘', '40', 4],
])('the order of a row: %s', (_, name, number, order) =>
  expect(orderOfPatient(patients, { name, number })).toBe(order),
)

test('a name must be unique in all lists of patients', async () => {
  const none = () => ({ data: [] })
  const other = { name: '이하늘', number: '5501011234567', order_id: 9 }
  const answers = {
    'GET /getAllOxygenPatients': () => ({ data: patients }),
    'GET /getAllAssistancePatients': none,
  }
  // A finder keeps the lists it has read, so each call needs a new one to see its own diabetes
  // patients.
  const find = (row: Partial<HistoryRow>, diabetes: object[]) => {
    fakeServer({ ...answers, 'GET /getAllDiabetesPatients': () => ({ data: diabetes }) })
    return orderFinder()({ ...historyRow({}), ...row })
  }
  expect(await find({ name: '이하늘' }, [])).toBe(4)
  // The oxygen list alone would give 4. Without a birth date the finder must wait for the last
  // list, and by then a second person has the name.
  expect(await find({ name: '이하늘' }, [other])).toBeNull()
  expect(await find({ name: '김영수' }, [{ ...other, name: '김영수' }])).toBeNull()
  // Six digits are enough to accept a match before the last list is read. The oxygen patients of
  // this name were born on another day, so the search goes on to the diabetes list and finds 9.
  expect(await find({ name: '이하늘', number: '550101-1******' }, [other])).toBe(9)
})

test('the status decides whether a claim can be sent again, and the task contains its tax documents', () => {
  expect(reclaimRefusal('claim-list', row({ status: '승인완료' }))).toContain('"승인"')
  expect(reclaimRefusal('oxygen', row({ status: '1차 지급의뢰' }))).toContain('"지급의뢰"')
  expect(reclaimRefusal('oxygen', row({}))).toBeNull()
  // An amount without any document does not count as tax data, so the result is null rather than
  // an object with empty fields.
  expect(taxFields({ tax_invoice: '', cash_receipt: null, tax_invoice_amount: 5 })).toBeNull()

  // Must be set before reclaimTask runs, because the task is expected to carry this key in
  // rental_info.
  $globalState.company_key = 7
  const looked = historyRow({
    수진자명: '김하늘',
    수진자주민번호: '500101 - 2******',
    접수입력일자: '2024-03-04T15:00:00Z',
  })
  const tax = taxFields({ cash_receipt2: 'R2', cash_receipt_amount2: 5000 })!
  // The UTC time above falls on 5 March in Korea, and the task writes that day as midnight UTC.
  // The spaces around the hyphen must not end up in either half of the number.
  const task = reclaimTask({ row: looked, tab: 'oxygen', category: 'tax', claimId: 'run', tax })
  expect(task).toMatchObject({
    type: 're-oxygen-claim',
    claimDate: '2024-03-05T00:00:00.000Z',
    reclaimCategory: 'tax',
    files: [],
    client_info: {
      resident_num1: '500101',
      resident_num2: '2******',
      cashReceiptAmount2: '5000',
      taxInvoice: '',
    },
    rental_info: { company_key: 7 },
  })
})

test('missing tax documents are no failure, a lost connection is one', async () => {
  const read = (answer: () => unknown) => {
    fakeServer({ 'GET /getOxygenTaxDataByPatientInfo': answer })
    return readIssuedPapers(historyRow({}))
  }
  // An answer with success false resolves to null, so a caller can tell "no papers" from a failed
  // request, which rejects.
  expect(await read(() => ({ success: false, message: '자료가 없습니다.' }))).toBeNull()
  const away = read(() => {
    throw networkError()
  })
  await expect(away).rejects.toThrow()
})
