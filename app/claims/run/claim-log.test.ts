// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { failureList } from '@/testing/failure-list'
import { fakeServer } from '@/testing/fake-server'
import { claimLog, type LoggedClaim } from './claim-log'

afterEach(() => void vi.restoreAllMocks())
const claim: LoggedClaim = { kind: 'diabetes', step: '청구등록', id: 12, orderId: 7 }

test('other versions of the program read and write the same reasons', async () => {
  const log = failureList()
  fakeServer(log.answers)
  const last = () => log.stored[0].failure_reason
  await claimLog.reserve(claim, '7f3a9c21')
  // A reservation already reads as "unknown", with its token behind the claim's id. Storing an
  // outcome writes the reason without the token.
  expect(last()).toMatch(/^\[diabetes-claim 12 7f3a9c21\] 접수 여부 모름/)
  await claimLog.storeOutcome(claim, 'unknown')
  expect(last()).toMatch(/^\[diabetes-claim 12\] 접수 여부 모름/)
  await claimLog.storeOutcome(claim, 'accepted')
  expect(last()).toBe('[diabetes-claim 12] 접수 확인됨')
  await claimLog.storeOutcome({ ...claim, kind: 'reclaim' }, 'accepted')
  // The prefix is not simply the kind: `reclaim` is written as `re-oxygen-claim`, and both
  // spellings must stay readable to other versions.
  expect(last()).toBe('[re-oxygen-claim 12] 접수 확인됨')
})

// The state comes from the wording alone. The marker for "unknown" may stand in the middle of a
// reason, and text with neither marker counts as "failed".
test.each([
  ['[diabetes-claim 12] 접수 확인됨', 'accepted'],
  ['[diabetes-claim 12] 크롬창이 닫혔습니다. 접수 여부 모름 (공단 알림: 점검)', 'unknown'],
  ['[diabetes-claim 12] 세금계산서 금액이 다릅니다.', 'failed'],
])('the reason "%s" means: %s', async (failure_reason, state) => {
  fakeServer(failureList([{ num: 1, failure_reason, created_at: '2026-03-02 23:30:00' }]).answers)
  expect(await claimLog.read('diabetes')).toMatchObject([{ state, claim: 'diabetes-claim 12' }])
})
