// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ListedOxygenClaim, OxygenClaim } from '@bridge/server'
import { $dialog, $globalState } from '@/core'
import { failureList } from '@/testing/failure-list'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { uploadFilesForPatient, uploadFilesForPatientSilent } from './attach-files'
import { createBulkStatusChanges } from './change-stages'
import { deleteClaimRecord, deleteLatestClaims } from './delete-claims'
import { patientRow } from './patients'

/** The claims of each order, the newest first. */
let claims: Record<number, number[]>
/**
 * Claims with issued documents: the fake server refuses their deletion with 409 unless `force` is
 * sent.
 */
let issued: number[]
let stored: { key: string; fileName: string }[]
let listed: ListedOxygenClaim[]
let log: ReturnType<typeof failureList>
/**
 * Runs in the fake server after a deletion has taken effect, and during an upload. A hook that
 * throws a network error stands for a response that is lost on its way back.
 */
let whileWorking: (on: string) => void
let asked: ReturnType<typeof fakeServer>
const confirm = vi.spyOn($dialog, 'confirm')
const patient = (orderId: number, name = `환자${orderId}`) => ({ orderId, name })
const left = () => Object.values(claims).flat()
/**
 * The last alert as plain text: its kind, its title and its `html` without tags. The third
 * argument, the plain message, is left out, so a test of that message reads the mock directly.
 */
const told = () => {
  const [kind, title, , { html = '' } = {}] = vi.mocked($dialog.alert).mock.lastCall!
  return `${kind} ${title} ${html.replace(/<br>/g, ' ').replace(/<[^>]*>/g, '')}`.trim()
}

beforeEach(() => {
  $globalState.company_key = 1
  // Order 3 has a single claim, the case in which nothing may be deleted.
  claims = { 1: [12, 11], 2: [22, 21], 3: [31] }
  issued = []
  stored = [{ key: 'old', fileName: '처방전.pdf' }]
  listed = []
  log = failureList()
  whileWorking = () => {}
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The reset also drops answers that an earlier test queued with `mockResolvedValueOnce` but did
  // not use up.
  confirm.mockReset().mockResolvedValue('ok')
  asked = fakeServer({
    ...log.answers,
    'GET /oxygenClaimData/:orderId': ({ orderId }) => ({
      data: claims[Number(orderId)].map((num) => ({ num, order_id: Number(orderId) }) as OxygenClaim),
    }),
    'DELETE /oxygenClaimData/:num': ({ num, force }) => {
      if (issued.includes(Number(num)) && !force)
        throw refusal(409, '발행', { issuedDocuments: [{ label: '세금계산서', mgtKey: 'K1' }] })
      // Removes a claim only while it is the newest of its order, so a repeated request for 12
      // does not take 11 as well.
      for (const of of Object.values(claims)) if (of[0] === Number(num)) of.shift()
      whileWorking('DELETE')
    },
    'GET /getAllOxygenPatients': () => ({ data: listed }),
    'PUT /oxygenClaimStatus/:num': ({ num }) => {
      if (Number(num) === 2) throw refusal(500, '오류')
      return {}
    },
    'POST /updateClaimDisplayStatus': ({ orderId }) => {
      if (orderId === 3) throw refusal(500, '오류')
    },
    'POST /orderImageUpload/:orderId': () => {
      whileWorking('upload')
      return { data: { imageUrls: [{ key: 'k' }] } }
    },
    'GET /getOrderImage/:orderId': () => ({ data: { images: stored } }),
  })
})
afterEach(() => vi.mocked($dialog.alert).mockRestore())

test('the newest claim of a patient is deleted, but never the only one, and only one on a double click', async () => {
  // The second call starts while the first is still running and is dropped. If it ran afterwards,
  // the last alert would be the refusal for an order with one claim left.
  await Promise.all([deleteClaimRecord(patient(1)), deleteClaimRecord(patient(1))])
  expect([left(), told()]).toEqual([[11, 22, 21, 31], 'success 삭제 완료'])
  await deleteClaimRecord(patient(3))
  expect([left(), told()]).toEqual([[11, 22, 21, 31], 'info 삭제 불가'])
})

test('a claim that a colleague sends is not deleted', async () => {
  log.add({ failure_reason: '[oxygen-claim 12 7f3a9c21] 접수 여부 모름' })
  await deleteClaimRecord(patient(1))
  expect([left(), told()]).toEqual([[12, 11, 22, 21, 31], 'error 삭제 실패'])
})

test('deleting a claim with issued documents needs a second confirmation', async () => {
  issued = [12]
  // The first answer accepts the deletion, the second declines to force it. The next attempt gets
  // the default 'ok' for both questions.
  confirm.mockResolvedValueOnce('ok').mockResolvedValueOnce(null)
  await deleteClaimRecord(patient(1))
  expect(left()).toContain(12)
  expect(confirm.mock.lastCall![0].html).toContain('문서번호 K1')
  await deleteClaimRecord(patient(1))
  expect(left()).not.toContain(12)
})

test('a deletion whose response is lost is a success', async () => {
  // The first request deletes claim 12 but loses its response. The repeated request then meets the
  // inner hook and gets a 404, which `remove` takes as already deleted.
  whileWorking = () => {
    whileWorking = () => {
      throw refusal(404)
    }
    throw networkError()
  }
  await deleteClaimRecord(patient(1))
  expect([left(), told()]).toEqual([[11, 22, 21, 31], 'success 삭제 완료'])
})

