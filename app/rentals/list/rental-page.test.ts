// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mount } from '@vue/test-utils'
import { effectScope } from 'vue'
import type { RentalListRow } from '@bridge/server'
import { $dialog, companyKey } from '@/core'
import { secretStorage } from '@/core/session/secret-storage'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { extendRentals, isDue, isOverrun, nextEnd } from './extend-rentals'
import { extensionRange, formatProductName, rentalQuery, wholeRange } from './rental-lists'
import { useRentalList } from './useRentalList'
import { useRentalPage } from './useRentalPage'

// Only `Date` is faked, so timers and promises still run and the tests can await them. The dialog
// `alert` resolves at once, because nobody is there to close it.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-09T16:00:00Z') }) // the 10th in Korea
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn($dialog, 'alert').mockResolvedValue()
})
// The real clock and the spied methods come back, so that no test sees the mocks of the one
// before.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// A day that the next month lacks runs over into the month after it. January 31 would become
// February 31, which is March 3 after 28 days and March 2 in the leap year 2024. The last row
// crosses the end of a year.
test.each([
  ['2026-01-31', '2026-03-03'],
  ['2024-01-31', '2024-03-02'],
  ['2026-12-15', '2027-01-15'],
])('a month after %s is %s', (end, next) => expect(nextEnd(end)).toBe(next))

// Both ends lie later than 2026-03-01, a month after the start. Passing that day is therefore not
// enough to count as an overrun.
test.each([
  ['two months', '2026-04-01', true],
  ["a month and a colleague's ten days", '2026-03-14', false],
])('an end that moves by %s to %s is an overrun: %s', (_, to, expected) => {
  expect(isOverrun({ id: 1, name: '', from: '2026-02-01', to })).toBe(expected)
})

// Today is 2026-03-10, so the limit lies between the 13th and the 14th. There is no lower limit:
// an end of last year is still due. Each row is spread over `rental_status` 0, so it overrides the
// running state only where it names another one.
test.each<[string, Partial<RentalListRow>, boolean]>([
  ['ended last year', { rental_end: '2025-04-01' }, true],
  ['ends in three days', { rental_end: '2026-03-13' }, true],
  ['ends in four', { rental_end: '2026-03-14' }, false],
  ['was stopped', { rental_end: '2026-03-01', rental_status: 2 }, false],
  ['was collected', { rental_end: '2026-03-01', rental_status: 1 }, false],
  ['was collected by its delivery alone', { rental_end: '2026-03-01', delivery_status: 4 }, false],
  ['has no end', { rental_end: null }, false],
])('a rental that %s', (_, row, expected) => {
  expect(isDue({ num: 1, rental_status: 0, ...row }, '2026-03-10')).toBe(expected)
})

test('product names, date ranges and filters of a list', () => {
  expect(['', '침대', '침대,매트,난간'].map(formatProductName)).toEqual(['', '침대', '침대 외 2개'])
  // The missing start follows the month of the given end, February 2025, and not that of today.
  // Only when both are missing does today decide, as in the next case.
  expect(wholeRange({ start: '', end: '2025-02-10' }, '2026-03-10').start).toBe('2025-02-01')
  expect(wholeRange({ start: '', end: '' }, '2026-03-10')).toEqual({ start: '2026-03-01', end: '2026-03-31' })
  const march = { start: '2026-03-01', end: '2026-03-31' }
  // The first day of the range already counts as inside it, so February is added. On April 1 the
  // range is over and stays as it is.
  expect(extensionRange(march, '2026-03-01')).toEqual({ start: '2026-02-01', end: '2026-03-31' })
  expect(extensionRange(march, '2026-04-01')).toEqual(march)
  const wanted = { search: '', page: 1, size: 10, sort: null }
  const range = { start: '2026-03-01', end: '2026-03-31' }
  // Each state fills at most one of the two filters. The empty one leaves both null, so that
  // nothing is filtered.
  const states = ['', 'rental_2', 'delivery_4'].map((state) => {
    const { rental_status, delivery_status } = rentalQuery('basic', { ...wanted, state }, range)
    return [rental_status, delivery_status]
  })
  expect(states).toEqual([
    [null, null],
    [2, null],
    [null, 4],
  ])
})

