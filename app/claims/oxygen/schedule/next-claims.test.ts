/*
 * Runs the creation of next claims against a fake server whose history lives in `rows`. A request
 * passes through the real code to the handlers, which read and change the variables below, and the
 * tests then compare the stored rows, the recorded requests and the last alert. `beforeEach`
 * restores the January and February claims of order 7, so a test sets only what differs from a
 * plain case, and must do so before it calls the code.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OxygenClaim } from '@bridge/server'
import { $dialog, $globalState } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { createNextClaimForPatient, createNextClaims } from './create-next'
import { makeNextClaim } from './next-claims'

let rows: OxygenClaim[]
let facts: object
let isAway: boolean
let isCanceled: boolean
let customer: string
let products: object[]
/**
 * Runs before the server stores a claim, so a test can let another computer store its own first;
 * `whileStoring` runs after storing, but before the reply.
 */
let beforeStoring: (sent: Sent) => void
let whileStoring: () => void
let asked: ReturnType<typeof fakeServer>

const home = (num: number, start: string, end: string, count: string): OxygenClaim => ({
  num,
  order_id: 7,
  receipt_type: '가정용',
  home_count: count,
  home_start_date: start,
  home_end_date: end,
  created_at: `${start}T00:00:00Z`,
})
type Sent = { homeStartDate?: string | null; homeEndDate?: string | null; homeCount?: string }
const store = (sent: Sent) => {
  // The new number comes from the first row, so `rows` must stay newest first with the highest
  // number in front.
  const num = rows[0].num + 1
  rows = [home(num, sent.homeStartDate!, sent.homeEndDate!, sent.homeCount!), ...rows]
  return { data: { oxygenDataId: num } }
}
const patient = (id: number, more = {}) => ({
  id,
  orderId: 7,
  name: '김<b>하늘',
  isReturned: false,
  returnDate: '',
  isSuspended: false,
  ...more,
})
const counts = () => rows.map(({ home_count }) => home_count)
/**
 * The second argument of the alert is its title; the text and the options with `html` follow it.
 */
const told = () => vi.mocked($dialog.alert).mock.lastCall?.[1]

beforeEach(() => {
  $globalState.company_key = 1
  rows = [home(2, '2024-02-01', '2024-02-29', '4차'), home(1, '2024-01-01', '2024-01-31', '3차')]
  facts = {}
  isAway = isCanceled = false
  customer = ''
  products = []
  beforeStoring = whileStoring = () => {}
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  asked = fakeServer({
    'GET /oxygenClaimData/:orderId': () => {
      if (isAway) throw networkError()
      return { data: rows, ...facts }
    },
    'GET /orderDetail/:id': () => ({ order: { num: 7, name: customer, is_canceled: isCanceled }, products }),
    'POST /oxygenClaimData': (sent) => {
      beforeStoring(sent)
      const reply = store(sent)
      // The claim is already in `rows` here. If this throws, the server has the claim but the
      // caller gets no reply, which is how a lost response is played.
      whileStoring()
      return reply
    },
    'DELETE /oxygenClaimData/:num': ({ num }) => {
      rows = rows.filter((row) => row.num !== Number(num))
    },
    'POST /claimGroup': () => ({}),
  })
})
afterEach(() => vi.restoreAllMocks())

test('the next cycle is stored and added to the group of its month', async () => {
  rows[0].certificate_id = '자체'
  rows[0].certificate_pw = 'own'
  await createNextClaimForPatient(patient(2))
  const sent = (path: string) => asked.find(([on]) => on === path)?.[1]
  expect(sent('POST /oxygenClaimData')).toMatchObject({
    homeStartDate: '2024-03-01',
    homeEndDate: '2024-03-31',
    homeCount: '5차',
    status: '청구등록',
    certificateName: '자체',
    certPassword: 'own',
  })
  // The claim for March is filed in the group of April, under the number 3 that the server gave
  // it.
  expect(sent('POST /claimGroup')).toMatchObject({ oxygenDataId: 3, claimMonth: 4, claimYear: 2024 })
  expect(told()).toBe('다음 청구 이력 생성 완료')
})

