import { afterEach, expect, test, vi } from 'vitest'
import { $dialog, $globalState, onPageEvents } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { itemOfStock, lineOfItem } from '../shared/line-sources'
import { collectDevices } from './collect'

afterEach(() => vi.restoreAllMocks())

test.each<[string, () => Error, number, boolean, id?: string]>([
  ['registered though the answer was lost', networkError, 1, true],
  ['never registered', networkError, 0, false],
  ['refused', () => refusal(409), 0, false],
  ['registered by the demo login', networkError, 1, true, 'test'],
])('a collection that was %s: the transfer ends with it alone', async (_, failure, after, isBack, id) => {
  $globalState.id = id ?? 'kim'
  const isEnded = isBack && !id
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  const line = lineOfItem(itemOfStock({ num: 1_000_002, name3: 'HC-500', target: '대여', price2: 5 }))
  const choice = { lines: [line], returnDate: '2027-01-01' }
  // The form stays open with what was typed until the collection is registered; here it is then given up.
  vi.spyOn($dialog, 'form').mockImplementation(async (_, __, { store }) =>
    (await store!(choice as never)) ? (choice as never) : null,
  )
  let collections = 0
  const member = { memberId: '7', memberName: '김하늘', pendingWithdrawals: 0 }
  const asked = fakeServer({
    'GET /companyMember/:companykey': () => ({ data: [] }),
    'GET /thebill/returnTermination': () => ({ data: { members: [member] } }),
    'GET /checkReturnStatus/:orderId': () => ({ isReturned: collections > 0 }),
    'POST /registerReturn': () => {
      collections = after
      throw failure()
    },
    'POST /thebill/returnTermination': () => ({}),
  })
  const onChange = vi.fn()
  const stop = onPageEvents({ 'refresh-cms-members': onChange })
  expect(await collectDevices(7, [line])).toBe(isBack)
  stop()
  expect(asked.some(([on]) => on === 'POST /thebill/returnTermination')).toBe(isEnded)
  expect(onChange).toHaveBeenCalledTimes(isEnded ? 1 : 0)
})
