/*
 * Runs the claim routes against a test server and compares both the replies and the stored records
 * with what is expected. One server is started before the first test and shared by all of them, so
 * rows left by one test are still there in the next. Tests therefore create their own orders and
 * mostly look rows up by the numbers they got back. Those that compare a whole list, such as the
 * folders or the oxygen tab, depend on earlier tests leaving nothing there.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { registerUnit } from '../effects'
import { dayText, type Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

/**
 * A refusal comes back as a status next to the fields of the body, so tests can compare it like
 * any other reply. The body is spread last, so a field named `status` in it would hide the HTTP
 * status.
 */
const ask = async (on: string, fields: Row = {}, as = 'admin') => {
  const { status, body } = await server.ask(on, fields, as)
  return { status, ...body }
}
const records = () => server.as().records

/** Creates an order, by default for oxygen. */
async function order(name: string, fields: Row = {}): Promise<number> {
  // The given fields come last and can replace the defaults, such as `rental_type` for a diabetes
  // or assistance order.
  const { orderId } = await ask('POST /order', { name, rental_type: 'o', products: [], ...fields })
  return orderId
}
/**
 * `forceNew` is needed because a second diabetes request for the same order would otherwise update
 * the first claim. With it, a test can give one order several claims and gets a separate number
 * for each.
 */
const claim = async (kind: string, orderId: number, fields: Row = {}): Promise<number> => {
  const { data } = await ask(`POST /${kind}ClaimData`, { orderId, name: '홍길동', forceNew: true, ...fields })
  return data.num
}

// The first claim has no `patientType` and is expected to get '일반' with the stage '청구정보저장'; the
// second is '기초' and starts at '서류준비'. The list is sorted by descending number, so the second
// claim is expected first. Fields sent as `doctorLicense` or `homeCount` return as `doctor_number`
// and `home_count`.
test('the eligibility sets the first stage of an oxygen claim, and replies use the column names', async () => {
  const num = await order('처음')
  await claim('oxygen', num, { residentNumber: '9001011000001', doctorLicense: '12345', homeCount: '1차' })
  await claim('oxygen', num, { patientType: '기초' })
  const { data } = await ask(`GET /oxygenClaimData/${num}`)
  expect(data).toMatchObject([
    { patient_type: '기초', status: '서류준비' },
    {
      patient_type: '일반',
      status: '청구정보저장',
      number: '9001011000001',
      doctor_number: '12345',
      home_count: '1차',
    },
  ])
  // An order number that does not exist must be refused and not create a claim without an order.
  expect((await ask('POST /oxygenClaimData', { orderId: 999_999 })).status).toBe(404)
})

// With two claims, completing the first changes nothing on the order, which stays '미청구' with an
// empty `updatedOrderIds`. Only the second completion makes the order '청구완료'.
test('the order shows a claim as complete once every record is', async () => {
  const num = await order('완료')
  const [first, second] = [await claim('oxygen', num), await claim('oxygen', num)]
  const complete = (id: number) => ask(`PUT /oxygenClaimStatus/${id}`, { status: '청구완료' })
  const shown = () => records().get('orders', num)!.claim_display_status

  expect((await complete(first)).data).toEqual({ allCompleted: false, updatedOrderIds: [] })
  expect(shown()).toBe('미청구')
  expect((await complete(second)).data).toEqual({ allCompleted: true, updatedOrderIds: [num] })
  expect(shown()).toBe('청구완료')
  // `claim_completed_at` holds more than the day, so the test looks for today's date inside it
  // instead of comparing the whole text.
  expect(records().get('oxygen_claims', second)!.claim_completed_at).toContain(dayText())
})

