/*
 * Checks that `makeClaimPapers` tells a prescription that failed to load from one that does not
 * exist. A stub replaces the PDF maker, and the fake server answers the two orders differently.
 */
import { expect, test, vi } from 'vitest'
import type { BasicRecipient } from '@bridge/server'
import { fakeServer, refusal } from '@/testing/fake-server'
import { makeClaimPapers } from './claim-papers'
import { recipientOf } from './recipients'

type More = (recipient: BasicRecipient) => Promise<File[]>
/** Only collects the documents that `makeClaimPapers` adds for each recipient. */
async function makeRecipientPapers(_: string, recipients: BasicRecipient[], __: string[], more: More) {
  // `allSettled` lets the second recipient finish although the first one fails.
  const ends = await Promise.allSettled(recipients.map(more))
  const failures = ends.flatMap((end) => (end.status === 'rejected' ? (end.reason as Error).message : []))
  return { pdf: null, outcome: { done: 0, notes: [], failures }, withoutInvoice: [], failedInvoices: [] }
}
vi.mock('@/documents', async (load) => ({
  ...(await load<object>()),
  // Vitest moves `vi.mock` above the imports. The stub is looked up only when this function is
  // called.
  loadRecipientPapers: async () => ({ makeRecipientPapers }),
}))

test('a recipient whose documents fail to load is not reported as having no prescription', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeServer({
    'GET /getOrderImage/:orderId': ({ orderId }) => {
      // Order 1 belongs to 이바다, who must therefore appear in `notes` as a failure and not in
      // `withoutPrescription`.
      if (Number(orderId) === 1) throw refusal(500)
      return { data: { images: [] } }
    },
  })
  const people = ['이바다', '박노을'].map((patient_name, at) =>
    recipientOf({ num: at + 1, order_id: at + 1, patient_name } as BasicRecipient),
  )
  expect(await makeClaimPapers(people, ['prescription'])).toMatchObject({
    withoutPrescription: ['박노을'],
    notes: ['처방전을 불러오지 못했습니다.'],
  })
})
