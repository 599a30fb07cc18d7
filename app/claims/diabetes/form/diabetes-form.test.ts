/*
 * Runs the claim form, its actions and the reading of prescriptions against a fake server that
 * keeps its claims in `rows`. The handlers change `rows` as requests arrive, so tests can compare
 * what is stored with what the form shows. Shared variables steer the server: `afterwards` can
 * throw to lose a response or swap the rows, `setStage` answers stage changes, and `reading` gives
 * the OCR result. `beforeEach` resets all of these but `reading`, which a test has to assign
 * before it gets as far as OCR.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { DiabetesClaim, EnteredPrescription, StoredLine } from '@bridge/server'
import { $dialog, $globalState, companyKey } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { skipTimers } from '@/testing/skip-timers'
import { diabetesActions } from './diabetes-actions'
import { createDiabetesForm } from './diabetes-form'
import { sectionSummaries } from './fields'
import { usePrescription } from './usePrescription'

let rows: DiabetesClaim[]
let entered: Partial<EnteredPrescription> | null
let asked: ReturnType<typeof fakeServer>
/** Runs after the server has stored a claim. */
let afterwards: () => void
let setStage: (input: { num: unknown; status: string }) => unknown
const notify = { saved: vi.fn(), deleted: vi.fn(), patientTypeChanged: vi.fn() }

let products: StoredLine[]
const row = (num: number, fields: object = {}) => ({ num, name: '김하늘', ...fields }) as DiabetesClaim
/**
 * Counts the requests whose method and path begin with the given text, so a shortened path works
 * too.
 */
const changes = (on: string) => asked.filter(([path]) => path.startsWith(on)).length

beforeEach(() => {
  $globalState.company_key = 1
  // Claim 2 has the later prescription date, so the form opens with it. Tests that edit right
  // after `open()` are editing claim 2.
  rows = [row(1, { diabetes_date: '2026-01-10' }), row(2, { diabetes_date: '2026-02-10' })]
  afterwards = () => {}
  ;[entered, products] = [null, []]
  setStage = () => ({})
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  vi.spyOn(console, 'error').mockReturnValue()
  // The handlers look up `rows`, `entered` and `products` when they are called, so a test can
  // assign them at any time before the request.
  asked = fakeServer({
    'GET /diabetesClaimData/:orderId': () => ({ data: rows }),
    'GET /orderDetail/:id': () => ({
      order: {
        num: 7,
        name: '김하늘',
        orderdate: '2026-03-02',
        number: 'L0001',
        resident: '8001012000001',
        diabetes_claim_info: entered as EnteredPrescription | null,
      },
      products,
    }),
    'POST /diabetesClaimData': ({ name, doctorLicense, purchaseDate, useStartDate, residentNumber }) => {
      // Only these few fields of a new claim are stored; an assertion on another field of it would
      // find nothing in `rows`.
      const days = { purchase_date: purchaseDate, use_start_date: useStartDate }
      const sent = { name, doctor_number: doctorLicense, number: residentNumber ?? undefined }
      rows = [...rows, row(rows.length + 1, { ...sent, ...days })]
      afterwards()
      // Worked out after `afterwards` has run, so a test that replaces the rows there also decides
      // which number the form gets back.
      return { data: { diabetesDataId: Math.max(...rows.map(({ num }) => num)) } }
    },
    'PUT /diabetesClaimData/:num': ({ num, doctorLicense }) => {
      // An update stores the doctor's number alone, which is why the tests use that field to see
      // whether a change has arrived.
      rows = rows.map((one) => (one.num === Number(num) ? { ...one, doctor_number: doctorLicense } : one))
      afterwards()
    },
    'DELETE /diabetesClaimData/:num': ({ num }) => {
      rows = rows.filter((one) => one.num !== Number(num))
    },
    'PUT /diabetesClaimStatus/:num': (input) => setStage(input as never),
    'PUT /recipientPatientType/:orderId': () => ({}),
    'GET /getOrderImage/:orderId': () => ({
      data: { images: [{ key: 'a', fileName: '처방전.png', url: 'data:image/png,x' }] },
    }),
    'POST /diabetesAnalyzePrescription': () => reading(),
  })
})
afterEach(() => vi.restoreAllMocks())
/**
 * Assigned by the tests; the handler above calls it through a function, so declaring it down here
 * does no harm.
 */
let reading: () => unknown

async function open() {
  const form = createDiabetesForm(7, null, notify)
  // The form starts loading by itself; input made before it is ready could be replaced by the
  // loaded claim.
  await vi.waitFor(() => expect(form.phase).toBe('ready'))
  return form
}

