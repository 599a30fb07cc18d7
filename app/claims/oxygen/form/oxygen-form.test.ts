/*
 * Runs the claim form against a fake server whose claims live in `rows`. Tests change `rows`
 * between opening and saving, or through `whileStoring` in the middle of a request, to play a
 * colleague or an automatic run. They then compare the form, the requests and the dialogs: saving,
 * conflicts, duplicates, copies, deletion, prescriptions and changes of the patient type.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { OxygenClaim, StoredLine } from '@bridge/server'
import { $dialog, $globalState, globalMessageSystem } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { claimRun, type RunningClaim } from '../../run/claim-run'
import { claimActions } from './claim-actions'
import { createClaimForm } from './oxygen-form'
import { usePrescription } from './usePrescription'

/**
 * The stored claims, newest first. Requests replace the array, and so do tests that simulate
 * changes by others.
 */
let rows: OxygenClaim[]
/**
 * Runs inside the storing request, after the form has sent its data and before it gets the answer.
 */
let whileStoring: () => void
/**
 * Body of the last update; `{}` means that no update was sent.
 */
let stored: Record<string, unknown>
/**
 * The claim is deleted, but the answer does not arrive.
 */
let isDeletionLost: boolean
let isAway: boolean
const notify = { saved: vi.fn(), deleted: vi.fn(), patientTypeChanged: vi.fn(), stepChanged: vi.fn() }

/**
 * Fields have the server's names here, such as `home_count`, while the form uses `homeCount`.
 */
const claim = (num: number, fields: object) =>
  ({ num, order_id: 7, name: '김하늘', number: '520314', phone: '010', ...fields }) as OxygenClaim

beforeEach(() => {
  $globalState.company_key = 1
  rows = [claim(2, { home_count: '2차', status: '청구등록' }), claim(1, { home_count: '1차' })]
  whileStoring = () => {}
  stored = {}
  isDeletionLost = false
  isAway = false
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  fakeServer({
    'GET /oxygenClaimData/:orderId': () => {
      if (isAway) throw networkError()
      return { data: rows }
    },
    'GET /orderDetail/:id': () => ({
      order: { num: 7, rental_start: '2024-01-31', oxygen_start: '2024-01-30' },
      products: [],
    }),
    'PUT /oxygenClaimData/:num': ({ num, ...sent }) => {
      // Only the doctor's number and the stage are written back to `rows`. `num` comes from the
      // path as text, hence the conversion.
      stored = { num, ...sent }
      rows = rows.map((row) =>
        row.num === Number(num) ? { ...row, doctor_number: sent.doctorLicense, status: sent.status } : row,
      )
      whileStoring()
    },
    'POST /oxygenClaimData': () => {
      // The new claim gets id 4 but is not added to `rows`; a test that needs it there adds it
      // through `whileStoring`.
      whileStoring()
      return { data: { oxygenDataId: 4 } }
    },
    'DELETE /oxygenClaimData/:num': ({ num, force }) => {
      // A claim with a tax invoice is refused unless the deletion is forced.
      if (!force && rows.find((row) => row.num === Number(num))?.tax_invoice) throw refusal(409)
      rows = rows.filter((row) => row.num !== Number(num))
      if (isDeletionLost) throw networkError()
    },
  })
})
afterEach(() => vi.restoreAllMocks())

/**
 * Opens order 7 with claim 2 selected. Loading is asynchronous, so a test must wait for 'ready'
 * before it enters anything.
 */
async function open() {
  const form = createClaimForm(7, 2, notify)
  await vi.waitFor(() => expect(form.phase).toBe('ready'))
  return form
}

test('input during a save stays', async () => {
  const form = await open()
  form.claim.doctorLicense = '111'
  // '222' is typed after the request has left. It must survive the answer and still count as
  // unsaved, although '111' is now stored.
  whileStoring = () => (form.claim.specialistLicense = '222')
  await form.save()
  expect(form.claim).toMatchObject({ doctorLicense: '111', specialistLicense: '222' })
  expect(form.isTouched()).toBe(true)
})

test('a claim selected during a save stays selected', async () => {
  const form = await open()
  form.claim.doctorLicense = '111'
  whileStoring = () => form.show(1)
  await form.save()
  expect([form.selectedId, form.claim.homeCount]).toEqual([1, '1차'])
})

