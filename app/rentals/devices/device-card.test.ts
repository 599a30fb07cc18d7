/*
 * Checks the device form functions, the card composables and the texts of the history against a
 * fake server. Most tests of a card open it on the shared device, edit its fields or change what
 * the server returns, then save and compare the recorded requests, the dialogs and what the form
 * still holds. Each composable runs in an effect scope that is made before the test and stopped
 * after it, so no card goes on reacting during the next test.
 */
import type { OxygenDevice } from '@bridge/server'
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { $dialog, emitPageEvent } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { deviceFault, deviceFields, sentDevice } from './device-data'
import { historyTable, scheduleDays } from './device-history'
import { useDevice } from './useDevice'
import { useDeviceHistory } from './useDeviceHistory'

/**
 * A portable device (type 0) that is rented (status 1). Tests spread it and override a single
 * fact, so the values here are also the ones expected wherever nothing was changed.
 */
const device: OxygenDevice = {
  num: 9,
  oxy_number: 'P-1',
  oxy_name: 'P2',
  oxy_status: 1,
  oxy_rental_type: 0,
  order_id: 63,
  oxy_rental_name: '유명희',
  oxy_rental_start: '2026-03-09',
  oxy_rental_end: '2027-03-08',
  oxygen_start: '2026-03-09',
}
let scope = effectScope()
beforeEach(() => {
  scope = effectScope()
  // The old spies go first, so the alert spy made next starts without calls from the previous
  // test.
  vi.restoreAllMocks()
  // Resolves at once, because no user is there to close the dialog that the code waits for.
  vi.spyOn($dialog, 'alert').mockResolvedValue()
})
afterEach(() => scope.stop())

// The third column is laid over the form fields; the last one holds renter, rental start and kind
// as sent. The shop keeps its name but gets no period, although the status stays "1". A null type
// is not portable, so it is sent as "1".
test.each([
  ['comes back', device, { status: '0' }, [null, null, '0']],
  ['stays', device, {}, ['유명희', '2026-03-09', '0']],
  ['is in the shop', { ...device, oxy_rental_name: '매장' }, {}, ['매장', null, '0']],
  ['has no kind', { ...device, oxy_rental_type: null }, {}, ['유명희', '2026-03-09', '1']],
] as const)('a device that %s keeps its kind', (_, of, change, expected) => {
  const sent = sentDevice(of, { ...deviceFields(of), ...change })
  expect([sent.oxy_rental_name, sent.oxy_rental_start, sent.oxy_rental_type]).toEqual(expected)
})

test('a rented device needs its period, any device its number', () => {
  const fields = deviceFields(device)
  // 8 March is before the start on 9 March, which comparing the texts is enough to detect. Status
  // "0" returns before the period is examined, while the missing number is found before the status
  // matters.
  const faults = [
    deviceFault(device, fields),
    deviceFault(device, { ...fields, rentalEnd: '' }),
    deviceFault(device, { ...fields, rentalEnd: '2026-03-08' }),
    deviceFault(device, { ...fields, status: '0', rentalEnd: '' }),
    deviceFault({ ...device, oxy_number: '' }, fields),
  ]
  expect(faults.map(Boolean)).toEqual([false, true, true, false, true])
})

test('a device that now belongs to another patient is reloaded, and nothing is stored', async () => {
  // The card opens with type 0 and the server has type 1, so the "1" sent later can only come from
  // the reloaded device.
  let stored = { ...device, oxy_rental_type: 1 }
  const asked = fakeServer({
    'GET /getOxygenList': () => ({ data: [stored] }),
    'POST /updateOxygen': () => ({}),
    'POST /updateRental/:orderId': () => {
      throw refusal(409)
    },
  })
  const saved = vi.fn()
  const card = scope.run(() => useDevice(device, saved))!
  card.fields.oxygenStart = '2026-03-01'
  // The handler reads this variable at each request, so the new owner is first seen by the save
  // below.
  stored = { ...stored, oxy_rental_name: '이웃', order_id: 70 }
  await card.save()
  // The single request is the read: a changed owner stops the save before anything is sent.
  expect([asked.length, saved.mock.calls.length, card.device.oxy_rental_name]).toEqual([1, 0, '이웃'])
  // The typed 1 March is dropped too, since it was meant for the previous patient.
  expect(card.fields.oxygenStart).toBe('2026-03-09')

  // The device and the start of the therapy are stored separately: the user learns which half is missing.
  card.fields.oxygenStart = '2026-03-02'
  await card.save()
  // Order 70 belongs to the new renter, so the second save works on the reloaded device and not on
  // order 63.
  expect(asked.filter(([on]) => on.startsWith('POST'))).toMatchObject([
    ['POST /updateOxygen', { oxy_rental_name: '이웃', oxy_rental_type: '1' }],
    ['POST /updateRental/:orderId', { orderId: '70', oxygen_start: '2026-03-02' }],
  ])
  // The device itself was stored, so the caller is told although the refused start was not.
  expect(saved).toHaveBeenCalledOnce()
  expect(vi.mocked($dialog.alert).mock.lastCall![2]).toContain('산소치료 시작일은 저장하지 못했습니다')
  expect(card.fields.oxygenStart).toBe('2026-03-02')
})

