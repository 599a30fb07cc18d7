// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { mount } from '@vue/test-utils'
import { globalMessageSystem } from '@/core'
import { fakeServer, networkError } from '@/testing/fake-server'
import { extension } from '@/rentals/detail/extension'
import ResumeJobs from '@/resume-jobs'

afterEach(() => vi.restoreAllMocks())

// The job fails for want of an answer and stays pending. Before the next start the end changes, so
// resuming can no longer succeed and has to tell the user which payment is concerned.
test('a payment that can no longer be stored is reported at the next start', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  globalMessageSystem.setUserId('admin')
  let end = '2026-01-31'
  fakeServer({
    'GET /orderDetail/:id': () => ({ order: { num: 7, rental_end: end }, products: [] }),
    'POST /updateRental/:orderId': () => {
      throw networkError()
    },
  })
  const payment = { type: '연장', paymentType: '카드', paymentAmount: 120_000, memo: '' }
  // `seen` takes the value of `end` at this moment, 2026-01-31, and keeps it when the variable
  // changes below.
  const work = { orderId: 7, seen: end, end: '2026-03-02', read: {}, typed: {}, payment }
  await expect(extension.run(7, work as never)).rejects.toThrow()
  end = '2026-04-01' // extended by a colleague
  mount(ResumeJobs)
  await vi.waitFor(() => expect(globalMessageSystem.messages).toHaveLength(1))
  expect(JSON.stringify(globalMessageSystem.messages)).toMatch(
    /마치지 못했습니다.*주문번호 7.*카드 120,000원/,
  )
  // A refused job is dropped after the report, or each start would repeat it.
  expect(extension.pendingIds()).toEqual([])
})