// Follows one claim through completion, rejection, reopening and a second completion. Each
// expected pair is the status shown on the order and the `resolved` flag of its rejection, which
// must stay 0 until the claim is complete again.
test('the order shows the state of a rejected claim that is reopened and sent again', async () => {
  const num = await order('반려')
  const id = await claim('oxygen', num)
  const bring = (status: string) => ask(`PUT /oxygenClaimStatus/${id}`, { status })
  const state = () => [
    records().get('orders', num)!.claim_display_status,
    records().first('claim_rejections', { order_id: num })!.resolved,
  ]
  await bring('청구완료')
  await ask('POST /claimReject', { orderId: num, claimType: 'oxygen', claimDataId: id })
  await bring('청구등록')
  expect(state()).toEqual(['청구진행중', 0])
  // The order is set back to '반려' by hand. The following step to '환자등록' must leave that status
  // alone, although the earlier step to '청구등록' did change it to '청구진행중'.
  await ask('POST /updateClaimDisplayStatus', { orderId: num, status: '반려' })
  await bring('환자등록')
  expect(state()).toEqual(['반려', 0])
  await bring('청구완료')
  expect(state()).toEqual(['청구완료', 1])
})

// The cases differ in who supplies the date. A date that is sent is kept; a diabetes claim
// completed without one has no value at all, while an assistance claim gets today. An explicit
// null is stored as null, which `toBe` tells apart from undefined.
test.each([
  ['diabetes', { status: '청구완료', claimCompletedDate: '2026-01-05' }, '2026-01-05'],
  ['diabetes', { status: '청구완료' }, undefined],
  ['assistance', { status: '청구완료' }, dayText()],
  ['assistance', { status: '청구등록', claimCompletedDate: null }, null],
])('the completion date of a %s claim after %o', async (kind, fields, expected) => {
  // The first letter of the kind serves as the rental type: 'd' for diabetes and 'a' for
  // assistance.
  const id = await claim(kind, await order('완료일', { rental_type: kind[0] }))
  await ask(`PUT /${kind}ClaimStatus/${id}`, fields)
  expect(records().get(`${kind}_claims`, id)!.claim_completed_date).toBe(expected)
})

// Confirming a step moves the claim to the stage after it: '위임내역등록' leads to '청구등록', and '청구등록'
// leads to '청구완료'. The rejection added first shows that only the completion resolves it.
test('a step confirmed by the automation advances the claim once and never moves it back', async () => {
  const num = await order('자동화')
  const id = await claim('oxygen', num, { status: '위임내역등록' })
  await ask('POST /claimReject', {
    orderId: num,
    claimType: 'oxygen',
    claimDataId: id,
    rejectCategory: '서류미비',
  })
  const confirm = (step: string) =>
    ask('POST /claimCrawlResult', { orderId: num, claimDataId: id, claimType: 'oxygen', step })
  const state = () => [
    records().get('oxygen_claims', id)!.status,
    records().get('orders', num)!.claim_display_status,
    records().first('claim_rejections', { order_id: num })!.resolved,
  ]
  await confirm('위임내역등록')
  expect(state()).toEqual(['청구등록', '미청구', 0])
  await confirm('청구등록')
  // This confirmation arrives late, when the claim is already complete. It must not pull the claim
  // back to '청구등록'.
  await confirm('위임내역등록')
  expect(state()).toEqual(['청구완료', '청구완료', 1])
  // '환자등록' is used as a claim status in other tests, but as a confirmed step it is refused.
  expect((await confirm('환자등록')).status).toBe(400)
})

