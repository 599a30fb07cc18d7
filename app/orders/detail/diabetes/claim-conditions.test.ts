/*
 * Checks how the prescription panel and the claims of a diabetes order stay in step when the order
 * is saved. The fake server keeps claims and order lines in variables that its handlers read and
 * change, so a second save or a reload sees the effects of the first. Writes to claims are
 * recorded in sent, which most tests compare with the expected requests. Tests set these variables
 * before calling open, and change them afterwards to play a colleague or a server that fails.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { StoredLine, StoredOrder } from '@bridge/server'
import { $dialog, $toast } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { patientSharesOf } from '../../diabetes/support-view'
import { createOrderEditor, type OrderEvents } from '../record/order-editor'
import { useClaimConditions } from './claim-conditions'

const supply = { b_product_id: 1_000_005, name0: '당뇨용품', type: '박스' }
const products = [
  {
    ...supply,
    id: 1,
    name1: '혈당시험지',
    name3: '시험지',
    pieces_per_box: 50,
    quantity: 6,
    buyprice: 25_000,
  },
  {
    ...supply,
    id: 2,
    name1: '인슐린주사기',
    name3: '주사침',
    pieces_per_box: 100,
    quantity: 2,
    buyprice: 20_000,
  },
] as StoredLine[]
const sensor = {
  ...supply,
  id: 3,
  name1: '연속혈당측정용 전극',
  name3: 'FreeStyle Libre 2 센서',
  quantity: 6,
  buyprice: 70_000,
} as StoredLine
/**
 * A claim as the server stores it. The same facts are named differently in the requests and in
 * entered below.
 */
const conditions = {
  diabetes_type: '제2형당뇨',
  insulin_type: '투여',
  payment_days: 90,
  blood_count: 3,
  insulin_count: 2,
}
/**
 * A prescription typed in the order form. It has 30 days instead of 90, so a test can tell which
 * of the two sources was used.
 */
const entered = {
  diabetesType: '제2형당뇨',
  insulinType: '투여',
  prescriptionDate: '2026-12-30',
  doctorLicense: '12345',
  paymentDays: 30,
  bloodSugarCount: 3,
  insulinInjectionCount: 2,
}
let claims: ({ num: number } & Record<string, unknown>)[], sent: [string, Record<string, unknown>][]
let diabetes_claim_info: typeof entered | null
/**
 * While true, reading and writing claims fails. Requests for the order itself still work.
 */
let isDown = false
let orderLines = products

/**
 * Waits until the prescription has been read or has failed. Before that, the panel wouldn't show
 * the claim's values yet.
 */
const open = async () => {
  const order = createOrderEditor(7, { orderUpdated: () => {} } as OrderEvents)
  await order.load()
  const { support: panel, reading } = useClaimConditions(order)
  await vi.waitFor(() => expect(reading.phase).not.toBe('loading'))
  return { order, panel, reading }
}

// Puts the shared variables back, because tests and handlers change them.
beforeEach(() => {
  ;[claims, sent, isDown, orderLines] = [[{ num: 3, ...conditions }], [], false, products]
  diabetes_claim_info = null
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Records a copy of the body, so later changes to it can't alter the record. A refused write is
  // not recorded. A POST also puts claim 4 in front, so the next save finds a claim.
  const write = (path: string) => (body: object) => {
    if (isDown) throw refusal(500)
    sent.push([path, { ...body }])
    if (path === 'POST') claims = [{ num: 4, ...conditions }, ...claims]
    return { data: { diabetesDataId: 4 } }
  }
  fakeServer({
    'GET /getReturnOrders': () => ({ data: [] }),
    'GET /getAsOrders': () => ({ data: [] }),
    'GET /orderType/:id': () => ({ hasDiabetesProduct: true }),
    'GET /orderDetail/:id': () => ({
      order: { num: 7, name: '김하늘', number: '600101-2234567', diabetes_claim_info } as StoredOrder,
      products: orderLines,
    }),
    'PUT /order/:id': ({ products }) => {
      // Drops stored lines that the saved order no longer contains, so that a removed sensor is
      // also gone after a reload.
      orderLines = orderLines.filter(({ id }) => products!.some((line) => line.id === id))
      return {}
    },
    'GET /diabetesClaimData/:orderId': () => {
      if (isDown) throw refusal(500)
      return { data: claims }
    },
    'POST /diabetesClaimData': write('POST'),
    'PUT /diabetesClaimData/:num': (body) => {
      write('PUT')(body)
      // Of the sent values, just these two are carried over to the stored claim.
      const change = { blood_count: body.bloodSugarCount, continuous_glucose: body.continuousGlucose }
      claims = claims.map((claim) => (claim.num === Number(body.num) ? { ...claim, ...change } : claim))
      return {}
    },
  })
})
afterEach(() => vi.restoreAllMocks())

