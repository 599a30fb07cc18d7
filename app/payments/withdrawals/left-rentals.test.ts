/*
 * Runs findMembersWithoutRental against a fake search endpoint that returns clients by exact name
 * in pages of 30. Members are built from client IDs, and the results show who counts as having no
 * rental and when the answer is marked incomplete.
 */
import { expect, test, vi } from 'vitest'
import type { ClientBrief, CmsMember } from '@bridge/server'
import { fakeServer, refusal } from '@/testing/fake-server'
import { findMembersWithoutRental } from './left-rentals'

test('members whose clients have no rental left are found, also behind 30 namesakes', async () => {
  // IDs 0 to 29 fill the first page, so client 30 turns up only in a second request with offset
  // 30.
  const namesakes = Array.from({ length: 30 }, (_, id) => ({ id, name: '김하늘', orders: [{}] }))
  const clients: ClientBrief[] = [
    ...namesakes,
    { id: 30, name: '김하늘', orders: [] },
    { id: 31, name: '이바다', orders: [] },
    { id: 32, name: '박누리' },
  ]
  fakeServer({
    'GET /searchRecipientsBrief': ({ search, offset }) => {
      // `member` gives this name to an ID outside `clients`, such as 99. Its lookup fails, which
      // must clear `isComplete` without losing the other member.
      if (search === '한나래') throw refusal(500)
      const found = clients.filter(({ name }) => name === search)
      return { data: found.slice(+offset, +offset + 30), hasMore: found.length > +offset + 30 }
    },
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const member = (member_id: string, ...ids: number[]): CmsMember => ({
    member_id,
    member_name: '',
    status: 1,
    recipients: ids.map((id) => clients[id] ?? { id, name: '한나래' }),
  })
  const members = [
    member('ended', 30),
    member('renting', 3),
    member('pays for two', 3, 31),
    member('unlinked'),
    member('unlisted rentals', 32),
  ]
  expect(await findMembersWithoutRental(members)).toEqual({ ids: new Set(['ended']), isComplete: true })
  expect(await findMembersWithoutRental([member('unread', 99), members[0]])).toEqual({
    ids: new Set(['ended']),
    isComplete: false,
  })
})