// The four rows yield two claims, 12 and 22, because order 1 is chosen twice and order 3 has only
// one claim. Claim 22 is blocked by its document: forcing it gives 2 successes and 0 failures,
// declining gives 1 and 1.
test.each([
  [
    'ok',
    [11, 21, 31],
    'success 일괄 삭제 완료 성공: 2건 실패: 0건 ※ 발행 문서 보유 1건 강제 삭제 건너뜀: 1명',
  ],
  [null, [11, 22, 21, 31], 'warning 일괄 삭제 완료 성공: 1건 실패: 1건 건너뜀: 1명'],
] as const)(
  'among many, claims with documents need a separate confirmation: %s',
  async (answer, expected, text) => {
    issued = [22]
    confirm.mockResolvedValueOnce('ok').mockResolvedValueOnce(answer)
    await deleteLatestClaims([1, 1, 2, 3].map((id) => patient(id)))
    expect([left(), told()]).toEqual([expected, text])
  },
)

test('lists are notified only of orders that the server has marked as completed', async () => {
  const heard = vi.fn()
  addEventListener('claim-display-status-completed', (event) => heard((event as CustomEvent).detail), {
    once: true,
  })
  // Claim 1 succeeds entirely. The server refuses the stage of claim 2, and for claim 3 it stores
  // the stage but refuses to mark the order. With the outdated fourth row that makes two successes
  // and two failures, yet only order 1 is announced.
  const rows = [1, 2, 3].map((num) => patientRow({ num, order_id: num, name: '김하늘' }))
  // The fourth was completed after it had been chosen.
  listed = [...rows, patientRow({ num: 4, order_id: 4, status: '청구완료' })].map(({ record }) => record)
  const stale = patientRow({ num: 4, order_id: 4, name: '이미', status: '청구등록' })
  // This entry does not block the change of claim 1, and reaching the completed stage clears it
  // from the log.
  log.add({ failure_reason: '[oxygen-claim 1] 접수 여부 모름' })
  await createBulkStatusChanges([...rows, stale], '청구완료')
  expect(heard).toHaveBeenCalledWith({ orderIds: [1] })
  expect(told()).toContain('warning 일괄 변경 완료 ✓ 청구완료(으)로 변경 성공: 2건 실패: 2건')
  // The stage now shows that the insurer has it.
  expect(log.stored).toEqual([])
  expect(told()).toContain('이미: 그 사이 ✓ 청구완료 단계로 바뀌었습니다.')
})

/**
 * Overrides `size`, so that a file at the limit needs no megabytes of content.
 */
const file = (name: string, type: string, size = 3) =>
  Object.defineProperty(new File(['abc'], name, { type }), 'size', { value: size })
/**
 * A file of exactly this size is still sent; one byte more stops the whole upload.
 */
const LIMIT = 10 * 1024 * 1024

test('files are uploaded to the order and refused ones named; none is uploaded if one is too large', async () => {
  // The content 'abc' cannot be decoded as an image, so a tiny bitmap is returned in its place.
  vi.stubGlobal('createImageBitmap', async () => ({ width: 1, height: 1, close() {} }))
  const sent = () => asked.filter(([on]) => on === 'POST /orderImageUpload/:orderId').length
  const [png, text] = [file('a.png', 'image/png', LIMIT), file('b.txt', 'text/plain')]
  await expect(uploadFilesForPatientSilent(patient(1), [png, text])).rejects.toThrow('b.txt')
  expect(sent()).toBe(1)
  const large = file('c.pdf', 'application/pdf', LIMIT + 1)
  // The count of requests stays at 1 below: the acceptable image is not sent either when its
  // companion is too large.
  await expect(uploadFilesForPatientSilent(patient(1), [png, large])).rejects.toThrow('c.pdf')
  await expect(uploadFilesForPatientSilent(patient(0), [png])).rejects.toThrow('주문서 정보')
  expect(sent()).toBe(1)
  await uploadFilesForPatient(patient(1), [png, text])
  expect(vi.mocked($dialog.alert).mock.lastCall![2]).toMatch(/^b\.txt.*\n나머지 1개 파일은 등록/)
  // The name contains markup to check that it reaches the dialog escaped.
  await uploadFilesForPatient(patient(1, '<b>'), [png])
  expect(told()).toBe('success 파일 등록 완료 &lt;b&gt;님의 파일 1개가 성공적으로 등록되었습니다.')
})

test('after a lost response, a file counts as stored only if a new one of its name exists', async () => {
  const send = () => uploadFilesForPatientSilent(patient(1), [file('처방전.pdf', 'application/pdf')])
  // The order already has a file of this name from before the upload, which must not pass for the
  // new one.
  whileWorking = () => {
    throw networkError()
  }
  await expect(send()).rejects.toThrow('처방전.pdf')
  whileWorking = () => {
    // Now a second file of the same name appears under another key, so the upload counts as done
    // despite the lost response.
    stored.push({ key: 'new', fileName: '처방전.pdf' })
    throw networkError()
  }
  await send()
})
