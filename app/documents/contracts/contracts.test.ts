/*
 * Checks the texts that orders and claims turn into on contracts and claim forms. The builders
 * `item`, `line` and `order` make a `PaperOrder` from just the fields a case is about; `factsOf`
 * formats it, and the functions that create the papers take the result. The claim and hearing aid
 * tests share `row`. The account test writes to `$globalState` and `localStorage`; it clears the
 * storage after each key, but its bank settings stay in place for the tests after it.
 */
import { expect, test } from 'vitest'
import type { AssistiveClaim } from '@bridge/server'
import { $globalState } from '@/core'
import { createClaimPaper, toServerFields } from './assistive/claim-paper'
import { createCareCostAuthorization, periodText } from './care-cost/authorization'
import { documentsOf } from './documents'
import { createHearingContract } from './hearing/hearing-contract'
import { accountText, factsOf } from './order-facts'
import type { PaperOrder } from '../screens'
import { createStandardContract } from './standard/standard-contract'

/**
 * Every field is empty unless a case sets it, so a result can only come from the fields that the
 * case names.
 */
const item = (fields: Partial<PaperOrder['lines'][number]['item']>) => ({
  category: '',
  subcategory: '',
  kind: '',
  name: '',
  model: '',
  insuranceCode: '',
  ...fields,
})
/**
 * `more` is spread last and can replace any default, such as the quantity of a collected device.
 */
const line = (fields: Parameters<typeof item>[0], more = {}) => ({
  item: item(fields),
  trade: '대여',
  price: 120_000,
  quantity: 1,
  units: [{ barcode: 'H-1', size: '', note: '' }],
  ...more,
})
/**
 * `days` can replace any customer field, so the guardian is passed through it as well.
 */
const order = (lines: PaperOrder['lines'], days = {}): PaperOrder => ({
  orderId: 1,
  kind: 'oxygen',
  lines,
  customer: {
    name: '김하늘',
    number: '5001012000001',
    phone1: '0311234567',
    email: '',
    address: '서울 마포구 월드컵북로 21',
    addressdetail: '302호',
    guardname: '',
    guardtarget: '',
    orderdate: '2026-11-20',
    rental_start: '',
    rental_end: '',
    oxygen_start: '',
    oxygen_end: '',
    ...days,
  },
})

test.each([
  ['농협은행', '3010001234567', '301-0001-2345-67'],
  ['NH농협', '30100012345', '301-0001-2345'],
  ['국민은행', '12345678901', '123-45-678901'],
  ['신한은행', '110123456789', '110-123-456789'],
  ['우리은행', '10021234567890', '100-2123-4567890'],
  ['국민은행', '123456789', '123456789'],
])('%s writes the account %s as %s', (bank, number, text) => expect(accountText(number, bank)).toBe(text))

test.each([
  [{ kind: '가정용' }, 'home'],
  [{ kind: '휴대용', subcategory: '산소발생기' }, 'mobile'],
  [{ subcategory: '산소발생기', name: 'Oxy' }, 'home'],
  [{ subcategory: '산소발생기', name: 'OxyGo Portable' }, 'mobile'],
  [{ name: '목발' }, 'mobile'],
])('in a contract, %o is a %s device', (fields, kind) =>
  expect(factsOf(order([line(fields)])).devices).toMatchObject([{ kind }]),
)