test('the shares of the lines add up to what the patient pays, to the won', async () => {
  // The purchase is 6 × 25,000 + 2 × 20,000 = 190,000. The insurer pays 145,800, which leaves
  // 44,200 for the patient, including the 28,000 over the cap.
  const { panel } = await open()
  expect(panel.view.totals).toMatchObject({
    totalInsurer: 145_800,
    totalOverCap: 28_000,
    totalPatient: 44_200,
  })
  // Split by price: 44,200 × 150/190 is rounded to 34,895 and 44,200 × 40/190 to 9,305, which add
  // up to 44,200 again.
  expect([...patientSharesOf(panel.view).values()]).toEqual([34_895, 9_305])
  // Three tests a day for 90 days need 270 strips, or 5 full boxes of 50. Two injections a day
  // need 180 needles, or 1 full box of 100.
  expect(panel.warnings).toEqual([
    '시험지 수량 초과 (허용 5박스 / 현재 6박스)',
    '주사침 수량 초과 (허용 1박스 / 현재 2박스)',
  ])
  // Four injections a day need 360 needles, so 3 full boxes are allowed and one more can be
  // bought. No blood tests allow no box of strips.
  Object.assign(panel.calc, { bloodTestCount: '0', insulinCount: '4' })
  expect([panel.warnings, panel.purchaseGuides]).toEqual([
    ['시험지 수량 초과 (허용 0박스 / 현재 6박스)'],
    ['주사침 최대 3박스까지 구매 가능 (현재 2박스, 1박스 더 구매 가능)'],
  ])
})

test('a prescription that failed to load can be reloaded', async () => {
  isDown = true
  const { panel, reading } = await open()
  expect(reading.phase).toBe('failed')
  isDown = false
  await reading.load()
  // The panel uses the short name of the type, while the claim has 제2형당뇨.
  expect([reading.phase, panel.calc.diabetesType]).toEqual(['ready', '제2형'])
})

test('a changed prescription counts as unsaved and is stored with the order', async () => {
  const { order, panel } = await open()
  expect(order.isChanged).toBe(false)
  // Saving an untouched prescription must not write to the claim.
  await order.save()
  expect(sent).toEqual([])
  panel.calc.bloodTestCount = '4'
  expect(order.isChanged).toBe(true)
  await order.save()
  // The text typed in the panel is sent as a number, and the type goes back to its long name.
  expect(sent).toMatchObject([['PUT', { bloodSugarCount: 4, diabetesType: '제2형당뇨' }]])
  expect(order.isChanged).toBe(false)
})

test('removing the sensor from the order removes it from the claim, replacing it does not', async () => {
  // One claim covers both the supplies and the sensor here, so removing the sensor has to change
  // that claim.
  claims = [{ num: 3, ...conditions, continuous_glucose: 1 }]
  orderLines = [...products, sensor]
  const { order, panel } = await open()
  expect(order.isChanged).toBe(false)
  // Takes the sensor out and puts an equal line back, as replacing it would. What counts is
  // whether the order has a sensor, not which line object it is.
  const line = order.lines.pop()!
  order.lines.push({ ...line })
  expect(order.isChanged).toBe(false)
  order.lines.pop()
  await order.save()
  expect(sent).toMatchObject([['PUT', { continuousGlucose: 0 }]])
  expect(panel.calc.useCGM).toBe(false)
})