// The order has the same `number` as the registered client, which links the two. One claim is
// complete and one is open, to show that a change of eligibility reaches only the open one.
test('a new eligibility changes the client and open oxygen claims, which may restart', async () => {
  await ask('POST /registerRecipient', { name: '자격', number: '900101-1000001', customer_type: '산소' })
  const num = await order('자격', { number: '900101-1000001' })
  const [done, open] = [
    await claim('oxygen', num, { status: '청구완료' }),
    await claim('oxygen', num, { status: '환자등록' }),
  ]
  const change = (patientType: string) => ask(`PUT /recipientPatientType/${num}`, { patientType })
  const types = () =>
    [done, open].map((id) => records().get('oxygen_claims', id)!).map((row) => [row.patient_type, row.status])

  await change('기초')
  // The completed claim keeps the type it was sent with. The open one takes the new type and
  // returns from '환자등록' to '서류준비', the first stage for '기초'.
  expect(types()).toEqual([
    ['일반', '청구완료'],
    ['기초', '서류준비'],
  ])
  // The new type must also be on the client, because the reply takes `recipientCustomerType` from
  // the client and not from a claim.
  expect(await ask(`GET /oxygenClaimData/${num}`)).toMatchObject({ recipientCustomerType: '기초' })
  expect((await ask('GET /getBasicRecipients', { search: '자격' })).data).toMatchObject([
    { patient_name: '자격', order_id: num },
  ])
  // Another type has another first stage, so the open claim changes its stage again, to '청구정보저장'.
  await change('차상위')
  expect(types()[1]).toEqual(['차상위', '청구정보저장'])
})

// The labels must name each issued document in the fixed order of the slots, so the tax invoice
// comes before the second cash receipt. The diabetes case sends `cashReceiptApprovalNumber`, which
// has to arrive in the column of the first cash receipt to be found.
test.each([
  ['oxygen', { taxInvoice: '2026', cashReceipt2: '77' }, ['세금계산서', '현금영수증 2']],
  ['diabetes', { cashReceiptApprovalNumber: '77' }, ['현금영수증']],
])('a %s claim with issued documents is deleted only with force', async (kind, fields, labels) => {
  const id = await claim(kind, await order('발행', { rental_type: kind[0] }), fields)
  const path = `DELETE /${kind}ClaimData/${id}`
  const refused = await ask(path)
  expect([refused.status, refused.issuedDocuments.map(({ label }: Row) => label)]).toEqual([409, labels])
  expect((await ask(`${path}?force=true`)).success).toBe(true)
  // The refused request must leave the claim in place, and the forced one must really remove it,
  // so the stored row is checked as well as the reply.
  expect(records().get(`${kind}_claims`, id)).toBeUndefined()
})

// Sets up one order with a home unit and a portable unit and a claim for each, then returns only
// the portable unit. This shows that the board decides on a return by the kind of device in the
// claim, while a suspension belongs to the order.
test('the board joins order, client, collected units and suspension', async () => {
  const scope = server.as()
  const units = ['가정용', '휴대용'].map((kind) => {
    const number = `B-${kind}`
    // The type assertion only satisfies the compiler; at run time both kinds are passed on as they
    // are.
    registerUnit(scope, { number, name: kind, kind: kind as '가정용' })
    return {
      id: scope.records.first('stock_items', { bcode: number })!.num,
      quantity: 1,
      selected_target: '대여',
    }
  })
  const fields = { name_tag: 'A', oxygen_start: '2026-01-01', oxygen_end: '2026-12-31', address: '수원시' }
  const num = await order('현황', { ...fields, products: units })
  // No claim exists yet, so these values must come from the units of the order: both kinds
  // together give '동시접수'.
  expect((await ask(`GET /oxygenClaimData/${num}`)).patientInfo).toMatchObject({
    receipt_type: '동시접수',
    mobile_oxygen_number: 'B-휴대용',
  })
  const home = await claim('oxygen', num, { receiptType: '가정용', homeOxygenNumber: 'B-가정용' })
  const mobile = await claim('oxygen', num, { receiptType: '휴대용' })
  const collected = { returnDate: '2026-02-01', returnReason: '고장', returnManager: '박도윤' }
  // `units[1]` is the portable unit, so the home claim must still show `is_returned` 0 below.
  const product = { b_product_id: units[1].id, return_quantity: 1 }
  await ask('POST /registerReturn', { orderId: num, ...collected, products: [product] })
  await ask('POST /oxygenSuspension', {
    orderId: num,
    action: '중지',
    actionDate: '2026-02-03',
    category: '입원',
  })

  const rows: Row[] = (await ask('GET /getAllOxygenPatients')).data
  const row = (id: number) => rows.find((row) => row.num === id)
  expect(row(home)).toMatchObject({
    order_name_tag: 'A',
    order_address: '수원시',
    order_oxygen_end: '2026-12-31',
    is_returned: 0,
    suspension_action: '중지',
    suspension_category: '입원',
  })
  expect(row(mobile)).toMatchObject({ is_returned: 1, return_date: '2026-02-01', return_reason: '고장' })
  // The form offers only the device that is still with the client and lists the other one as a
  // partial return.
  expect(await ask(`GET /oxygenClaimData/${num}`)).toMatchObject({
    deviceTypes: ['가정용'],
    partialReturns: [{ kind: '휴대용', returnDate: '2026-02-01' }],
  })

  // Another device of the kind replaces the returned one.
  const { order: stored, products } = await ask(`GET /orderDetail/${num}`)
  registerUnit(scope, { number: 'B-2', name: '휴대용', kind: '휴대용' })
  const another = { ...units[1], id: scope.records.first('stock_items', { bcode: 'B-2' })!.num }
  // The stored order is sent back with its old products and one more. The returned unit therefore
  // stays on the order, and the new one of the same kind must be enough to set `is_returned` to 0.
  await ask(`PUT /order/${num}`, { ...stored, products: [...products, another] })
  const [again] = (await ask('GET /getAllOxygenPatients')).data.filter((row: Row) => row.num === mobile)
  expect(again.is_returned).toBe(0)

  // 'home' selects the number to be replaced. The claim itself must then hold the new number and
  // be marked with `device_replaced`.
  const swap = { orderId: num, oldOxyNumber: 'B-가정용', newOxyNumber: 'B-9', oxygenType: 'home' }
  await ask('POST /oxygenClaimData/updateOxygenNumber', swap)
  expect((await ask(`GET /getOxygenClaimDataById/${home}`)).data).toMatchObject({
    home_oxygen_number: 'B-9',
    device_replaced: 1,
  })
})