test('the first claim is prefilled from the order', async () => {
  rows = []
  const { claim, selectedId } = await open()
  expect(claim).toMatchObject({ residentNumber: '8001012000001', purchaseDate: '2026-03-02' })
  expect(selectedId).toBeNull()
})

test('the first claim is prefilled from the prescription entered with the order', async () => {
  rows = []
  // The null start date falls back to the day of the order, 2026-03-02, and the 90 days become
  // text, as the form's inputs hold strings.
  entered = {
    prescriptionDate: '2026-02-27',
    useStartDate: null,
    doctorLicense: '12345',
    paymentDays: 90,
    useCGM: true,
  }
  const { claim } = await open()
  expect(claim).toMatchObject({
    name: '김하늘',
    prescriptionDate: '2026-02-27',
    useStartDate: '2026-03-02',
    doctorLicense: '12345',
    paymentDays: '90',
    continuousGlucose: true,
  })
})

test('a claim whose stage could not be saved is kept, and not created again', async () => {
  const form = await open()
  // Saving a new claim also sets its stage, in a request of its own. Here the claim is stored and
  // only the second step fails.
  setStage = () => {
    throw refusal(500)
  }
  await form.startNew()
  form.claim.doctorLicense = '111'
  // The second call comes while the first is still running and gives false instead of creating
  // another claim.
  expect(await Promise.all([form.save(), form.save()])).toEqual([true, false])
  expect(form.selectedId).toBe(3)
  form.claim.doctorLicense = '222'
  await form.save()
  // Three entries, not four: the second save updated claim 3.
  expect(rows.map((one) => one.doctor_number)).toEqual([undefined, undefined, '222'])
})

test('a new claim whose response got lost is found, even if edited before the next attempt', async () => {
  const form = await open()
  await form.startNew()
  // The list without the new claim. `afterwards` puts it back after the claim was stored, so the
  // form cannot find the claim when it looks for it.
  const read = rows
  let stored = rows
  afterwards = () => {
    // At first the claim is not listed.
    ;[stored, rows] = [rows, read]
    throw networkError()
  }
  // Only this save runs on fake timers, so that its waiting takes no real time.
  vi.useFakeTimers()
  expect(await skipTimers(form.save())).toBe(false)
  vi.useRealTimers()
  rows = stored
  afterwards = () => {}
  form.claim.doctorLicense = '333'
  expect(await form.save()).toBe(true)
  // One creation in total: the second save finds the stored claim and updates it with the input
  // made since.
  expect([changes('POST /diabetesClaimData'), rows.length, rows[2].doctor_number]).toEqual([1, 3, '333'])
})

test.each([
  ['the later one is deleted and its input merged if they are the same', '2026-03-02', 1],
  ['both stay if they differ', '2026-04-02', 2],
])('of two claims created at the same moment, %s', async (_, purchase_date, count) => {
  const form = await open()
  await form.startNew()
  form.claim.doctorLicense = '111'
  // Stands in for a colleague's claim 3 stored just before the form's own claim 4. The slice drops
  // the entry that the handler has just added, since `own` replaces it, and the largest number, 4,
  // goes back to the form.
  afterwards = () => {
    const own = { num: 4, doctor_number: '111', purchase_date: '2026-03-02', use_start_date: '2026-03-02' }
    const theirs = { disease_code: 'E11', purchase_date, use_start_date: '2026-03-02' }
    rows = [row(4, own), row(3, theirs), ...rows.slice(0, 2)]
  }
  // With equal dates claim 4 is deleted and the save gives false, because the merged input is not
  // stored yet: the form moves to claim 3, still touched, with both the doctor's number and the
  // other's disease code.
  expect(await form.save()).toBe(count === 2)
  expect(rows).toHaveLength(2 + count)
  expect(form.claim).toMatchObject({ doctorLicense: '111', diseaseCode: count === 1 ? 'E11' : '' })
  expect([form.selectedId, form.isTouched()]).toEqual(count === 1 ? [3, true] : [4, false])
})

test('after a lost response, only a change that was stored counts as saved', async () => {
  const form = await open()
  // The handler has stored the change by the time this throws, so only the response is lost and
  // reading the claim again proves the save.
  afterwards = () => {
    throw networkError()
  }
  form.claim.doctorLicense = '555'
  expect(await form.save()).toBe(true)
  // Input made meanwhile does not conflict with the stored change.
  afterwards = () => {
    // Typed while 556 is being saved. The save succeeds for 556, and 557 stays in the form as
    // unsaved input.
    form.claim.doctorLicense = '557'
    throw networkError()
  }
  form.claim.doctorLicense = '556'
  expect([await form.save(), form.claim.doctorLicense, form.isTouched()]).toEqual([true, '557', true])
  expect($dialog.confirm).not.toHaveBeenCalled()
  // Putting these rows back undoes the update before the response is lost, so the form reads the
  // old number and must not report success.
  const read = rows
  afterwards = () => {
    rows = read
    throw networkError()
  }
  form.claim.doctorLicense = '666'
  expect([await form.save(), form.isTouched()]).toEqual([false, true])
})