test('a device of a running rental becomes free only after a question that names the renter', async () => {
  const asked = fakeServer({
    'GET /getOxygenList': () => ({ data: [device] }),
    'POST /updateOxygen': () => ({}),
  })
  // The first question is cancelled and the second accepted.
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValueOnce(null).mockResolvedValueOnce('ok')
  const card = scope.run(() => useDevice(device, () => {}))!
  card.fields.status = '0'
  await card.save()
  expect([asked.length, question.mock.lastCall![0].text]).toEqual([0, expect.stringContaining("'유명희'")])
  // The refused choice is taken back, and can be made again.
  expect(card.fields.status).toBe('1')
  card.fields.status = '0'
  await card.save()
  // Index 1 belongs to the accepted save, as the cancelled one sent no request at all.
  expect(asked[1]).toMatchObject(['POST /updateOxygen', { oxy_status: '0', oxy_rental_name: null }])
})

test('a date that a colleague changed too is asked about, and stays in the form if the user cancels', async () => {
  let stored = { ...device }
  const asked = fakeServer({ 'GET /getOxygenList': () => ({ data: [stored] }) })
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  const card = scope.run(() => useDevice(device, () => {}))!
  card.fields.rentalEnd = '2029-01-01'
  stored = { ...stored, oxy_rental_end: '2029-02-01' }
  // Cancelling must not make the colleague's date the new basis of comparison, or the second save
  // would overwrite it without asking.
  for (const _ of [1, 2]) await card.save()
  expect(question).toHaveBeenCalledTimes(2)
  // The stored date stands before the typed one.
  expect(question.mock.lastCall![0].html).toMatch(/대여 종료일.*2029-02-01.*2029-01-01/)
  expect([asked.length, card.fields.rentalEnd]).toEqual([2, '2029-01-01'])
})

test('a device that comes back while its order is open above the card is shown as free', async () => {
  const free = { ...device, oxy_status: 0, oxy_rental_name: null, order_id: null }
  fakeServer({ 'GET /getOxygenList': () => ({ data: [free] }) })
  const card = scope.run(() => useDevice(device, () => {}))!
  emitPageEvent('refresh-oxygen-patients', {})
  // The event only starts the reload; this lets its request finish.
  await flushPromises()
  expect([card.isOut, card.device.oxy_rental_name]).toEqual([false, null])
})

const entry = {
  history_type: '점검',
  category: '',
  customer_name: '유명희',
  notes: '',
  created_at: '2026-03-09',
}

test.each([
  ['its device', { device }, [{ oxy_number: 'P-1' }]],
  ['its rental', { rentalId: 7, oxyNumbers: ['A'] }, [{ rental_id: 7 }]],
  [
    'each device of an order without a rental',
    { oxyNumbers: ['A', 'B'] },
    [{ oxy_number: 'A' }, { oxy_number: 'B' }],
  ],
  ['nothing, never for the whole company', {}, []],
  ['nothing for a device without a number', { device: { ...device, oxy_number: '' } }, []],
])('a card requests the history of %s', async (_, subject, questions) => {
  const asked = fakeServer({
    'GET /getOxygenHistory': () => ({ data: [{ num: 1, ...entry }] }),
    'GET /getOxygenSchedules': () => ({ data: [] }),
  })
  const card = scope.run(() => useDeviceHistory({ oxyNumbers: [], customerName: '', ...subject }))!
  await flushPromises()
  // A rental is asked for by its id and its device numbers are ignored; without device and rental
  // there is one request per number.
  expect(asked.filter(([on]) => on === 'GET /getOxygenHistory').map(([, input]) => input)).toMatchObject(
    questions,
  )
  // Devices A and B both return the same entry, which the card must list once.
  expect(card.history.all).toHaveLength(questions.length ? 1 : 0)
})

test('an entry is stored once, although the response is lost', async () => {
  const stored: object[] = [{ num: 1, ...entry }]
  fakeServer({
    'GET /getOxygenHistory': () => ({ data: [...stored] }),
    'GET /getOxygenSchedules': () => ({ data: [] }),
    'POST /createOxygenHistory': (fields) => {
      // The entry is kept before the error is thrown: the server has done its work and only the
      // answer is missing.
      stored.push({ num: stored.length + 1, ...fields })
      throw networkError()
    },
  })
  // Stands in for the user: it submits one entry through the store callback of the dialog and
  // reports success.
  vi.spyOn($dialog, 'form').mockImplementation(async (_, { store }) => {
    const fields = { ...entry, oxy_number: 'P-1' }
    await (store as (fields: object) => Promise<unknown>)(fields)
    return true as never
  })
  const card = scope.run(() => useDeviceHistory({ device, oxyNumbers: [], customerName: '' }))!
  await flushPromises()
  await card.editHistory()
  // One entry existed before, so a repeated request would make it three.
  expect(stored).toHaveLength(2)
  expect(vi.mocked($dialog.alert).mock.lastCall![1]).toBe('추가 완료')
})

test('lists and exports show the same texts', () => {
  // 15:00 UTC on 8 March is midnight of 9 March in Korea. The second day is no date and stays as
  // written, and the markup in the notes is passed on unescaped.
  const history = [
    { num: 1, created_at: '2026-03-08T15:00:00.000Z', notes: '<b>소음</b>' },
    { num: 2, created_at: '작년', history_type: '회수', category: '사망', customer_name: '김' },
  ]
  expect(historyTable(history).rows).toEqual([
    ['2026-03-09', '대여', '-', '-', '<b>소음</b>'],
    ['작년', '회수', '사망', '김', '-'],
  ])
  const days = (schedule_type: string, end_date?: string) =>
    scheduleDays({ num: 1, schedule_type, start_date: '2026-03-09', end_date })
  expect([days('입원'), days('기타'), days('기타', '2026-03-10')]).toEqual([
    ...['2026-03-09 ~ ', '2026-03-09', '2026-03-09 ~ 2026-03-10'],
  ])
})