// The home and portable periods of a claim differ, so neighbouring claims overlap: the first one's
// home period runs to 2026-12-22, while the second one's portable period starts on 2026-12-01. A
// search by overlap alone could return either claim.
test('documents are found by the exact period of a claim, even if the next claim overlaps', async () => {
  const orderId = await order('두기기')
  const person = { name: '두기기', residentNumber: '5001012000000', receiptType: '동시접수' }
  const month = (home: string[], mobile: string[], taxInvoice: string) =>
    claim('oxygen', orderId, {
      ...person,
      homeStartDate: home[0],
      homeEndDate: home[1],
      mobileStartDate: mobile[0],
      mobileEndDate: mobile[1],
      taxInvoice,
    })
  await month(['2026-11-23', '2026-12-22'], ['2026-11-01', '2026-11-30'], '11월')
  await month(['2026-12-23', '2027-01-22'], ['2026-12-01', '2026-12-31'], '12월')
  const invoiceOf = async (startDate: string, endDate: string) => {
    // `birth6` is the first six digits of the resident number given above.
    const question = { patientName: person.name, birth6: '500101', startDate, endDate }
    return (await ask('GET /getOxygenTaxDataByPatientInfo', question)).data?.tax_invoice
  }
  // This is exactly the first claim's home period, written with dots, although its days from
  // 2026-12-01 also lie in the second claim.
  expect(await invoiceOf('2026.11.23', '2026.12.22')).toBe('11월')
  expect(await invoiceOf('2026-12-01', '2026-12-31')).toBe('12월')
  // Here no period matches exactly, and the only claim that covers these days is found. The
  // October period below touches neither claim and finds nothing.
  expect(await invoiceOf('2026-11-23', '2026-11-29')).toBe('11월')
  expect(await invoiceOf('2026-10-01', '2026-10-31')).toBeUndefined()
})

