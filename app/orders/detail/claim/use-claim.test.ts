/*
 * Tests which claim `useClaim` puts first, what its guide says and which claim `advance` moves. A
 * fake server answers from the `claims` array, and `moved` collects the stages that were stored.
 * Each test fills `claims`, and the log if it needs one, before `openOrder`, because `useClaim`
 * starts loading as soon as it is called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { claimLog } from '@/claims'
import { $dialog } from '@/core'
import { failureList } from '@/testing/failure-list'
import { fakeServer } from '@/testing/fake-server'
import { createOrderEditor } from '../record/order-editor'
import { claimAt } from './claims-by-urgency'
import { useClaim } from './useClaim'
import type { Documents } from './useDocuments'

interface Claim {
  num: number
  status: string
  home_count?: string
  home_end_date?: string
  continuous_glucose?: number
}
/**
 * The fake server reads this at each request, so a test can change it after opening the order to
 * act as a colleague.
 */
let claims: Claim[]
let moved: object[]
let log: ReturnType<typeof failureList>
/**
 * `useClaim` reads just these two fields, for the guide.
 */
const documents = { files: [], ticked: new Set() } as unknown as Documents

beforeEach(() => {
  ;[moved, log] = [[], failureList()]
  const stages = {
    'PUT /oxygenClaimStatus/:num': ({ num, status }: { num: string | number; status: string }) => {
      // The number may arrive as text from the path, so it is converted before it is compared.
      moved.push({ num: Number(num), status })
      claims.find((claim) => claim.num === Number(num))!.status = status
    },
  }
  // Returns copies. With the same objects, a change on the server would show in the order without
  // being read.
  const read = () => ({ data: claims.map((claim) => ({ ...claim })) })
  fakeServer({
    ...log.answers,
    ...stages,
    'GET /oxygenClaimData/:orderId': read,
    'GET /diabetesClaimData/:orderId': read,
    'GET /claimReject/:orderId': () => ({ data: [] }),
    'GET /checkReturnStatus/:orderId': () => ({ isReturned: false }),
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
})

async function openOrder(kind: 'oxygen' | 'diabetes') {
  const order = createOrderEditor(7, {})
  // The flags come first, because `useClaim` reads the order's kind once, when it is called.
  order.flags = { hasOxygenGenerator: kind === 'oxygen', hasDiabetesProduct: kind === 'diabetes' }
  const claim = useClaim(order, documents)
  await vi.waitFor(() => expect(claim.phase).toBe('ready'))
  // `useClaim` starts loading the log without waiting for it, so 'ready' doesn't mean that the log
  // is there.
  await claimLog.load(kind)
  return claim
}
/**
 * Gives entries such as `[oxygen-claim 5] 접수 여부 모름`; kind and number tie them to a claim.
 */
const logged = (claim: string, reason: string) => log.add({ failure_reason: `[${claim}] ${reason}` })

test('"next stage only" moves the claim that staff choose, not an unsent one', async () => {
  claims = [
    { num: 6, status: '청구등록', home_count: '6차' },
    { num: 5, status: '청구등록', home_count: '5차' },
  ]
  logged('oxygen-claim 5', '접수 여부 모름')
  const claim = await openOrder('oxygen')
  expect([claim.current?.num, claim.guide.title]).toEqual([5, '접수 여부를 확인하세요'])
  // Stands for staff who pick the first claim offered.
  const form = vi.spyOn($dialog, 'form').mockImplementation(async (_, { claims: [first] }: any) => first)
  await claim.advance()
  // Claim 5 may have been sent, so it is offered before 6, although 6 is the newer one.
  expect(form.mock.calls[0][1]).toMatchObject({ claims: [{ num: 5 }, { num: 6 }] })
  expect(moved).toEqual([{ num: 5, status: '청구완료' }])
  expect([claim.current?.num, claim.guide.title]).toEqual([6, '청구 등록 차례입니다'])
})

test('a step is for the claim that waits for it, even while the outcome of another one is unknown', async () => {
  claims = [
    { num: 7, status: '환자등록' },
    { num: 6, status: '위임내역등록' },
    { num: 5, status: '청구등록' },
  ]
  logged('oxygen-claim 5', '접수 여부 모름')
  const { byUrgency } = await openOrder('oxygen')
  const stages = ['환자등록', '위임내역등록', '청구완료']
  // Claim 5 is found for '청구완료' although '청구등록' is stored, as its outcome is unknown.
  expect(stages.map((stage) => claimAt([stage], byUrgency)?.num)).toEqual([7, 6, 5])
})

test('an unsent claim whose use is over comes before one that was created ahead', async () => {
  claims = [
    { num: 7, status: '청구등록', home_end_date: '2999-01-31' },
    { num: 6, status: '청구등록', home_end_date: '2026-01-31' },
    { num: 5, status: '청구완료', home_end_date: '2025-12-31' },
  ]
  const { byUrgency } = await openOrder('oxygen')
  expect(byUrgency.map(({ num }) => num)).toEqual([6, 7, 5])
})

test('a claim that a colleague has moved meanwhile is not moved again', async () => {
  claims = [{ num: 5, status: '위임내역등록' }]
  const claim = await openOrder('oxygen')
  // Changed after loading, so the order still shows '위임내역등록' when `advance` starts. It reads the
  // claim again, stores nothing and takes over the new stage.
  claims[0].status = '청구완료'
  await claim.advance()
  expect([moved, claim.stage]).toEqual([[], '청구완료'])
})

test.each([
  ['an unsent claim is due, although the newest one was accepted', '청구등록', '청구 등록 차례입니다'],
  ['an order is done once all its claims are', '청구완료', '청구 완료'],
])('%s', async (_, status, title) => {
  claims = [
    { num: 6, status: status === '청구완료' ? status : '청구등록' },
    { num: 5, status, continuous_glucose: 1 },
  ]
  // In the first case the log says that 6 was accepted, so 5 is the one still due.
  if (status !== '청구완료') logged('diabetes-claim 6', '접수 확인됨')
  const claim = await openOrder('diabetes')
  expect(claim.guide.title).toBe(title)
})