test('the next claim is for the present device and type of the patient, who is told if that is another type', async () => {
  const device = { name1: '산소발생기', name2: '가정용', selected_target: '대여' }
  const line = (quantity: number, number: string) => ({ ...device, quantity, options: { bcode: [number] } })
  // The first line takes H-1 back with quantity -1 and the second delivers H-2. The source claim
  // still names H-1, so the expected H-2 can come only from the order.
  products = [line(-1, 'H-1'), line(1, 'H-2')]
  rows[0].home_oxygen_number = 'H-1'
  facts = { recipientCustomerType: '기초' }
  await createNextClaimForPatient(patient(2))
  expect(asked.find(([on]) => on === 'POST /oxygenClaimData')?.[1]).toMatchObject({
    homeOxygenNumber: 'H-2',
    patientType: '기초',
    status: '서류준비',
  })
  expect(vi.mocked($dialog.alert).mock.lastCall?.[2]).toMatch(/이전 청구는 일반, .* 기초 자격입니다/)
})

test('among many patients, both claims of a patient are continued', async () => {
  const portable = { receipt_type: '휴대용', mobile_start_date: '2024-02-01', mobile_end_date: '2024-02-29' }
  const returned = { ...home(3, '', '', ''), ...portable }
  // Number 3 has to stand in front, or `store` would give the next claim a number that is already
  // taken.
  rows = [returned, ...rows]
  const othersOf = () => [patient(3)]
  await createNextClaims([patient(2)], { othersOf })
  const types = asked.flatMap(([on, sent]) => (on === 'POST /oxygenClaimData' ? sent.receiptType : []))
  expect(types).toEqual(['가정용', '휴대용'])
  // Nothing follows any more, which is reported once.
  facts = { deliveryStatus: 4, retrievalDate: '2024-02-20' }
  await createNextClaims([patient(2)], { othersOf })
  expect(vi.mocked($dialog.alert).mock.lastCall?.[3]?.html).toContain('성공: 0건<br>실패: 1건')
})

test('a cancelled order gets no next claim, singly or among many', async () => {
  isCanceled = true
  await createNextClaimForPatient(patient(2))
  expect([rows.length, told()]).toEqual([2, '청구 생성 불가'])
  await createNextClaims([patient(2)])
  expect(rows).toHaveLength(2)
  expect(vi.mocked($dialog.alert).mock.lastCall?.[3]?.html).toContain('취소된 주문서입니다')
})

test('a cycle is created only once, despite a double click or an older source', async () => {
  await Promise.all([createNextClaimForPatient(patient(2)), createNextClaimForPatient(patient(2))])
  expect(counts()).toEqual(['5차', '4차', '3차'])
  // The claim after January is the one for February, which is stored already, so nothing is added
  // to the three rows.
  await createNextClaimForPatient(patient(1))
  expect([counts().length, told()]).toEqual([3, '이미 같은 청구가 있습니다'])
})

test('if two computers create the same claim, the first one stays', async () => {
  // The other computer's claim gets number 3 and our own gets 4. `makeNextClaim` then finds the
  // earlier one of the same cycle, number 4 is deleted, and it returns before anything is added to
  // a group.
  beforeStoring = store
  await expect(makeNextClaim(patient(2))).resolves.toMatchObject({ end: 'exists' })
  expect(rows.map(({ num }) => num)).toEqual([3, 2, 1])
  expect(asked.some(([on]) => on === 'POST /claimGroup')).toBe(false)
})

test('a lost response creates no second claim', async () => {
  // Only the reply is lost and the history stays readable, so the stored claim must be recognised
  // and reported as made, not sent again.
  whileStoring = () => {
    throw networkError()
  }
  await createNextClaimForPatient(patient(2))
  expect([counts(), told()]).toEqual([['5차', '4차', '3차'], '다음 청구 이력 생성 완료'])
})