// The claim joins the lower folder twice and a month once. Deleting the upper folder must take the
// lower one and its membership along, while the claim itself stays.
test('a folder contains a claim once, and is deleted with its subfolders but not their claims', async () => {
  const id = await claim('oxygen', await order('폴더'))
  const folder = async (folderName: string, parentId?: number) =>
    (await ask('POST /claimFolder', { folderName, parentId })).data.id
  const top = await folder('위')
  const below = await folder('아래', top)
  const membership = { oxygenDataId: id, groupType: 'folder', folderId: below }
  // The second request must find the existing membership; the list below expects a single row.
  for (let times = 0; times < 2; times++) await ask('POST /claimGroup', membership)
  await ask('POST /claimGroup', { oxygenDataId: id, groupType: 'monthly', claimMonth: 3, claimYear: 2026 })

  const members = async (groupType: string) => (await ask('GET /claimGroup', { groupType })).data
  expect(await members('folder')).toMatchObject([{ num: id, folder_id: below, comment_count: 0 }])
  expect(await members('monthly')).toMatchObject([{ num: id, claim_month: 3, claim_year: 2026 }])
  await ask(`DELETE /claimFolder/${top}`)
  expect(await members('folder')).toEqual([])
  expect((await ask('GET /claimFolder')).data).toEqual([])
  expect(records().get('oxygen_claims', id)).toBeDefined()
})

// Calls the route directly, because the `claim` helper sends `forceNew`. Both replies must have
// the same number, and the second request updates the claim, so 30 payment days become 90.
test('a repeated request from order entry creates one diabetes claim', async () => {
  const num = await order('당뇨', { rental_type: 'd' })
  const first = await ask('POST /diabetesClaimData', { orderId: num, paymentDays: 30 })
  const second = await ask('POST /diabetesClaimData', { orderId: num, paymentDays: 90 })
  expect(second.data.diabetesDataId).toBe(first.data.diabetesDataId)
  expect((await ask(`GET /diabetesClaimData/${num}`)).data).toMatchObject([{ payment_days: 90 }])
})

// `refKey` identifies the deposit. While claim `one` holds 'K1', the same deposit is skipped for
// `other` and reported as a duplicate, not as an error.
test('a deposit pays one claim, and another one only after it was cleared', async () => {
  const num = await order('입금', { rental_type: 'a' })
  const [one, other] = [await claim('assistance', num), await claim('assistance', num)]
  const item = { depositDate: '2026-03-02', depositAmount: 432_000 }
  const save = async (claimId: number, refKey = 'K1') =>
    (await ask('POST /assistanceDeposit', { action: 'save', items: [{ claimId, ...item, refKey }] })).data

  expect(await save(one)).toEqual({ saved: [one], skipped: [] })
  // Keys of cleared deposits may follow.
  for (const keys of ['K1', 'K1 K0'])
    expect(await save(other, keys)).toEqual({ saved: [], skipped: [{ claimId: other, reason: 'duplicate' }] })
  await ask('POST /assistanceDeposit', { action: 'clear', claimId: one })
  // Clearing empties the date but keeps the key on the claim. A check for duplicates must
  // therefore not go by the key alone, or the next save would be skipped.
  expect(records().get('assistance_claims', one)).toMatchObject({ deposit_date: null, deposit_ref_key: 'K1' })
  expect(await save(other)).toEqual({ saved: [other], skipped: [] })
})

// The blank `modelName` must not erase 'W-1', while `baseAmount` is filled in. `device_lr` shows
// that nested form data such as `hearing` ends up in columns of the claim.
test('device data from the insurer fills the newest claim, and blank values change nothing', async () => {
  const num = await order('보장구', { rental_type: 'a' })
  const id = await claim('assistance', num, { modelName: 'W-1', hearing: { deviceLR: '좌' } })
  await ask(`PUT /assistancePurchaseData/${num}`, { modelName: '', baseAmount: 480_000 })
  expect(records().get('assistance_claims', id)).toMatchObject({
    model_name: 'W-1',
    base_amount: 480_000,
    device_lr: '좌',
  })
  const battery = { orderId: num, ampere: '50Ah', replacementDate: '2026-01-31' }
  const { data } = await ask('POST /battery', battery)
  await ask('POST /battery', battery)
  await ask(`PUT /battery/${data.id}`, { replacementDate: '2027-08-01' })
  // The battery keeps the id from the first request after it was sent again and changed. The next
  // date is counted from the latest replacement: 2027-08-01 plus eighteen months is 2029-02-01.
  expect((await ask(`GET /battery/${num}`)).data).toMatchObject({
    id: data.id,
    ampere: '50Ah',
    replacement_count: 2,
    next_replacement_date: '2029-02-01',
  })
})

