// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { AssistiveClaim, Battery } from '@bridge/server'
import { $dialog, $globalState } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { createAssistiveForm } from './assistive-form'
import { usePictures } from './usePictures'

/**
 * The name must equal a key of DEVICE_ITEMS letter for letter, because the class found for the
 * ordered product is compared with it.
 */
const POWERED = '30 전동휠체어·의료용스쿠터·이동식전동리프트·수동휠체어'
/**
 * The claims that the fake server lists, newest first, since the form takes only the first.
 * Replacing them between two steps plays the part of a colleague.
 */
let rows: AssistiveClaim[]
let battery: Battery | null
/**
 * While true, listing the claims fails. It is read at each request, so a test can cut the
 * connection between the POST and the list that follows it.
 */
let isAway: boolean
/**
 * Runs when the picture analysis is requested, so it can also edit the form while the answer is
 * pending.
 */
let reading: () => object
/** What the server does with a sent claim. */
let afterwards: (row: AssistiveClaim) => void
/**
 * The requests in the order they arrived, by route pattern and not by actual path.
 */
let asked: [on: string, input: Record<string, unknown>][]
const notify = { saved: vi.fn(), patientTypeChanged: vi.fn() }

/** The stored row of a sent claim. */
const rowOf = ({ residentNumber, ...sent }: Record<string, unknown>): AssistiveClaim => ({
  num: 1,
  ...Object.fromEntries(
    Object.entries({ number: residentNumber, ...sent }).map(([name, value]) => [
      name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
      typeof value === 'boolean' ? Number(value) : value,
    ]),
  ),
})

beforeEach(() => {
  // Gives each picture a size of 1 by 1 without decoding it.
  vi.stubGlobal('createImageBitmap', async () => ({ width: 1, height: 1, close() {} }))
  $globalState.company_key = 1
  ;[rows, battery, isAway] = [[], null, false]
  // By default a sent claim replaces the whole list. A test that throws here after setting rows
  // gets a claim that is stored although its response is lost.
  afterwards = (row) => (rows = [row])
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn(console, 'error').mockReturnValue()
  asked = fakeServer({
    'GET /assistanceClaimData/:orderId'() {
      // Loading the form needs this route too, so a test sets isAway only after open().
      if (isAway) throw networkError()
      return { data: rows, recipientExists: true }
    },
    'GET /orderDetail/:id': () => ({
      order: { num: 7, name: '김하늘', number: '5203141234567', orderdate: '2026-03-01' },
      products: [{ id: 1, name: '전동휠체어 가군', name3: 'W-1', buyprice: 3_000_000, quantity: 1 }],
    }),
    'POST /assistanceClaimData'(sent) {
      // Runs before the response is built, so the number returned is that of the first row it left
      // behind.
      afterwards(rowOf(sent))
      return { data: { num: rows[0].num } }
    },
    'PUT /assistanceClaimData/:num'({ num, ...sent }) {
      // rowOf() gives each row the number 1, so the number from the path has to come last.
      afterwards({ ...rowOf(sent), num: Number(num) })
    },
    'PUT /assistanceClaimStatus/:num'() {
      throw refusal(500)
    },
    'GET /battery/:orderId': () => ({ data: battery }),
    'POST /battery': () => ({ data: { id: 5 } }),
    'PUT /battery/:id': () => ({}),
    'GET /getOrderImage/:orderId': () => ({
      data: { images: [{ key: 'a', fileName: '처방전.png', url: 'data:image/png,x' }] },
    }),
    'POST /assistanceAnalyzeImage': () => reading(),
  })
})
afterEach(() => vi.restoreAllMocks())

/**
 * The form starts loading when it is created. Before the phase is "ready" the claim is not
 * prefilled yet, and edits would not be made on top of it.
 */
async function open() {
  const form = createAssistiveForm(7, notify)
  await vi.waitFor(() => expect(form.phase).toBe('ready'))
  return form
}
/**
 * Compares beginnings only: "PUT /assist" covers the claim and its stage, and "POST" every
 * creation.
 */
const sent = (...names: string[]) =>
  asked.map(([on]) => on).filter((on) => names.some((name) => on.startsWith(name)))

