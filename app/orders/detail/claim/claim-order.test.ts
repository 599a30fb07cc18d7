import { expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import { fakeServer } from '@/testing/fake-server'
import { lineOfStored } from '@/core/order/line-sources'
import { fieldsOf } from '../../shared/order-fields'
import type { StoredOrderState } from '../record/stored-order'
import { claimOrderOf, claimedOxygenType, linesOfClaim, returnedOn } from './claim-order'
import { claimSubmission } from './submit-claim'
import type { Claim } from './useClaim'
import type { Documents } from './useDocuments'

test.each([
  ['as it was ordered', '당뇨용품', '880 (DM1)', 'DM1', '880 (DM1)'],
  ['stored apart from its insurance code', '당뇨용품(E)', '880', 'DM9', '880 (DM9)'],
  ['of an article without one', '당뇨용품(E)', '880', '', '880'],
  ['of a device', '호흡(석션용품)', 'OXY-1', 'X', 'OXY-1'],
])('a barcode %s names the article to the insurer', (_, name0, bcode, icode, sent) => {
  const line = lineOfStored({ name0, icode, quantity: 1, options: { bcode: [bcode] } })
  const { products } = claimOrderOf({ id: 1, fields: {}, lines: [line] } as unknown as StoredOrderState)
  expect(products[0].barcode).toBe(sent)
})

test.each([
  ['sensors, beside one for strips', { num: 1, continuous_glucose: 1 }, [{ num: 2 }], ['센서']],
  ['strips, beside one for sensors', { num: 2 }, [{ num: 1, continuous_glucose: 1 }], ['검사지']],
  ['all of the order', { num: 1, continuous_glucose: 1 }, [], ['센서', '검사지']],
])('a claim for %s names these products', (_, claim, others, names) => {
  const lines = ['센서', '검사지'].map((name) => lineOfStored({ name0: '당뇨용품', name, quantity: 1 }))
  const named = linesOfClaim(lines, claim, [claim, ...others]).map(({ item }) => item.name)
  expect(named).toEqual(names)
})

test.each([
  ['all of them', [-1, -1], '2027-01-02', [], { home: '2027-01-02', mobile: '2027-01-02' }],
  [
    'one after the other',
    [-1, -1],
    '2027-01-02',
    ['2026-12-10'],
    { home: '2027-01-02', mobile: '2026-12-10' },
  ],
  ['the portable one', [1, -1], null, ['2026-12-10'], { mobile: '2026-12-10' }],
  ['one that was replaced', [1, 1], null, ['2026-12-10'], {}],
])('devices came back: %s', (_, [home, mobile], day, portable, expected) => {
  const device = (name2: string, quantity: number) => lineOfStored({ name1: '산소발생기', name2, quantity })
  const facts = { returnReason: '', returnManager: '' }
  const whole = day ? { returnDate: day, ...facts } : null
  const partial = portable.map((returnDate, num) => ({ num, productKind: '휴대용', returnDate, ...facts }))
  const found = returnedOn([device('가정용', home), device('휴대용', mobile)], { whole, partial })
  expect(found).toEqual(expected)
})

test.each([
  ['oxygen', [1, 2]],
  ['diabetes', [1]],
] as const)('what came back of an order is claimed or not: %s', (kind, quantities) => {
  const lines = [1, -2].map((quantity) => lineOfStored({ name: '품목', quantity }))
  const { products } = claimOrderOf({ id: 1, kind, fields: {}, lines } as unknown as StoredOrderState)
  expect(products.map(({ quantity }) => quantity)).toEqual(quantities)
})

test.each([
  ['both are out', [1, 1], '가정용/휴대용'],
  ['the portable one came back', [1, -1], ''],
  ['there is none', [], '가정용'],
])('the order says which devices are claimed, unless one came back: %s', (_, quantities, expected) => {
  const kinds = ['가정용', '휴대용']
  const lines = quantities.map((quantity, at) =>
    lineOfStored({ name1: '산소발생기', name2: kinds[at], quantity }),
  )
  expect(claimedOxygenType(lines)).toBe(expected)
})

test('a claim for a cancelled order, or for a patient who has died, is asked about', async () => {
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  fakeServer({
    'GET /oxygenSuspension/:orderId': () => ({
      data: [{ action: '중지', category: '사망', category_start_date: '2026-03-02' }] as never,
    }),
  })
  const order = { id: 1, fields: {}, stored: { is_canceled: 1 } } as StoredOrderState
  const claim = { kind: 'oxygen', latest: { num: 3 } } as unknown as Claim
  await claimSubmission(order, claim, {} as Documents, () => {}).sendClaim()
  expect(question.mock.lastCall![0].text).toMatch(/취소된 주문서.*\n.*사망일 2026-03-02/)
  fakeServer({ 'GET /oxygenSuspension/:orderId': () => ({ data: [] }) })
})

const storedOrder = (more: object = {}) =>
  ({
    id: 1,
    kind: 'oxygen',
    fields: fieldsOf({}),
    stored: {},
    lines: [],
    storedLines: [],
    load: vi.fn(),
    save: vi.fn(async () => false),
    ...more,
  }) as unknown as StoredOrderState

test.each([
  ['a quantity', { lines: [lineOfStored({ quantity: 6 })], storedLines: [lineOfStored({ quantity: 4 })] }],
  ['a date', { fields: fieldsOf({ rental_start: '2026-03-02' }) }],
])('%s that was only typed is saved before the insurer hears of it', async (_, typed) => {
  const question = vi.spyOn($dialog, 'confirm').mockClear().mockResolvedValue('ok')
  const order = storedOrder(typed)
  const claim = { kind: 'oxygen', latest: { num: 3 } } as unknown as Claim
  await claimSubmission(order, claim, {} as Documents, () => {}).sendClaim()
  expect(question.mock.lastCall![0].title).toBe('저장하지 않은 내용이 있습니다')
  expect(order.save).toHaveBeenCalled()
})

test('no step goes on without papers because their list could not be read', async () => {
  const question = vi.spyOn($dialog, 'confirm').mockClear().mockResolvedValue(null)
  const documents = { phase: 'failed', load: vi.fn(), selected: [], files: [] } as unknown as Documents
  const claim = { kind: 'oxygen', latest: { num: 3 } } as unknown as Claim
  const steps = claimSubmission(storedOrder(), claim, documents, () => {})
  for (const step of Object.values(steps)) await step()
  const titles = question.mock.calls.map(([{ title }]) => title)
  expect(titles).toEqual(Array(3).fill('청구 서류 목록을 불러오지 못했습니다'))
  expect(documents.load).toHaveBeenCalledTimes(3)
})