test('saving keeps the stage of a claim that was sent meanwhile', async () => {
  const form = await open()
  form.claim.doctorLicense = '111'
  // The form still shows '청구등록' when it saves. Sending that back would undo the completion, so the
  // stored stage has to win.
  rows = [{ ...rows[0], status: '청구완료' }, rows[1]]
  await form.save()
  expect(stored).toMatchObject({ num: '2', doctorLicense: '111', status: '청구완료' })
})

test('fields of a device that the claim does not cover are stored empty', async () => {
  const form = await open()
  // The home period ends before it begins, yet the save goes through: '휴대용' covers only the
  // portable device, so the home fields are emptied instead of checked.
  const home = { homeStartDate: '2026-03-05', homeEndDate: '2026-03-04', homeOxygenNumber: 'H-1' }
  Object.assign(form.claim, { receiptType: '휴대용', mobileCount: '3차', ...home })
  await form.save()
  expect(stored).toMatchObject({
    homeStartDate: null,
    homeOxygenNumber: '',
    homeCount: '',
    mobileCount: '3차',
  })
})

test('a period that ends before it begins is not stored', async () => {
  const form = await open()
  Object.assign(form.claim, { homeStartDate: '2026-03-05', homeEndDate: '2026-03-04' })
  expect(await form.save()).toBe(false)
  expect(vi.mocked($dialog.alert).mock.lastCall![2]).toContain('가정용 사용기간')
})

test('a conflict with a colleague needs a decision, again after a cancelled save', async () => {
  // null stands for a cancelled question.
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  const form = await open()
  form.claim.doctorLicense = '111'
  rows = [{ ...rows[0], doctor_number: '222' }, rows[1]]
  // Both saves must ask. If the first one took over the colleague's '222' as known, the second
  // would overwrite it without a question.
  expect([await form.save(), await form.save(), stored]).toEqual([false, false, {}])
  expect(question).toHaveBeenCalledTimes(2)
  expect(question.mock.calls[1][0].html).toMatch(/의사면허번호.*222.*111/)
  question.mockResolvedValue('ok')
  await form.save()
  expect(stored).toMatchObject({ doctorLicense: '111' })
})

const march = { receipt_type: '가정용', home_count: '3차', home_start_date: '2026-03-01' }
/**
 * Returns the claim itself, as `Object.assign` does, so a test can set a further field on the
 * result.
 */
const enterMarch = (form: Awaited<ReturnType<typeof open>>) =>
  Object.assign(form.claim, { receiptType: '가정용', homeCount: '3차', homeStartDate: '2026-03-01' })

test.each([
  [
    'meanwhile',
    () => {
      // Claim 3 is there before the save begins, so no second claim may be created.
      rows = [claim(3, { ...march, disease_code: 'J449' }), ...rows]
    },
  ],
  [
    'at the same moment',
    () => {
      // Claim 4 is the form's own, claim 3 the colleague's. Claim 4 already has an invoice, so its
      // removal works only if it is forced.
      const both = [
        claim(4, { ...march, tax_invoice: '1' }),
        claim(3, { ...march, disease_code: 'J449' }),
        ...rows,
      ]
      whileStoring = () => (rows = both)
    },
  ],
])('if a colleague has created the same claim %s, the input moves to that claim', async (_, create) => {
  const form = await open()
  await form.startNew()
  enterMarch(form).doctorLicense = '111'
  create()
  expect(await form.save()).toBe(false)
  expect(vi.mocked($dialog.alert).mock.lastCall![1]).toBe('이미 등록된 청구가 있습니다')
  expect(rows.map(({ num }) => num)).toEqual([3, 2, 1])
  // The doctor's number now sits in claim 3 but is not stored there yet, so the form counts as
  // edited.
  expect([form.selectedId, form.isTouched()]).toEqual([3, true])
  expect(form.claim).toMatchObject({ diseaseCode: 'J449', doctorLicense: '111' })
})