test('a claim is prefilled from the order, and saved once with its battery even if clicked twice', async () => {
  const form = await open()
  expect(form.claim).toMatchObject({
    name: '김하늘',
    deviceClass: POWERED,
    deviceItem: '1704 전동휠체어 가군',
    modelName: 'W-1',
    purchaseDate: '2026-03-01',
    actualPurchaseAmount: '3000000',
  })
  // Both calls start before any response can arrive, so the second must be held back by the first
  // and not by its result.
  await Promise.all([form.save(), form.save()])
  // The battery follows the claim, and by POST, since the server has no battery record yet.
  expect(sent('POST')).toEqual(['POST /assistanceClaimData', 'POST /battery'])
  expect([form.selectedId, form.isTouched()]).toEqual([1, false])
})

test('a new claim is saved even if the claims cannot be listed afterwards', async () => {
  const form = await open()
  // The POST itself still answers with a number, which is enough for create() when the list fails.
  afterwards = (row) => ([rows, isAway] = [[row], true])
  expect(await form.save()).toBe(true)
  expect([form.selectedId, form.isTouched()]).toEqual([1, false])
})

test('a claim whose response got lost is found, not created again', async () => {
  const form = await open()
  afterwards = (row) => {
    // The row is stored before the error, so the server has the claim while the form sees a failed
    // request.
    rows = [row]
    throw networkError()
  }
  expect(await form.save()).toBe(true)
  // By now the form knows the claim's number, so this save is a PUT. Its own response is lost as
  // well, which is why its result is not checked.
  await form.save()
  expect(sent('POST /assist', 'PUT /assist')).toEqual([
    'POST /assistanceClaimData',
    'PUT /assistanceClaimData/:num',
  ])
  expect(asked.find(([on]) => on.startsWith('PUT /assist'))?.[1]).toMatchObject({ orderId: 7 })
})

test.each([
  ['meanwhile', false],
  ['after a lost request', true],
])('input is merged into the claim that a colleague created %s', async (_, isSecondAttempt) => {
  const form = await open()
  form.claim.doctorName = '윤해솔'
  afterwards = () => {
    throw networkError()
  }
  // The first attempt loses its POST without storing anything, so the list stays empty until the
  // colleague's claim appears.
  if (isSecondAttempt) await form.save()
  rows = [{ num: 9, status: '청구등록', model_name: 'theirs' }]
  expect(await form.save()).toBe(false)
  // Counts 0 or 1: the save that meets the colleague's claim writes nothing itself.
  expect(sent('POST', 'PUT')).toHaveLength(Number(isSecondAttempt))
  // The model name was only prefilled with "W-1" and not edited, so the colleague's value wins.
  // The doctor's name was typed and stays.
  expect(form.claim).toMatchObject({ doctorName: '윤해솔', modelName: 'theirs', status: '청구등록' })
  expect([form.selectedId, form.isTouched()]).toEqual([9, true])
})

test('of two claims created at the same moment the newest counts, with the input of both', async () => {
  const [first, second] = [await open(), await open()]
  first.claim.doctorName = '윤해솔'
  second.claim.modelName = 'W-2'
  await first.save()
  const hidden = rows[0]
  // Hides claim 1 from the check before the POST, as if both users had passed it at the same
  // moment. Afterwards the list holds claim 2 in front of claim 1.
  rows = []
  afterwards = (row) => (rows = [{ ...row, num: 2 }, hidden])
  expect(await second.save()).toBe(false)
  expect(second.claim).toMatchObject({ doctorName: '윤해솔', modelName: 'W-2' })
  expect([second.selectedId, second.isTouched()]).toEqual([2, true])

  // The first form still has claim 1 selected. As claim 2 is newer, its input moves there and
  // claim 1 is not changed.
  first.claim.careInstitutionNo = '311'
  expect(await first.save()).toBe(false)
  expect([first.selectedId, first.claim.careInstitutionNo]).toEqual([2, '311'])
  expect(sent('PUT /assist')).toEqual([])
})