test('a refresh keeps unsaved input and adds the number of an issued document', async () => {
  const form = await open()
  form.claim.diseaseName = '2형 당뇨병'
  // The number is added on the server, as issuing a document would do. The refresh takes it over
  // without resetting the disease name, which is not saved.
  rows = rows.map((one) => ({ ...one, tax_invoice: '20260301' }))
  await form.refresh()
  expect(form.claim).toMatchObject({ diseaseName: '2형 당뇨병', taxInvoiceApprovalNumber: '20260301' })
  // A new claim has no stored counterpart, so a refresh must neither replace its input nor select
  // a stored claim.
  await form.startNew()
  form.claim.name = '이하늘'
  await form.refresh()
  expect([form.claim.name, form.selectedId]).toEqual(['이하늘', null])
})

test('a claim that a colleague deletes during input can be saved as a new one', async () => {
  const form = await open()
  form.claim.doctorLicense = '444'
  // Removes claim 2, the one on screen. The form drops the selection but keeps the input, so the
  // next save creates a claim instead of updating one that is gone.
  rows = [rows[0]]
  await form.refresh()
  expect([form.selectedId, form.claim.doctorLicense]).toEqual([null, '444'])
  await form.save()
  expect(rows[1]).toMatchObject({ doctor_number: '444' })
})

test('a copy is saved at once, with dates to be filled in', async () => {
  rows = [row(1, { diabetes_date: '2026-01-10', doctor_number: '48213' })]
  const form = await open()
  await form.copy()
  expect(form.selectedId).toBe(2)
  expect(form.claim).toMatchObject({ doctorLicense: '48213', prescriptionDate: '' })
  // The date is left empty on purpose in a copy, and listed as open so that the user is led to it.
  expect(form.openFields).toContain('prescriptionDate')
})

test.each([
  ['the claim that was open when it started', () => {}, { doctorLicense: '48213', diseaseName: '손으로' }],
  ['no other claim', (form) => form.show(1), { doctorLicense: '', diseaseName: '' }],
] as [string, (form: Awaited<ReturnType<typeof open>>) => void, object][])(
  'OCR fills in %s',
  async (_, meanwhile, expected) => {
    const form = await open()
    // Answers the download of the prescription file; the server's image list only holds its
    // address.
    vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(new Blob(['x'], { type: 'image/png' })))
    // The composable is used outside a component here, so the scope takes ownership of its
    // effects.
    const prescriptions = effectScope().run(() => usePrescription(form))!
    await vi.waitFor(() => expect(prescriptions.prescriptions).toHaveLength(1))
    reading = () => {
      // Typed by hand while OCR is still running. The result then fills the empty doctor's number
      // but leaves this field as it is. If claim 1 is shown meanwhile, neither value reaches it.
      form.claim.diseaseName = '손으로'
      meanwhile(form)
      const fields = { 의사면허번호: '48213', 상병명: '2형 당뇨병' }
      return { data: Object.entries(fields).map(([name, inferText]) => ({ name, inferText })) }
    }
    await prescriptions.read()
    expect(form.claim).toMatchObject(expected)
  },
)

test.each([
  ['ok', '6001011234567'],
  [null, '5203141234567'],
] as const)('a different resident number needs a confirmation (%s)', async (answer, kept) => {
  const form = await open()
  form.claim.residentNumber = '5203141234567'
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(new Blob(['x'], { type: 'image/png' })))
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
  const prescriptions = effectScope().run(() => usePrescription(form))!
  await vi.waitFor(() => expect(prescriptions.prescriptions).toHaveLength(1))
  // The same kind of number as in the form but of another person, with a hyphen that is gone once
  // it is accepted. Either answer follows a single question; without "ok" the typed number stays.
  reading = () => ({ data: [{ name: '주민등록번호', inferText: '600101-1234567' }] })
  await prescriptions.read()
  expect([question.mock.calls.length, form.claim.residentNumber]).toEqual([1, kept])
})

test('fields filled in by OCR, dates included, are marked until another claim is shown', async () => {
  const form = await open()
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(new Blob(['x'], { type: 'image/png' })))
  const prescriptions = effectScope().run(() => usePrescription(form))!
  await vi.waitFor(() => expect(prescriptions.prescriptions).toHaveLength(1))
  reading = () => ({ data: [{ name: '처방일자', inferText: '2026-03-05' }] })
  await prescriptions.read()
  expect([form.claim.prescriptionDate, form.marks]).toEqual(['2026-03-05', { prescriptionDate: 'ai' }])
  // The marks belong to the claim on screen, so they must not carry over to fields of claim 1.
  form.show(1)
  expect(form.marks).toEqual({})
})

