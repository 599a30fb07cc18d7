/*
 * Runs storeStage and recordAccepted against a fake server, then checks which events reach the
 * page and what remains in the failure log. One window listener hands each event's detail to a
 * mock, so an expected list such as [{ orderIds: [7] }] has one entry per event. The last test
 * covers a stage change that is refused before it is sent.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { failureList } from '@/testing/failure-list'
import { fakeServer } from '@/testing/fake-server'
import type { ClaimKind } from '../kinds'
import { storeStage } from './stage'
import { recordAccepted } from './accepted-claims'

/**
 * The listener is added once and stays for the whole module, so a test that counts events has to
 * clear this mock before it acts.
 */
const completed = vi.fn()
addEventListener('claim-display-status-completed', (event) => completed((event as CustomEvent).detail))
afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
})

// An event needs both allCompleted and at least one order id; a reply without data is accepted and
// tells nobody.
test.each<[ClaimKind, object | undefined, object[]]>([
  ['oxygen', { allCompleted: true, updatedOrderIds: [7] }, [{ orderIds: [7] }]],
  ['diabetes', { allCompleted: true, updatedOrderIds: [7] }, [{ orderIds: [7] }]],
  ['assistance', { allCompleted: false, updatedOrderIds: [] }, []],
  ['diabetes', undefined, []],
])('lists are notified when a stage completes an order: %s %j', async (kind, data, told) => {
  completed.mockClear()
  const answer = () => ({ data })
  const log = failureList([{ num: 1, failure_reason: `[${kind}-claim 3] 접수 확인됨`, created_at: '' }])
  fakeServer({
    ...log.answers,
    'PUT /oxygenClaimStatus/:num': answer,
    'PUT /diabetesClaimStatus/:num': answer,
    'PUT /assistanceClaimStatus/:num': answer,
  })
  // storeStage does not await the clearing of the log, so it can resolve while the record is still
  // there; the last check polls for that reason.
  await storeStage(kind, { num: 3, status: '청구완료' })
  expect(completed.mock.calls.flat()).toEqual(told)
  // The stage now shows that the insurer has it.
  await vi.waitFor(() => expect(log.stored).toEqual([]))
})

test('lists are notified of an accepted claim once our server has recorded it', async () => {
  completed.mockClear()
  fakeServer({ 'POST /claimCrawlResult': () => {}, ...failureList().answers })
  const claim = { orderId: 7, claimDataId: 3, claimType: 'oxygen' } as const
  await recordAccepted({ ...claim, step: '위임내역등록' })
  expect(completed).not.toHaveBeenCalled()
  await recordAccepted({ ...claim, step: '청구등록' })
  expect(completed.mock.calls.flat()).toEqual([{ orderIds: [7] }])
})

test('a diabetes order is completed once both of its claims are', async () => {
  completed.mockClear()
  const claims = [
    { num: 3, status: '청구등록' },
    { num: 4, status: '청구등록' },
  ]
  const shown: string[] = []
  fakeServer({
    'GET /diabetesClaimData/:orderId': () => ({ data: claims }),
    'POST /claimCrawlResult': ({ claimDataId }) => {
      claims.find(({ num }) => num === claimDataId)!.status = '청구완료'
      shown.push('청구완료')
    },
    'POST /updateClaimDisplayStatus': ({ status }) => void shown.push(status),
    ...failureList().answers,
  })
  for (const claimDataId of [3, 4])
    await recordAccepted({ orderId: 7, claimDataId, claimType: 'diabetes', step: '청구등록' })
  // Claim 3 is stored as complete while claim 4 is still open, so the order goes back to 청구진행중;
  // claim 4 then completes it.
  expect(shown).toEqual(['청구완료', '청구진행중', '청구완료'])
  expect(completed).toHaveBeenCalledOnce()
})

test('a claim that a colleague sends keeps its stage until the insurer has answered', async () => {
  const failure_reason = '[oxygen-claim 3 7f3a9c21] 접수 여부 모름'
  const log = failureList([{ num: 1, failure_reason, created_at: new Date().toISOString() }])
  const asked = fakeServer(log.answers)
  await expect(storeStage('oxygen', { num: 3, status: '청구완료' })).rejects.toThrow('청구하는 중')
  // The log was read, no PUT followed, and the record is still in place.
  expect([asked.map(([on]) => on), log.stored.length]).toEqual([['GET /automationFailure'], 1])
})