test('removing a sensor that has its own claim shows one warning and changes no claim', async () => {
  const told = vi.spyOn($dialog, 'alert').mockResolvedValue()
  const prescription = { ...conditions, diabetes_type: '제1형당뇨' }
  // The sensor has claim 4 to itself, and claim 3 covers the other supplies.
  claims = [
    { num: 4, ...prescription, continuous_glucose: 1, status: '청구정보저장' },
    { num: 3, ...prescription },
  ]
  orderLines = [...products, sensor]
  const { order, panel } = await open()
  // Separate claims have separate totals.
  const sums = [panel.view.totals.totalPurchase, panel.view.sensor?.totalPurchase]
  // Strips and needles cost 190,000, and the sensors 6 × 70,000 = 420,000.
  expect(sums).toEqual([190_000, 420_000])
  order.lines.pop()
  await order.save()
  // The sensor is no longer in the stored order by now, so the second save has no removal to warn
  // about.
  await order.save()
  expect(sent).toEqual([])
  expect(told.mock.calls.filter(([, title]) => title === '센서 청구 이력이 남아 있습니다')).toHaveLength(1)
})

test('a corrected prescription reaches its open claims, and each stays for its products', async () => {
  const prescription = { ...conditions, diabetes_date: '2026-12-30' }
  // Claim 6 is already completed and claim 3 has another prescription date, so neither may change.
  // Claims 5 and 4 are open and share the date of the prescription.
  claims = [
    { num: 6, ...prescription, status: '청구완료' },
    { num: 5, ...prescription, continuous_glucose: 1, payment_days: 30 },
    { num: 4, ...prescription },
    { num: 3, ...conditions, diabetes_date: '2026-09-30' },
  ]
  orderLines = [...products, sensor]
  const { order, panel } = await open()
  panel.calc.bloodTestCount = '4'
  await order.save()
  // The corrected count reaches both claims, while each keeps its own days and its own sensor
  // flag.
  expect(sent).toMatchObject([
    ['PUT', { num: '5', bloodSugarCount: 4, paymentDays: 30, continuousGlucose: 1 }],
    ['PUT', { num: '4', bloodSugarCount: 4, paymentDays: 90, continuousGlucose: 0 }],
  ])
  expect(order.isChanged).toBe(false)
})

test('a prescription that the insurer has is not changed', async () => {
  const told = vi.spyOn($dialog, 'alert').mockResolvedValue()
  claims = [{ num: 3, ...conditions, status: '청구완료' }]
  const { order, panel } = await open()
  panel.calc.bloodTestCount = '4'
  await order.save()
  expect([sent, told.mock.calls[0][1]]).toEqual([[], '처방 정보는 저장하지 않았습니다'])
})

// The last column lists the sensor flag of each expected POST: 0 for the supplies and 1 for the
// sensors. With a known claim for the supplies, just the sensor claim is added.
test.each([
  ['an order without claims gets one for each kind of product', [], [0, 1]],
  ['sensors that are claimed later get their own claim', [{ num: 3, ...conditions }], [1]],
])('%s', async (_, known, flags) => {
  claims = known
  orderLines = [...products, sensor]
  const { order, panel } = await open()
  panel.setSensors(true)
  await order.save()
  // The second save must find the claims created by the first and add none.
  await order.save()
  expect(sent.map(([path, { continuousGlucose }]) => [path, continuousGlucose])).toEqual(
    flags.map((flag) => ['POST', flag]),
  )
  // forceNew goes with the last request, the one for the sensors. Both claims are for the same
  // prescription, so the type has to match.
  expect(sent.at(-1)![1]).toMatchObject({ forceNew: true, diabetesType: sent[0][1].diabetesType })
})