test('an existing battery record is loaded with a powered device, and keeps changes by others', async () => {
  rows = [
    { num: 1, status: '청구등록', assistance_device_category: '1702 목발', assistance_device_name: '90' },
  ]
  battery = { id: 5, ampere: '50Ah' }
  const form = await open()
  // Crutches have no battery, so nothing is read until the item changes to a scooter.
  expect(sent('GET /battery')).toEqual([])
  form.claim.deviceItem = '1705 의료용 스쿠터'
  await vi.waitFor(() => expect(form.battery.fields.ampere).toBe('50Ah'))
  form.battery.fields.memo = '예비'
  // The colleague changed only the ampere and the user only the memo, so both changes are sent
  // without a question.
  battery = { id: 5, ampere: '80Ah' }
  await form.save()
  expect(sent('POST /battery', 'PUT /battery')).toEqual(['PUT /battery/:id'])
  expect(asked.find(([on]) => on === 'PUT /battery/:id')![1]).toMatchObject({ ampere: '80Ah', memo: '예비' })

  // Now both sides changed the same field, from 80Ah to 60Ah and to 70Ah. The null answer to the
  // dialog cancels, so the count of battery requests stays at one and the input stays unsaved.
  form.battery.fields.ampere = '60Ah'
  battery = { id: 5, ampere: '70Ah', memo: '예비' }
  vi.spyOn($dialog, 'confirm').mockResolvedValueOnce(null)
  await form.save()
  expect(sent('PUT /battery')).toHaveLength(1)
  expect([form.battery.fields.ampere, form.battery.isTouched()]).toEqual(['60Ah', true])
})

test('after a lost response the claim is saved, and a warning names the unsaved battery', async () => {
  rows = [{ num: 1, status: '청구등록', assistance_device_category: '1705 의료용 스쿠터' }]
  const form = await open()
  afterwards = (row) => {
    rows = [row]
    throw networkError()
  }
  form.claim.doctorName = '윤해솔'
  expect(await form.save()).toBe(true)
  // The third argument of the alert is its text.
  expect(vi.mocked($dialog.alert).mock.lastCall![2]).toContain('배터리 정보는 저장하지 못했습니다')
})

test('a rejected stage changes nothing, and the claim is not saved meanwhile', async () => {
  rows = [{ num: 1, status: '청구등록' }]
  const form = await open()
  // setStage() comes first, because it marks the editor as saving before it waits. The save that
  // follows must then send nothing.
  await Promise.all([form.setStage('청구완료'), form.save()])
  expect(sent('PUT')).toEqual(['PUT /assistanceClaimStatus/:num'])
  expect([form.stage, form.claim.claimCompletedDate]).toEqual(['청구등록', ''])
})

test('a partly read prescription fills in its fields, except those edited meanwhile', async () => {
  rows = [{ num: 1, assistance_device_name: '40 보청기', doctor_name: '윤해솔', care_institution_no: '311' }]
  const form = await open()
  // Builds a new response for each call, since a body can be read only once.
  vi.spyOn(globalThis, 'fetch').mockImplementation(
    async () => new Response(new Blob(['x'], { type: 'image/png' })),
  )
  // Outside a component, the scope takes the place of the component that would own the effects.
  const pictures = effectScope().run(() => usePictures(form))!
  await vi.waitFor(() => expect(pictures.prescription).toHaveLength(1))
  reading = () => {
    // Edits a field while the reading is under way, so the "1" that was read must not replace it.
    // The blank doctor's name must not erase the stored one either.
    form.claim.careInstitutionNo = '999'
    const found = {
      prescriptionDate: '2026. 3. 5',
      doctorName: ' ',
      careInstitutionNo: '1',
      doctorLicenseNo: ' 48 ',
    }
    return { data: found }
  }
  await pictures.readPrescription()
  expect(form.claim).toMatchObject({
    prescriptionDate: '2026-03-05',
    doctorName: '윤해솔',
    careInstitutionNo: '999',
    doctorLicenseNo: '48',
  })
  // An answer without data counts as a failed reading.
  reading = () => ({})
  await pictures.readPrescription()
  expect($dialog.alert).toHaveBeenLastCalledWith('error', '분석 실패', '처방전 분석에 실패했습니다.')
})