test('an error page instead of the file is not sent to OCR', async () => {
  const page = new Blob(['expired'], { type: 'text/html' })
  // The status is 200 by default, so only the content type tells that this is not a prescription.
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(page))
  const form = await open()
  const prescriptions = effectScope().run(() => usePrescription(form))!
  await vi.waitFor(() => expect(prescriptions.prescriptions).toHaveLength(1))
  await prescriptions.read()
  expect(changes('POST /diabetesAnalyze')).toBe(0)
  expect(vi.mocked($dialog.alert).mock.lastCall![1]).toBe('처방전을 불러오지 못했습니다')
})

test('for a new basic recipient, claims in progress return to the first stage, and failures are named', async () => {
  const stages = ['환자등록', '청구등록', '청구완료']
  // Claims 1 to 3 are dated January to March, and the history lists the newest first, so the
  // stages below appear in reverse.
  rows = stages.map((status, at) => row(at + 1, { status, diabetes_date: `2026-0${at + 1}-01` }))
  const form = await open()
  setStage = ({ num }) => {
    if (Number(num) === 2) throw refusal(500)
  }
  await diabetesActions(form, notify).setRecipientType('기초')
  // Claim 3 is completed and left alone, claim 2 is refused and keeps its stage, and claim 1 is
  // reset. The refusal does not keep claim 1 from its turn.
  expect(form.history.map(({ stage }) => stage)).toEqual(['청구완료', '청구등록', '청구정보저장'])
  expect($dialog.alert).toHaveBeenCalledWith(
    'warning',
    '청구 상태 초기화 일부 실패',
    expect.stringMatching(/^2회의/),
  )
})

test.each([
  ['needles without a claim', ['센서', '펜니들'], ['E109', false]],
  ['nothing else', ['센서'], ['', true]],
])('beside a claim for sensors, a new one is for %s', async (_, names, expected) => {
  products = names.map((name3, id) => ({ id, name0: '당뇨용품', name3, quantity: 1 }))
  // This claim covers the sensors. If needles were ordered too, the new claim is for them and
  // takes over the disease code; otherwise it is again one for sensors, with no code.
  rows = [row(1, { disease_code: 'E109', continuous_glucose: true })]
  const form = await open()
  await form.startNew()
  expect([form.claim.diseaseCode, form.claim.continuousGlucose]).toEqual(expected)
})

test('a claim that the insurer has accepted keeps its stage when the patient becomes a basic recipient', async () => {
  rows = [row(1, { status: '청구등록' }), row(2, { status: '청구등록', diabetes_date: '2026-02-01' })]
  const form = await open()
  const accepted = { orderId: 7, claimDataId: 1, claimType: 'diabetes', step: '청구등록' }
  // Written after the form has opened, which is early enough, as the accepted claims are only read
  // when the patient type changes.
  localStorage.setItem(`acceptedClaims_${companyKey()}`, JSON.stringify([accepted]))
  await diabetesActions(form, notify).setRecipientType('기초')
  // Cleared before the assertion, so a failing one leaves no accepted claim behind for other
  // tests.
  localStorage.clear()
  expect(form.history.map(({ stage }) => stage)).toEqual(['청구정보저장', '청구등록'])
})

test('a new stage is shown even if the history was reloaded meanwhile', async () => {
  const form = await open()
  // The reload replaces the history while the stage is being saved, so the entry passed in below
  // is outdated by the time the answer arrives. The handler does not store the stage either, so
  // the one shown can only come from the form looking up the entry by its id.
  setStage = () => form.refresh()
  await diabetesActions(form, notify).setStage(form.history[0], '환자등록')
  expect(form.history.map(({ stage }) => stage)).toEqual(['환자등록', '청구정보저장'])
})

test('texts in the headers of the sections', async () => {
  const { claim } = await open()
  Object.assign(claim, { continuousGlucose: true, cgmWearingDays: '14', taxInvoiceApprovalNumber: '1' })
  // The second argument is the number of products. Of the sensor fields only the wearing days are
  // filled in, which gives one entry, and the approval number counts as one tax invoice.
  expect(sectionSummaries(claim, 3)).toEqual({
    patient: '연속혈당전극 · 처방기간 미입력',
    prescription: '당뇨구분 미선택 · 인슐린투여 미선택',
    cgm: '1개 항목 입력',
    lot: '품목 3건',
    issuance: '세금계산서 1건 · 현금영수증 0건',
  })
})