test('saving an order without a claim creates one, once', async () => {
  claims = []
  const { order } = await open()
  await order.save()
  await order.save()
  // The hyphen of the resident number is left out in the claim.
  expect(sent).toMatchObject([['POST', { orderId: 7, name: '김하늘', residentNumber: '6001012234567' }]])
})

test('a new claim starts with the prescription from the order form', async () => {
  claims = []
  diabetes_claim_info = entered
  const { order, panel } = await open()
  // Values taken over from the order form are a starting point, not an edit, so the order doesn't
  // count as changed yet.
  expect([panel.calc, order.isChanged]).toMatchObject([{ totalPeriodDays: 30, insulinCount: 2 }, false])
  panel.calc.bloodTestCount = '4'
  await order.save()
  expect(sent).toMatchObject([['POST', { ...entered, bloodSugarCount: 4 }]])
})

// A new name together with a new resident number means another person, whose claim must not get
// the earlier doctor's licence. A changed name with the same number is a correction and keeps it.
test.each([
  ['was replaced', { name: '박새롬', number: '700202-1234567' }, undefined],
  ['had a typo', { name: '김하눌' }, '12345'],
])('claim data from the order form, if the customer %s', async (_, fields, doctorLicense) => {
  claims = []
  diabetes_claim_info = entered
  const { order } = await open()
  Object.assign(order.fields, fields)
  await order.save()
  expect(sent.map(([, body]) => [body.name, body.doctorLicense])).toEqual([[fields.name, doctorLicense]])
})

test('a prescription that cannot be stored is reported and stays unsaved', async () => {
  const told = vi.spyOn($toast, 'error')
  const { order, panel } = await open()
  panel.calc.insulinCount = '3'
  // Set after loading, so the panel is ready and the failure hits the save.
  isDown = true
  await order.save()
  expect(told).toHaveBeenCalledOnce()
  // The edit has to stay marked as unsaved, or it could be lost without notice.
  expect(order.isChanged).toBe(true)
})

test('only values that both changed need a decision; other changes by the colleague stay', async () => {
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValueOnce(null).mockResolvedValue('ok')
  const { order, panel } = await open()
  panel.calc.bloodTestCount = '4'
  // Both sides changed the blood count from 3, to 4 here and to 5 by the colleague. The days went
  // from 90 to 30 on the colleague's side alone.
  claims = [{ num: 3, ...conditions, blood_count: 5, payment_days: 30 }]
  await order.save()
  // The question shows the colleague's 5 before the user's 4. Dismissing it sends nothing and
  // keeps the edit.
  expect(question.mock.calls[0][0].html).toMatch(/혈당검사횟수.*5.*4/)
  expect([sent, order.isChanged]).toEqual([[], true])
  await order.save()
  // After the confirmation the user's count wins, and the colleague's 30 days are sent along
  // instead of the 90 loaded earlier.
  expect(sent).toMatchObject([['PUT', { bloodSugarCount: 4, paymentDays: 30 }]])
})

test('a birthday after the purchase changes no amount of a stored order', async () => {
  claims = [{ num: 3, ...conditions, diabetes_type: '제1형당뇨', purchase_date: '2025-12-31' }]
  const { order, panel } = await open()
  // Born on 1 January 2007, so the patient is 18 on the first purchase date and 19 on the second,
  // a day later. The age has to follow the purchase date, not today.
  order.fields.number = '070101-3234567'
  expect([panel.calc.patientAge, panel.view.cap?.capTotal]).toEqual(['18', 405_000])
  claims = [{ num: 3, ...conditions, diabetes_type: '제1형당뇨', purchase_date: '2026-01-01' }]
  const later = await open()
  later.order.fields.number = '070101-3234567'
  // The same 90 days now give 225,000 instead of 405,000, because the patient has turned 19 by the
  // purchase.
  expect(later.panel.view.cap?.capTotal).toBe(225_000)
})