test('an earlier claim is not entered again', async () => {
  // Here the claim was already there when the form was opened. The form refuses the save and stays
  // on the new claim instead of moving to the other.
  rows = [claim(3, march), ...rows]
  const form = await open()
  await form.startNew()
  enterMarch(form)
  expect(await form.save()).toBe(false)
  expect(vi.mocked($dialog.alert).mock.lastCall![1]).toBe('이미 같은 청구가 있습니다')
  expect(form.selectedId).toBeNull()
})

test('the duplicate of a colleague, who deletes it at that moment, disappears', async () => {
  const form = await open()
  await form.startNew()
  enterMarch(form)
  // The own claim 4 is older than the colleague's 5, so the save succeeds and both are listed at
  // first.
  whileStoring = () => (rows = [claim(5, march), claim(4, march), ...rows])
  expect(await form.save()).toBe(true)
  expect(form.history.map(({ id }) => id)).toEqual([5, 4, 2, 1])
  // Removes claim 5 on the server. The form has to notice this without any further action, within
  // three seconds.
  rows = rows.slice(1)
  await vi.waitFor(() => expect(form.history.map(({ id }) => id)).toEqual([4, 2, 1]), 3000)
})

test('a new claim stays stored if the search for duplicates fails', async () => {
  const form = await open()
  await form.startNew()
  Object.assign(form.claim, { receiptType: '가정용', homeCount: '3차' })
  // The claim is stored, but the following read of the claims throws. The save must still count,
  // or a second attempt would store the claim twice.
  whileStoring = () => (isAway = true)
  expect(await form.save()).toBe(true)
  expect([form.selectedId, form.isTouched()]).toEqual([4, false])
})

test('a later claim does not begin with the first month and prescription again', async () => {
  const form = await open()
  await form.startNew()
  form.setReceiptType('가정용')
  expect(form.claim).toMatchObject({ name: '김하늘', startDate: '', homeStartDate: '', homeCount: '' })

  // Without any claim in the order, the same choice of type fills in the first period and cycle.
  rows = []
  const first = createClaimForm(7, null, notify)
  await vi.waitFor(() => expect(first.phase).toBe('ready'))
  first.setReceiptType('가정용')
  // The prescription starts with `oxygen_start`, the home period with `rental_start`. A month from
  // 2024-01-31 is expected to end on 2024-02-28, one day before the last day of that leap-year
  // February.
  expect(first.claim).toMatchObject({
    startDate: '2024-01-30',
    homeStartDate: '2024-01-31',
    homeEndDate: '2024-02-28',
    homeCount: '1차',
  })
})

// Columns: stage of the original, patient type, stage of the copy. A copy of a completed claim
// starts over, at a stage that depends on the type.
test.each([
  ['환자등록', '일반', '환자등록'],
  ['청구완료', '일반', '청구등록'],
  ['청구완료', '기초', '서류준비'],
])('the copy of a claim at %s for %s is at %s', async (status, patient_type, copied) => {
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  rows = [claim(2, { status, patient_type, receipt_type: '가정용', home_end_date: '2026-12-24' })]
  const form = await open()
  await form.copy()
  expect([form.selectedId, form.claim.status]).toEqual([null, copied])
})

test('a deletion whose response is lost is a success', async () => {
  const form = await open()
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  // The server has deleted the claim although the request fails, so the form must find out what is
  // stored before it reports a result. Exactly one alert means that no error is shown besides the
  // success.
  isDeletionLost = true
  await claimActions(form, notify).remove(form.selected)
  expect($dialog.alert).toHaveBeenCalledExactlyOnceWith('success', '삭제 완료', expect.anything())
  expect(form.history.map(({ id }) => id)).toEqual([1])
})

test('a claim cannot be deleted while it is being sent', async () => {
  const form = await open()
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  claimRun.running = { kind: 'oxygen', claimDataId: 2 } as RunningClaim
  await claimActions(form, notify).remove(form.selected)
  // `claimRun` is shared by the whole module, so it is reset here, or later tests would find the
  // claim still running.
  claimRun.running = null
  expect($dialog.alert).toHaveBeenCalledExactlyOnceWith(
    'error',
    '삭제 실패',
    expect.stringContaining('청구하는 중'),
  )
  expect(rows).toHaveLength(2)
})

