/*
 * Checks the electricity papers, the cancellation and the merging of drafts on small orders made
 * by `unit` and `order`. Both the user's settings and the stored account line decide what a
 * contract shows, so `beforeEach` empties the storage and sets the company again before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { $globalState } from '@/core'
import type { PaperOrder } from '../screens'
import { createCancellation } from './cancellation'
import { addTyped } from './drafts'
import { createElectricityPapers } from './electricity-papers'

const unit = (kind: string, barcode: string): PaperOrder['lines'][number] => ({
  item: {
    category: '',
    subcategory: '산소발생기',
    kind,
    name: `${kind} 산소발생기`,
    model: '',
    insuranceCode: '',
  },
  trade: '대여',
  price: 95_000,
  quantity: 1,
  units: [{ barcode, size: '', note: '' }],
})
/**
 * The rental starts at 15:00 UTC on January 5, which is midnight of January 6 in Korea. A date cut
 * from the text would be a day early.
 */
const order = (...lines: PaperOrder['lines']): PaperOrder => ({
  orderId: 1,
  kind: 'oxygen',
  lines,
  customer: {
    name: '김하늘',
    number: '500101-2000001',
    phone1: '01012345678',
    email: '',
    address: '서울 마포구 월드컵북로 21',
    addressdetail: '302호',
    guardname: '',
    guardtarget: '배우자',
    orderdate: '2026-01-02',
    rental_start: '2026-01-05T15:00:00.000Z',
    rental_end: '2026-12-31',
    oxygen_start: '',
    oxygen_end: '',
  },
})
beforeEach(() => {
  localStorage.clear()
  // `company_key` is part of the storage key of the account line, hence the 43 in
  // `contract_bank_info_43`.
  Object.assign($globalState, {
    company_key: 43,
    company: '한빛메디케어',
    bank_name: '우리은행',
    bank_number: '1',
  })
})

test('the contract lists each kind of device once, with the period of the prescription', () => {
  // The portable device stands first to show that the contract sorts by kind. The second home
  // device has no number and must not be listed.
  const both = order(unit('휴대용', 'M-1'), unit('가정용', 'H-1'), unit('가정용', ''))
  const { contract } = createElectricityPapers(both, { start: '2026-03-01', end: '2027-02-28' })
  const period = '2026.03.01 ~ 2027.02.28'
  // The amounts are the default rents; the price of 95,000 in the order is not used.
  expect(contract.devices).toMatchObject([
    { kind: 'home', number: 'H-1', amount: '120,000', period },
    { kind: 'mobile', number: 'M-1', amount: '200,000', period },
  ])
  // The date is in Korean time, and the customer is the patient.
  expect(contract).toMatchObject({ date: '2026-01-06', customer: { relation: '본인', patient: '김하늘' } })
  // The mask has a number, so it would be listed if only the number counted.
  const mask = { ...unit('', 'S-1'), item: { ...unit('', '').item, subcategory: '소모품', name: '마스크' } }
  // With an empty prescription, the rental period of the order is printed instead.
  const alone = createElectricityPapers(order(mask, unit('휴대용', 'M-1')), { start: '', end: '' })
  expect(alone.contract.devices).toMatchObject([{ kind: 'mobile', period: '2026.01.06 ~ 2026.12.31' }])
  // Without a known device, there is an empty row.
  const none = createElectricityPapers(order(mask), { start: '', end: '' })
  // The empty row counts as a home device and therefore has its rent.
  expect(none.contract.devices).toMatchObject([{ kind: 'home', number: '', amount: '120,000' }])
})

test('a restored draft has the typed texts, and everything else from the corrected order', () => {
  const create = (of: PaperOrder) => createElectricityPapers(of, { start: '', end: '' })
  // Two separate but equal sets: `written` is edited below, while `proposed` has to keep the
  // values from before.
  const [proposed, written] = [0, 1].map(() => create(order(unit('가정용', 'H-1'), unit('휴대용', 'M-1'))))
  written.application.place = '수원시 어딘가 1'
  written.application.basic.living = true
  written.contract.devices[0].model = 'HC-500'
  const corrected = order(unit('가정용', 'H-2'))
  const fresh = create({ ...corrected, customer: { ...corrected.customer, phone1: '01099998888' } })
  // Changes `fresh` in place. A text is taken over where `written` differs from `proposed`, so the
  // old phone number, which nobody edited, does not replace the new one.
  addTyped(fresh, proposed, written)
  expect(fresh).toMatchObject({
    application: { place: '수원시 어딘가 1', basic: { living: true }, applicant: { phone: '010-9999-8888' } },
    residence: { applicant: { phone: '010-9999-8888' } },
  })
  // Devices are matched by position: the typed model moves to H-2, now in the first row. The
  // second row is gone, because only rows that exist in `fresh` are visited.
  expect(fresh.contract.devices).toMatchObject([{ number: 'H-2', model: 'HC-500' }])
})

test('the last entered account line has priority over the company’s settings', () => {
  const bank = () => createElectricityPapers(order(), { start: '', end: '' }).contract.bank
  // The company's name is appended to the account from the settings.
  expect(bank()).toBe('우리은행, 1, 한빛메디케어')
  localStorage.setItem('contract_bank_info_43', '국민은행, 2')
  // A stored line is used exactly as entered, without the company's name.
  expect(bank()).toBe('국민은행, 2')
})

test('the discount ends on the day of the device’s return', () => {
  expect(createCancellation(order(), { day: '2026-03-07', reason: '사망' })).toMatchObject({
    front: '500101',
    back: '2000001',
    returnedOn: '3/7',
    reason: '사망',
  })
  expect(createCancellation(order()).reason).toBe('반납')
})
