// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $dialog, $globalState } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { toggleFavorite } from './favorite'

const institution = { num: 1, company_id: 'A1', company_name: '가온의원' }
let isStarred: boolean
beforeEach(() => {
  isStarred = false
  $globalState.company_key = 43
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => void vi.restoreAllMocks())

const serve = (answer: () => unknown) =>
  fakeServer({
    'POST /updateFavorite/:companyId': () => {
      // The star changes before the answer is produced. An answer that throws therefore leaves the
      // change stored, as when only the response is lost.
      isStarred = !isStarred
      return answer()
    },
    'GET /getCompany': () => ({ companies: isStarred ? [institution] : [] }),
  })

test('a double click toggles once', async () => {
  serve(() => ({ data: { favorite: isStarred, message: '' } }))
  // The second call finds the institution pending and returns null without a request.
  expect(await Promise.all([toggleFavorite(institution), toggleFavorite(institution)])).toEqual([true, null])
  // Two requests above would have removed the star again, and this call would return true. It also
  // proves that the institution is no longer pending.
  expect(await toggleFavorite(institution)).toBe(false)
})

// Only an unknown outcome leads to a second request for the favourites. After a refusal the result
// is null, even though this server has changed its star.
test.each([
  ['after a lost response, the stored state is loaded', networkError, true],
  ['after a refusal, nothing changes', () => refusal(403), null],
])('%s', async (_, failure, expected) => {
  serve(() => {
    throw failure()
  })
  expect(await toggleFavorite(institution)).toBe(expected)
})