/** Opens the form and fills it in from a prescription. */
async function readPrescription() {
  // What the recognition returns, by field name. The periods expected in the tests below derive
  // from these days.
  const read = {
    '산소치료 처방기간': '2026-03-05 ~ 2027-03-04',
    '처방전 발행일': '2026-03-01',
    '산소포화도 검사결과1': '1',
  }
  fakeServer({
    'GET /oxygenClaimData/:orderId': () => ({ data: rows }),
    'GET /orderDetail/:id': () => ({ order: { num: 7 }, products: [] }),
    'GET /getOrderImage/:orderId': () => ({
      data: { images: [{ key: 'a', fileName: '처방전.png', url: 'data:image/png,x' }] },
    }),
    'POST /processOcr': () => ({
      data: Object.entries(read).map(([name, inferText]) => ({ name, inferText })),
    }),
  })
  // The image itself is fetched as well, so that call gets a small picture too.
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(new Blob(['x'], { type: 'image/png' })))
  const form = createClaimForm(7, null, notify)
  await vi.waitFor(() => expect(form.phase).toBe('ready'))
  // Only fills in a type if there is none; claims that bring their own keep it.
  form.claim.receiptType ||= '가정용'
  // Gives the composable an effect scope, as there is no component here to own its effects.
  const prescriptions = effectScope().run(() => usePrescription(form))!
  await vi.waitFor(() => expect(prescriptions.prescriptions).toHaveLength(1))
  await prescriptions.read()
  return form
}

/**
 * `april` is the use stored in the claim, `kept` the same use as the form must still show it, and
 * `renewed` what a renewal adds.
 */
const april = { home_start_date: '2026-04-01', home_end_date: '2026-04-30', home_oxygen_number: 'H-1' }
const kept = { homeCount: '14차', homeStartDate: '2026-04-01', homeOxygenNumber: 'H-1' }
const renewed = { renewalHome: true, homeContractStartDate: '2026-03-05', homeContractEndDate: '2027-03-04' }
// Columns: title, an earlier claim or null, the use of the open claim, expected fields. The
// prescription starts on 2026-03-05; in the second case the earlier claim has that start already,
// so nothing is renewed.
test.each<[string, object | null, object, object]>([
  [
    'renews a later claim, which keeps its cycle',
    march,
    april,
    { ...kept, ...renewed, renewalMobile: false },
  ],
  [
    'renews nothing if another claim has it already',
    { ...march, start_date: '2026-03-05' },
    april,
    { ...kept, renewalHome: false, homeContractStartDate: '' },
  ],
  ['begins the first cycle of an only claim', null, april, { homeCount: '1차', homeStartDate: '2026-03-05' }],
  ['begins the first cycle of a claim without use', march, {}, { homeStartDate: '2026-03-05' }],
])('a new prescription %s', async (_, other, use, expected) => {
  // Only watched, not answered: none of these cases may ask a question.
  const question = vi.spyOn($dialog, 'confirm')
  rows = [
    claim(2, { receipt_type: '가정용', home_count: '14차', ...use }),
    ...(other ? [claim(1, other)] : []),
  ]
  const form = await readPrescription()
  expect(form.claim).toMatchObject({ startDate: '2026-03-05', endDate: '2027-03-04', ...expected })
  expect(question).not.toHaveBeenCalled()
})

test('recognised dates are marked, and those computed from them too', async () => {
  rows = []
  const form = await readPrescription()
  const days = ['oxygenDate', 'startDate', 'endDate', 'homeStartDate', 'homeEndDate'] as const
  // Each day must be filled and marked 'ai'. The recognition returned no home period, so its days
  // show that computed values are marked too.
  expect(days.map((name) => [form.claim[name] !== '', form.marks[name]])).toEqual(
    days.map(() => [true, 'ai']),
  )
  // Sections to be checked are open.
  expect(form.sections.tests).toBe(true)
})