// The second save covers 2026-01-04 to 2026-01-21, so it replaces the rows of 2026-01-05 and
// 2026-01-20 and leaves 2025-12-30. Its dates have dots, which shows that the period is compared
// without regard to separators.
test('new insurer rows replace those of the same period, and an empty list empties the tab', async () => {
  const save = (...days: string[]) =>
    ask('POST /saveCrawledClaims', {
      targetTab: 'oxygen',
      claimData: {
        claimData: days.map((접수입력일자) => ({ 접수입력일자, 수진자명: '홍길동' })),
        claimData2: [],
      },
    })
  const days = async () =>
    (await ask('GET /getSavedClaims')).data.claims.oxygen.map((row: Row) => row['접수입력일자'])
  await save('2025-12-30', '2026-01-05', '2026-01-20')
  await save('2026.01.04', '2026.01.21')
  expect(await days()).toEqual(['2025-12-30', '2026.01.04', '2026.01.21'])
  expect((await ask('GET /getLastOxygenCrawlAt')).data.lastCrawledAt).toContain(dayText())
  await save()
  expect(await days()).toEqual([])
})

// Covers the way of a row between the two sides: stored here, deleted here but still on the site,
// and read again without appearing twice.
test('the site of the insurer returns the claims of the company whose certificate is given', async () => {
  const row = { 접수입력일자: '2026-01-05', 수진자명: '홍길동' }
  await ask('POST /saveCrawledClaims', { targetTab: 'diabetes', claimData: { claimData: [row] } })
  // Uses `fetch` without a login, since the certificate name and password alone decide which
  // company's claims are returned.
  const file = async (certificate_name: string, cert_password: string) => {
    const headers = { 'Content-Type': 'application/json' }
    const body = JSON.stringify({ certificate_name, cert_password })
    return (await fetch(`${server.url}/insurer`, { method: 'POST', headers, body })).json()
  }
  expect((await file('한빛메디케어', 'demo-only')).data).toMatchObject({ diabetes: [row] })
  // Rows that are deleted here can be read there again, once.
  const empty = { targetTab: 'diabetes', claimData: { claimData: [] } }
  await ask('POST /saveCrawledClaims', empty)
  expect((await file('한빛메디케어', 'demo-only')).data.diabetes).toMatchObject([row])
  await ask('POST /saveCrawledClaims', { targetTab: 'diabetes', claimData: { claimData: [row] } })
  // Saving the row again must remove its copy from the deleted rows, otherwise the site would
  // return it twice.
  expect((await file('한빛메디케어', 'demo-only')).data.diabetes).toHaveLength(1)
  // A claim that was just sent is listed.
  const patient = { name: '김도착', residentNumber: '5203141000001' }
  const sent = { ...patient, homeStartDate: '2026-01-01', homeEndDate: '2026-01-31' }
  const id = await claim('oxygen', await order('김도착'), sent)
  await ask(`PUT /oxygenClaimStatus/${id}`, { status: '청구완료' })
  const ours = async () =>
    (await file('한빛메디케어', 'demo-only')).data.oxygen.filter((one: Row) => one.patient_name === '김도착')
  // A claim completed today appears as undecided, under today's date, and with most of the
  // resident number masked.
  const about = { claim_date: dayText(), start_date: '2026-01-01', claim_status: '지급의뢰' }
  const arrived = { patient_name: '김도착', patient_number: '520314-1******', ...about }
  const oxygen = await ours()
  expect(oxygen).toMatchObject([arrived])
  await ask('POST /saveCrawledClaims', { targetTab: 'oxygen', claimData: { claimData: oxygen } })
  // Once the row is saved here, the site must recognise it as the same claim and not add it again
  // as newly arrived.
  expect(await ours()).toHaveLength(1)
  expect((await file('한빛메디케어', 'guess')).success).toBe(false)
  expect((await file('', '')).success).toBe(false)
})

