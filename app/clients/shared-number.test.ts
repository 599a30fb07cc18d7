// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { $dialog, $globalState } from '@/core'
import { fakeServer, networkError } from '@/testing/fake-server'
import { mayShareNumber } from './shared-number'

beforeEach(() => void Object.assign($globalState, { company_key: 43 }))

const NUMBER = '500101-1000001'
// The first number has no hyphen although the stored one has, so the two must be compared by their
// digits. The stored client has id 1, which is why the second person, with the same id, is not
// asked about.
test.each([
  ['a slip in the name', { name: '김하눌', number: '5001011000001' }, ['김하늘'], false],
  ['the client itself', { id: 1, name: '김하눌', number: NUMBER }, [], true],
  ['the same name', { name: '김 하늘', number: NUMBER }, [], true],
  ['another number of that birthday', { name: '이바다', number: '500101-1000002' }, [], true],
  ['a masked number', { name: '이바다', number: '500101-1******' }, [], true],
])('%s', async (_, person, named, mayStore) => {
  // Only the search for "500101", the first six digits, finds the holder.
  fakeServer({
    'GET /getClients/:companykey': ({ search }) => ({
      recipients: search === '500101' ? [{ id: 1, name: '김하늘', number: NUMBER, type: '비급여' }] : [],
      total_count: 1,
    }),
  })
  // Any answer but 'ok' counts as a refusal, so null makes each question end in false.
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  expect(await mayShareNumber([person])).toBe(mayStore)
  // The pattern takes the bold name before "고객", which is the holder's, not the typed one before
  // "님". No calls give an empty list.
  expect(confirm.mock.calls.map(([{ html }]) => /<b>(김하늘)<\/b> 고객/.exec(html!)?.[1])).toEqual(named)
  confirm.mockRestore()
})

test('a client can be stored while the server does not respond', async () => {
  fakeServer({ 'GET /getClients/:companykey': () => Promise.reject(networkError()) })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await mayShareNumber([{ name: '김하늘', number: NUMBER }])).toBe(true)
})