// All four rentals end on the 11th, a day after the faked today, and so are due. Each takes
// another way: 1 is stored but its answer is lost, 2 is extended by a colleague, 3 is refused and
// 4 simply succeeds.
test('due rentals are extended once, also after a lost response, but not those that a colleague has extended', async () => {
  // The ends as the server stores them, by rental number. The handlers and the mocked dialog
  // change this map, so that a later read of the order sees the new end.
  const ends = new Map(Array.from({ length: 4 }, (_, index): [number, string] => [index + 1, '2026-03-11']))
  const row = (num: number) => ({ num, name: `고객${num}`, rental_status: 0, rental_end: ends.get(num) })
  // A `contentsSize` of 10 marks the request of the visible list. `readByEnd` asks for 100, and
  // must follow `totalPages` to reach rentals 3 and 4.
  const asked = fakeServer({
    // Two pages, of which the list shows the first.
    'POST /getRentalList': ({ params: { page, contentsSize } }) => ({
      rentals: contentsSize === 10 ? [row(1)] : page === 1 ? [row(1), row(2)] : [row(3), row(4)],
      totalItems: 4,
      totalPages: 2,
    }),
    'GET /orderDetail/:id': ({ id }) => ({
      order: { num: id, rental_end: ends.get(Number(id)) },
      products: [],
    }),
    'POST /extendRental': ({ rental_id }) => {
      if (rental_id === 3) throw refusal(400, '대여 종료일이 없습니다.')
      ends.set(rental_id, '2026-04-11')
      // Thrown after the end was set: the server has done the work and only the answer is missing.
      // Asking for the order again shows the moved end, so this rental counts as extended.
      if (rental_id === 1) throw networkError()
    },
  })
  // Stands for a user who confirms every rental offered. It resolves to the same rows, so the
  // colleague's change falls between reading the list and extending.
  vi.spyOn($dialog, 'form').mockImplementation(async (_, { rentals }) => {
    ends.set(2, '2026-04-11') // by a colleague, while the dialog is open
    return rentals as never
  })
  const list = effectScope().run(() => useRentalList('basic'))!
  await extendRentals(list, '일반 대여')

  const extended = asked.filter(([on]) => on === 'POST /extendRental').map(([, { rental_id }]) => rental_id)
  // Rental 2 is never sent, and 1 is sent once in spite of its lost answer. The two successes
  // reported below are 1 and 4.
  expect(extended).toEqual([1, 3, 4])
  const [, title, , more] = vi.mocked($dialog.alert).mock.lastCall!
  expect(title).toBe('일괄 연장 완료')
  expect(more!.html).toContain('성공: 2건')
  // The `s` flag lets the dots match line breaks too, so the two reasons may stand on separate
  // lines.
  expect(more!.html).toMatch(/고객2: 대여 종료일이 이미 2026-04-11.*고객3: 대여 종료일이 없습니다/s)
})

// One request moves the end from March 11 to May 11, as if two extensions had been stored. The
// confirmed correction has to bring back April 11 and remove one of the two history entries.
test('an end that moves by two months is reported, and corrected if the user agrees', async () => {
  let end = '2026-03-11'
  // `pop` takes the last value, so the first extension already lands on May 11.
  const months = ['2026-04-11', '2026-05-11']
  // Builds a history entry. The new end appears only in the text of the memo.
  const extended = (num: number, day: string, payment_type: string | null = null) => {
    return { num, type: '연장', payment_type, memo: `대여 종료일이 30일 연장되어 ${day}로 변경되었습니다.` }
  }
  // The first entry led to the end that the user saw. The other two belong to the doubled
  // extension, and only the third has a payment type.
  const history = [extended(1, '2026-03-11'), extended(2, '2026-04-11'), extended(3, '2026-05-11', '카드')]
  const asked = fakeServer({
    'POST /getRentalList': () => ({
      rentals: [{ num: 1, name: '김하늘', rental_status: 0, rental_end: end }],
      totalItems: 1,
      totalPages: 1,
    }),
    'GET /orderDetail/:id': () => ({ order: { num: 1, rental_end: end }, products: [] }),
    // Another computer extends at the same moment.
    'POST /extendRental': () => void (end = months.pop()!),
    'POST /updateRental/:orderId': ({ rental_end }) => void (end = rental_end!),
    'GET /getRentalHistory/:orderId': () => ({ data: history }),
    'DELETE /deleteRentalHistory/:num': () => {},
  })
  vi.spyOn($dialog, 'form').mockImplementation(async (_, { rentals }) => rentals as never)
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  const list = effectScope().run(() => useRentalList('basic'))!
  await extendRentals(list, '일반 대여')
  expect(confirm.mock.lastCall![0].html).toMatch(/김하늘: 2026-03-11 → .*2026-05-11/)
  // There was one extension request, so April 11 can only come from `updateRental`.
  expect([end, asked.filter(([on]) => on === 'POST /extendRental').length]).toEqual(['2026-04-11', 1])
  // The newer entry carries a payment.
  expect(asked.at(-1)).toEqual(['DELETE /deleteRentalHistory/:num', { num: '2' }])
})

test('the next start restores the lists, but not for another company', () => {
  const asked = fakeServer({ 'POST /getRentalList': () => ({ rentals: [], totalItems: 0 }) })
  // A range in another year than the faked today, so that a restored range cannot be mistaken for
  // the default month.
  const range = { start: '2025-01-01', end: '2025-12-31' }
  const oxygen = { search: '김하늘', range, page: 2, state: 'rental_2' }
  // Starts the page with a state saved for `owner`, and returns what the oxygen list then asks the
  // server for.
  const questionAfter = (owner: unknown) => {
    sessionStorage.clear()
    secretStorage.setItem('tevoPageState', JSON.stringify({ oxygen, companyKey: owner }))
    // Emptied in place, since the fake server writes its log to this same array.
    asked.splice(0)
    // `useRentalPage` registers lifecycle hooks and needs a component around it. The log is read
    // right after mounting without waiting, so the lists have to send their first request during
    // the mount.
    mount({ setup: () => (useRentalPage(), () => null) }).unmount()
    const questions = asked.map(([, { params }]) => params as Record<string, unknown>)
    const { rentalSearch, startDate, page, rental_status } = questions.find(({ type }) => type === 'oxygen')!
    return [rentalSearch, startDate, page, rental_status]
  }
  expect(questionAfter(companyKey())).toEqual(['김하늘', '2025-01-01', 2, 2])
  // The saved state belongs to another company, so the list starts with its defaults: no search,
  // the current month, the first page and no state filter.
  expect(questionAfter('99')).toEqual(['', '2026-03-01', 1, null])
})