test('products of the order are ticked; the contract lists its devices, without accessories and collected ones', () => {
  const facts = factsOf(
    order(
      [
        line({ subcategory: '산소발생기', kind: '휴대용', name: 'P2' }),
        line({ category: '당뇨용품', name: '혈당측정검사지' }),
        line({ subcategory: '측정기', name: '손가락 산소포화도 측정기' }),
        line({ subcategory: '측정기', name: '산소포화도 센서' }),
        line({ subcategory: '산소발생기', kind: '가정용', name: 'HC-500' }, { quantity: -1 }),
      ],
      { rental_start: '2024-02-29', rental_end: '2025-02-28', guardname: '이보호', guardtarget: '자녀' },
    ),
  )
  // The home device HC-500 has quantity -1 and is dropped before the flags are computed, so only
  // P2 counts as oxygen.
  expect(facts.has).toEqual({
    homeOxygen: false,
    portableOxygen: true,
    diabetes: true,
    glucoseSensor: false,
  })
  // The product name alone is enough here, as all other fields of the item are empty.
  expect(factsOf(order([line({ name: '프리스타일 리브레2' })])).has.glucoseSensor).toBe(true)
  // As soon as an order has a concentrator, its other lines are left out of `devices`. The test
  // strips and the oximeter still count for `names` and `has`.
  expect(facts.devices.map(({ model, period }) => [model, period])).toEqual([
    ['P2', '2024.02.29 ~ 2025.02.28'],
  ])
  const paper = createCareCostAuthorization(facts)
  // Five years after 2024-02-29 is 2029-02-28, as 2029 has no leap day, and the last day is the
  // one before. The rental end in 2025 plays no part.
  expect(periodText(paper)).toBe('2024년 02월 29일부터 2029년 02월 27일까지 (최장 5년)')
  expect(paper.guardian).toEqual({ name: '이보호', relation: '자녀', birth: '' })
  // The guardian of the order does not become the contract's customer: without a stated relation,
  // the patient signs as '본인'.
  expect(createStandardContract({ customer: facts.customer }).customer).toMatchObject({
    patient: '김하늘',
    relation: '본인',
    phone: '031-123-4567',
  })
})

test("documents name the account of the company's own staff, never that of guests", () => {
  Object.assign($globalState, { bank_name: '우리은행', bank_number: '10021234567890', bank_username: '한빛' })
  // A function, because the account has to be read again after each change of the storage.
  const account = () => createCareCostAuthorization(factsOf(order([]))).account
  expect(account()).toEqual({ bank: '우리은행', number: '100-2123-4567890', holder: '한빛' })
  for (const key of ['isSwitchedCompany', 'isSuperadminImpersonating']) {
    // Each key must hide the account by itself, hence the clearing at the end of each round.
    localStorage.setItem(key, 'true')
    expect(account()).toEqual({ bank: '', number: '', holder: '' })
    expect(factsOf(order([])).bankLine).toBe('')
    localStorage.clear()
  }
})

const row: AssistiveClaim = {
  num: 7,
  name: '김하늘',
  number: '5001012000001',
  assistance_device_category: '1704 전동휠체어 가군',
  assistance_device_name: '90',
  purchase_date: '2026-11-20',
  actual_purchase_amount: 1_450_000,
  device_lr: '좌',
  status: '청구완료',
  model_name: 'GD-H1',
}

test('saving the claim form keeps the item number, dates and stage of the claim', () => {
  const facts = factsOf(order([]))
  const paper = createClaimPaper(row, facts)
  // The form shows the item without its number 1704 and groups the digits of the amount.
  expect(paper).toMatchObject({ deviceItem: '전동휠체어 가군', actualPurchaseAmount: '1,450,000' })
  const unchanged = toServerFields(paper, row)
  // The way back restores the number from `row` and removes the comma and hyphen that were added
  // for print.
  expect(unchanged).toMatchObject({
    assistanceDeviceCategory: '1704 전동휠체어 가군',
    purchaseDate: '2026-11-20',
    actualPurchaseAmount: '1450000',
    residentNumber: '5001012000001',
  })
  expect(unchanged).not.toHaveProperty('status')
  // Text without a number of its own keeps the 1704 of the claim; a typed number, as in the next
  // case, replaces it.
  const changed = toServerFields({ ...paper, deviceItem: '전동휠체어 나군' }, row)
  expect(changed.assistanceDeviceCategory).toBe('1704 전동휠체어 나군')
  const renumbered = toServerFields({ ...paper, deviceItem: '1705 의료용 스쿠터' }, row)
  expect(renumbered.assistanceDeviceCategory).toBe('1705 의료용 스쿠터')
})

test('a hearing aid is listed for its ear', () => {
  // '좌' fills the left ear only. The birth date is read from the resident number, where the 2
  // after 500101 stands for the 1900s.
  const { left, right, total, customer } = createHearingContract(row, factsOf(order([])))
  expect([left.model, right.model, total, customer.birth]).toEqual(['GD-H1', '', '1,450,000', '1950.01.01'])
})

test('an order offers the documents of its kind, most likely first', () => {
  // 'normal' has no list of its own and gets all documents, which start with 'contract'.
  expect(['oxygen', 'diabetes', 'assistance', 'normal'].map((kind) => documentsOf(kind)[0])).toEqual([
    'contract',
    'authorization',
    'assistance',
    'contract',
  ])
})
