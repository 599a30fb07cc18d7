/*
 * Covers the facts shown beside a member: the agreed day of the month and the rentals already
 * collected. Fake endpoints supply applications and two separate rental lists, and the expected
 * maps show how a failed request, a missing birthday or a namesake affects a member's entry.
 */
import { expect, test, vi } from 'vitest'
import type { CmsMember } from '@bridge/server'
import { fakeServer, refusal } from '@/testing/fake-server'
import { agreedDayOf, readAgreedDays, readCollectedRentals } from './member-facts'

const member = (member_id: string, ...recipients: [name: string, birth6?: string, phone?: string][]) => ({
  member_id,
  member_name: '납부자',
  status: 1,
  recipients: recipients.map(([name, birth6, phone], id) => ({ id, name, birth6, phone })),
})

test('the day on an application is read, also the end of the month', () => {
  // "말일" holds "말" and becomes 31. Text without digits gives 0, and so does 45, because it exceeds
  // 31.
  expect(['15', '매월 5일', '말일', '', null, '45'].map(agreedDayOf)).toEqual([15, 5, 31, 0, 0, 0])
})

test('an application that is refused leaves out one member', async () => {
  fakeServer({
    'GET /thebill/getAgreementForm': ({ memberId }) => {
      if (memberId === 'refused') throw refusal(500)
      return { data: { withdraw_day: '10' } }
    },
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const members: CmsMember[] = [member('refused'), member('M')]
  // The refused member has no entry at all, which differs from an entry of 0 for an application
  // without a day.
  expect(await readAgreedDays(members)).toEqual(new Map([['M', 10]]))
})

test("collected rentals are those of the members' linked clients, on whichever card they stand", async () => {
  const order = { num: 1, order_name: '김하늘', number: '500101-2345678', phone1: '010-1111-2222' }
  fakeServer({
    'GET /getTerminatedOxygenList': () => ({
      data: [
        { ...order, return_date: '2025-02-19' },
        { ...order, return_date: '2024-11-30' },
      ],
    }),
    'POST /getRentalList': ({ params }) => {
      // Other rentals are not filtered by date after they arrive, so the start date has to be in
      // the request.
      expect(params).toMatchObject({ type: 'basic', delivery_status: 4, startDate: '2024-12-01' })
      return { rentals: [{ num: 2, name: '이바다', number: 'L0000000001' }], totalPages: 1 }
    },
  })
  // "pays for two" collects one text per client, and sorting puts the dated one first.
  const members: CmsMember[] = [
    member('patient', ['김하늘', '500101', '010-9999-9999']),
    member('without a birthday', ['김하늘', undefined, '010-1111-2222']),
    member('namesake', ['김하늘', '600101']),
    member('pays for two', ['이바다'], ['김하늘', '500101']),
    member('unlinked'),
  ]
  expect(Object.fromEntries(await readCollectedRentals(members, '2024-12-01'))).toEqual({
    patient: ['2025-02-19 회수'],
    'without a birthday': ['2025-02-19 회수'],
    namesake: [],
    'pays for two': ['2025-02-19 회수', '회수'],
    unlinked: [],
  })
})