test('after an outage with unknown outcome, the next attempt finds the claim and files it', async () => {
  whileStoring = () => {
    // From now on the history cannot be read either, so the code cannot find out whether cycle 5
    // was stored. It reports a failure although there are three rows.
    isAway = true
    throw networkError()
  }
  await createNextClaimForPatient(patient(2))
  expect([counts().length, told()]).toEqual([3, '생성 실패'])
  isAway = false
  // The first attempt left its claim in `possiblyStored` under order 7. This time `nextClaim`
  // offers nothing new, so the stored row of the same cycle is taken over and only the missing
  // group entry is sent. Success also removes the entry from that map, which `beforeEach` does not
  // reset.
  await createNextClaimForPatient(patient(2))
  expect([counts().length, told()]).toEqual([3, '다음 청구 이력 생성 완료'])
  expect(asked.at(-1)).toMatchObject(['POST /claimGroup', { oxygenDataId: 3 }])
})

test('no claim is created after the devices were returned, or from a deleted claim', async () => {
  await createNextClaimForPatient(patient(2, { isReturned: true, returnDate: '2024-02-20' }))
  expect([counts().length, told()]).toEqual([2, '청구 생성 완료'])
  // Here the return is known from the order, not from the row. Collection on February 29 is the
  // last claimed day, so no day is left to claim.
  facts = { deliveryStatus: 4, retrievalDate: '2024-02-29' }
  await expect(makeNextClaim(patient(2))).resolves.toEqual({ end: 'over', collectedOn: '2024-02-29' })
  await expect(makeNextClaim(patient(9))).resolves.toEqual({ end: 'gone' })
})

test('no claim is created during a suspension, alone or among many', async () => {
  const resting = patient(2, { isSuspended: true })
  await createNextClaimForPatient(resting)
  expect([counts().length, told()]).toEqual([2, '청구 생성 불가'])
  // `makeNextClaim` turns a suspended row away before it reads the order; among many, that counts
  // as a failure.
  await createNextClaims([resting])
  expect([counts().length, vi.mocked($dialog.alert).mock.lastCall?.[3]?.html]).toEqual([
    2,
    expect.stringContaining('성공: 0건<br>실패: 1건'),
  ])
})

test.each([
  [{}, '성공: 1건<br>실패: 2건'],
  [{ skipsReturned: true }, '성공: 1건<br>회수완료 스킵: 1건<br>실패: 1건'],
])('results of many are counted with %o', async (options, expected) => {
  const returned = patient(2, { isReturned: true, returnDate: '2024-02-20' })
  // The three rows end differently: returned on February 20 within the claimed days, created, and
  // not found because there is no record 9. `skipsReturned` moves the first from the failures to a
  // count of its own.
  await createNextClaims([returned, patient(2), patient(9)], options)
  const [kind, , , { html = '' } = {}] = vi.mocked($dialog.alert).mock.lastCall!
  expect(kind).toBe('warning')
  expect(html).toContain(expected)
  // The name contains a tag on purpose: it must reach the alert's HTML escaped.
  expect(html).toContain('김&lt;b&gt;하늘: 청구 이력을 찾을 수 없습니다.')
})

test('a refusal is shown in the server’s words', async () => {
  whileStoring = () => {
    // `store` has already put the claim in front, so it is taken off again: a refused request
    // leaves nothing behind.
    rows = rows.slice(1)
    throw refusal(400, '권한이 없습니다.')
  }
  await createNextClaimForPatient(patient(2))
  expect(vi.mocked($dialog.alert).mock.lastCall?.slice(0, 3)).toEqual([
    'error',
    '생성 실패',
    '권한이 없습니다.',
  ])
})

test('if the order has another customer than the claim, the user decides whose claim it is', async () => {
  // In the other tests the rows have no name and the order's customer is empty, which does not
  // count as a mismatch.
  rows = rows.map((row) => ({ ...row, name: '김하늘' }))
  customer = '이바다'
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  await createNextClaimForPatient(patient(2))
  expect([counts(), question.mock.lastCall?.[0].text]).toEqual([
    ['4차', '3차'],
    expect.stringMatching(/주문서: 이바다\n이전 청구: 김하늘$/),
  ])
  // Among many, nobody is asked: the number of questions stays at 1 and no claim is created.
  await createNextClaims([patient(2)])
  expect([counts().length, question.mock.calls.length]).toEqual([2, 1])
  // With this answer the claim is created in spite of the different names.
  question.mockResolvedValue('other')
  await createNextClaimForPatient(patient(2))
  expect(counts()).toEqual(['5차', '4차', '3차'])
})
