// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { $globalState } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { useClientList } from './useClientList'

// Both cases list the same two clients, each with a different manager. With the staff known, a
// manager missing from it becomes an empty string. A failed staff request means nobody can be
// ruled out, so both names stay.
test.each([
  ['are left out if they have left the company', ['한지우'], ['한지우', '']],
  ['stay if the staff cannot be read', null, ['한지우', '퇴사자']],
])('managers of picked clients %s', async (_, staff, shown) => {
  $globalState.company_key = 43
  const managers = ['한지우', '퇴사자']
  fakeServer({
    'GET /companyMember/:companykey': () => {
      if (!staff) throw refusal(500)
      return { data: staff.map((name) => ({ name })) }
    },
    'GET /getClients/:companykey': () => ({
      recipients: managers.map((manager, id) => ({ id, name: '김하늘', type: '비급여', manager })),
      total_count: 2,
    }),
  })
  let clients!: ReturnType<typeof useClientList>
  const setup = () => ((clients = useClientList()), () => null)
  createApp({ setup }).mount(document.createElement('div'))
  // The rows appear only after both the clients and the staff have answered, so the check is
  // repeated until they match.
  await vi.waitFor(() => expect(clients.list.rows.map(({ manager }) => manager)).toEqual(shown))
})