test('the first claim of a new order is for the order’s devices', async () => {
  rows = []
  // The barcode of the order's device is expected as the oxygen number of the claim.
  const options = { bcode: ['H-1'] }
  const device = { name: '호흡', name1: '산소발생기', name2: '가정용', selected_target: '대여' }
  const line = { ...device, quantity: 1, options } as StoredLine
  fakeServer({
    'GET /oxygenClaimData/:orderId': () => ({ data: rows }),
    'GET /orderDetail/:id': () => ({ order: { num: 7, rental_start: '2024-01-31' }, products: [line] }),
  })
  const form = createClaimForm(7, null, notify)
  await vi.waitFor(() => expect(form.phase).toBe('ready'))
  expect(form.claim).toMatchObject({ receiptType: '가정용', homeOxygenNumber: 'H-1', mobileCount: '' })
})

test('a new patient type leaves claims that ended before the day of the change as they were', async () => {
  const open = { receipt_type: '가정용', patient_type: '일반', status: '청구등록' }
  // With the change on 2026-03-10, only claim 4 is still in use. The others ended before, each
  // with a different outcome: 3 is restored, 2 is completed by a run and 1 cannot be restored.
  rows = [
    claim(4, { ...open, home_start_date: '2026-03-01', home_end_date: '2026-03-31', tax_invoice: '1' }),
    claim(3, { ...open, home_start_date: '2026-02-01', home_end_date: '2026-02-28', tax_invoice: '2' }),
    claim(2, { ...open, home_start_date: '2025-12-01', home_end_date: '2025-12-31' }),
    claim(1, { ...open, home_start_date: '2026-01-01', home_end_date: '2026-01-31', home_count: '1차' }),
  ]
  const change = (num: number, fields: object) =>
    (rows = rows.map((row) => (row.num === num ? { ...row, ...fields } : row)))
  fakeServer({
    'GET /oxygenClaimData/:orderId': () => ({ data: rows }),
    'GET /orderDetail/:id': () => ({ order: { num: 7 }, products: [] }),
    'GET /automationFailure': () => ({ data: { failures: [] } }),
    'GET /thebill/returnTermination': () => ({ data: { members: [{ memberName: '김하늘' }] } }),
    'PUT /recipientPatientType/:orderId': ({ patientType }) => {
      // The server changes all claims, including those that ended, and resets their stage;
      // restoring the ended ones is left to the form.
      rows = rows.map((row) => ({ ...row, patient_type: patientType, status: '서류준비' }))
      // A run completes this one at the same moment.
      change(2, { patient_type: '일반', status: '청구완료' })
    },
    'PUT /oxygenClaimPatientType/:num': ({ num, patientType }) => {
      // Makes the restoration of claim 1 fail, so that it has to appear in the final alert.
      if (Number(num) === 1) throw refusal(500)
      change(Number(num), { patient_type: patientType })
    },
    'PUT /oxygenClaimStatus/:num': ({ num, status }) => (change(Number(num), { status }), {}),
  })
  const form = createClaimForm(7, null, notify)
  await vi.waitFor(() => expect(form.phase).toBe('ready'))
  vi.spyOn($dialog, 'form').mockResolvedValue({ day: '2026-03-10' })
  const notified = vi.spyOn(globalMessageSystem, 'addMessage').mockImplementation(() => null as never)
  await claimActions(form, notify).setRecipientType('기초')
  // Type and stage of claims 4, 3, 2 and 1, in that order. Server and form must agree on them.
  const states = [
    ['기초', '서류준비'],
    ['일반', '청구등록'],
    ['일반', '청구완료'],
    ['기초', '서류준비'],
  ]
  expect(rows.map(({ patient_type, status }) => [patient_type, status])).toEqual(states)
  expect(form.history.map((entry) => [entry.claim.patientType, entry.claim.status])).toEqual(states)
  // The alert shows claim 1 as it was before the change, which is what staff have to enter again.
  expect(vi.mocked($dialog.alert).mock.lastCall![2]).toContain(
    '1차 · 2026-01-01 ~ 2026-01-31 · 일반 · 청구등록',
  )
  // The transfer goes on, and only the changed claim's invoice has the amount of another class.
  const told = () => notified.mock.calls.map(([{ text }]) => text).join('\n')
  await vi.waitFor(() => expect(told()).toContain('김하늘님\n기초수급자는'))
  // Claims 4 and 3 both have an invoice, but 3 got its old type back, so a single invoice is
  // mentioned.
  expect(told().match(/\d차 세금계산서/g)).toHaveLength(1)
})