// The other company gets 404, as if the records did not exist. The last check makes sure that none
// of the refused requests changed the claim before failing.
test('no company reaches the claims of another', async () => {
  const num = await order('우리')
  const id = await claim('oxygen', num)
  const paths: [string, Row?][] = [
    [`PUT /oxygenClaimStatus/${id}`, { status: '청구완료' }],
    ['POST /claimCrawlResult', { claimDataId: id, claimType: 'oxygen', step: '청구등록' }],
    [`PUT /recipientPatientType/${num}`, { patientType: '기초' }],
    ['POST /claimGroup', { oxygenDataId: id, groupType: 'basic' }],
    ['POST /oxygenClaimData', { orderId: num }],
    [`DELETE /oxygenClaimData/${id}`],
  ]
  // The second argument of `expect` names the route in the failure message, as all paths share
  // this line.
  for (const [on, fields] of paths) expect((await ask(on, fields, 'admin2')).status, on).toBe(404)
  expect(JSON.stringify(await ask('GET /getAllOxygenPatients', {}, 'admin2'))).not.toContain('우리')
  expect(records().get('oxygen_claims', id)!.status).toBe('청구정보저장')
})

// Order and claim each hold their own invoice. Without a claim id, '222' goes to the order and the
// claim keeps '111'; with `oxygenDataId`, '333' goes to the claim and the order keeps '222'.
test('documents issued without a claim belong to the order and change none of its claims', async () => {
  const orderId = await order('문서')
  const id = await claim('oxygen', orderId, { taxInvoice: '111', taxInvoiceMgtKey: 'C-1' })
  const note = (documentInfo: Row) =>
    ask('PUT /updateClaimDocumentInfo', { orderId, claimType: 'oxygen', documentInfo })
  const issued = async (fields: Row) =>
    (await ask('GET /checkDocumentIssuance', { orderId, claimType: 'oxygen', ...fields })).taxInvoice
  await note({ taxInvoice: '222', taxInvoiceMgtKey: 'O-1' })
  expect([await issued({}), await issued({ claimId: id })]).toEqual(['222', '111'])
  await note({ taxInvoice: '333', oxygenDataId: id })
  expect([await issued({}), await issued({ claimId: id })]).toEqual(['222', '333'])
})

// Only the names of the fields and the presence of text are checked, since the uploaded file is a
// single character and not a real image.
test.each([
  ['processOcr', { claimType: 'oxygen' }, ['처방전 발행일', '산소치료 처방기간', '산소포화도 검사결과1']],
  ['diabetesAnalyzePrescription', {}, ['처방일자', '당뇨구분', '총 처방기간']],
  ['assistanceAnalyzeImage', { analyzeType: 'barcode' }, ['standardCode']],
  ['assistanceAnalyzeImage', { analyzeType: 'documentNumber' }, ['documentNumber']],
])('%s returns the fields that the form uses (%o)', async (path, fields, names) => {
  const form = new FormData()
  for (const [name, value] of Object.entries({ ...fields })) form.append(name, value)
  form.append(path === 'assistanceAnalyzeImage' ? 'files' : 'file', new Blob(['x']), '처방전.jpg')
  const { data } = (await server.ask(`POST /${path}`, form, 'admin')).body
  // Some replies are a list of `name` and `inferText` pairs and others a plain object. Both become
  // one object here, so the same check fits all cases.
  const read = Array.isArray(data) ? Object.fromEntries(data.map((row) => [row.name, row.inferText])) : data
  for (const name of names) expect(read[name]).toEqual(expect.any(String))
})
