/*
 * Follows a care card from the order through the stored cards and a merge with a colleague's
 * changes to the records that are saved. It also checks which signature a visit shows, and which
 * stored cards are read for a patient whose name others share.
 */
import type { StoredCareCard } from '@bridge/server'
import { expect, test } from 'vitest'
import { fakeServer } from '@/testing/fake-server'
import { joinCards, newCard, newVisit, recordsOf, visitSignature, withStored } from './care-card'
import { readCards } from './read-cards'

const patient = { patientName: '김영희', birthDate: '1928-03-04', phone: '01011112222' }
/**
 * Numbers and types are matched by position: H-1 is "home", M-1 is "portable". There is only one
 * product name, so the second unit gets "". A period of "- ~ -" counts as none.
 */
const record = {
  orderId: 7,
  deviceManagementNo: 'H-1, M-1',
  deviceProductName: '가정용 발생기',
  deviceTypes: 'home, portable',
  contractPeriod: '- ~ -',
}
/**
 * Makes a new card for each call, so that no test sees the edits of another.
 */
const fresh = () => newCard(patient, record, { name: '한빛', phone: '0315550115' })
const stored = (fields: Partial<StoredCareCard>): StoredCareCard => ({
  num: 1,
  device_number: 'H-1',
  ...fields,
})
/**
 * "2.50" is how the server returns the rate. The card shows it as "2.5L".
 */
const visits = (...days: string[]) => days.map((visit_date) => ({ visit_date, flow_rate: '2.50' }))

test('a fresh card has a page for each unit, and an empty line for the first visit', () => {
  const { devices, ...head } = fresh()
  expect(head).toMatchObject({ phone: '010-1111-2222', providerPhone: '031-555-0115' })
  expect(
    devices.map((one) => [one.managementNo, one.productName, one.deviceType, one.contractPeriod]),
  ).toEqual([
    ['H-1', '가정용 발생기', 'home', ''],
    ['M-1', '', 'portable', ''],
  ])
  expect(devices[0].visits).toEqual([newVisit()])
})

test('what is stored takes the place of what the order says, but for what is empty', () => {
  // The empty `device_name` must not replace the name from the order. 15:30 UTC is 00:30 on the
  // next day in Korea, so the check date becomes 6 March.
  const [home, portable] = withStored(fresh(), [
    stored({
      device_name: '',
      check_date: '2026-03-05T15:30:00.000Z',
      perf_check_alarm: 1,
      visit_rows: [
        { visit_date: '2026-04-01', flow_rate: 2, oxygen_concentration: '95.0', noise_level: '41' },
        {
          visit_date: 'abc',
          flow_rate: '2~3',
          oxygen_concentration: '93%',
          patient_sign: 'data:image/png;,',
        },
      ],
    }),
  ]).devices
  expect(home).toMatchObject({
    productName: '가정용 발생기',
    checkDate: '2026-03-06',
    alarm: true,
    cleaning: false,
  })
  // Plain numbers get their unit, and "95.0" loses its zero. A range such as "2~3" stays as
  // written. "abc" is no date and becomes "", but the visit is kept.
  expect(home.visits.map((visit) => [visit.date, visit.flowRate, visit.oxygenConc])).toEqual([
    ['2026-04-01', '2L', '95%'],
    ['', '2~3', '93%'],
  ])
  // No stored card names M-1, so its page stays as the order made it.
  expect(portable).toEqual(fresh().devices[1])
})

test('without a unit in the order, the card has those that it was written for', () => {
  // The order names no unit here, so the pages come from the stored cards.
  const ended = newCard(
    patient,
    { ...record, deviceManagementNo: '', deviceProductName: '' },
    { name: '', phone: '' },
  )
  const { devices } = withStored(ended, [
    stored({}),
    stored({ num: 2, device_number: 'M-1', device_type: 'portable' }),
  ])
  // The first card has no `device_type` and comes out as "home".
  expect(devices.map((one) => [one.num, one.managementNo, one.deviceType])).toEqual([
    [1, 'H-1', 'home'],
    [2, 'M-1', 'portable'],
  ])
  // With neither a unit nor a stored card, one page is left to fill in.
  expect(withStored(ended, []).devices).toHaveLength(1)
})

test('saving goes on with the stored cards, keeps what a colleague wrote meanwhile, and names what both have changed', () => {
  // The state that both sides started from.
  const before = withStored(fresh(), [stored({ notes: '', visit_rows: visits('2026-04-01', '2026-05-01') })])
  // A deep copy, as edits to shared visits would change `before` too and the merge could not see
  // them.
  const mine = structuredClone(before)
  mine.devices[0].notes = '계단'
  mine.devices[0].visits[1].date = '2026-05-02'
  // The second visit is blank and must not reach the saved record.
  mine.devices[0].visits.push({ ...newVisit(), date: '2026-06-01', flowRate: '3' }, newVisit())
  // Meanwhile the colleague has changed the notes, entered a flow rate, added a visit and stored a
  // card for M-1.
  const theirs = [
    stored({
      notes: '승강기',
      flow_rate_lpm: '2',
      visit_rows: visits('2026-04-01', '2026-05-01', '2026-06-15'),
    }),
    stored({ num: 9, device_number: 'M-1' }),
  ]
  // Only the notes were changed by both. The flow rate was changed by one side and is taken over
  // without a conflict.
  const { card, conflicts } = joinCards(before, mine, withStored(fresh(), theirs))
  expect(conflicts).toEqual([{ label: '기타사항', theirs: '승강기', mine: '계단' }])
  // The numbers come from the cards stored by now, so M-1 is saved under the 9 it got meanwhile.
  // The visit moved to 2 May replaces that of 1 May, and the colleague's visit of 15 June is
  // added.
  const [home, portable] = recordsOf(card, 7, theirs)
  expect(home).toMatchObject({ num: 1, patient_id: 7, notes: '계단', flow_rate_lpm: '2', alarm_working: 1 })
  expect(home.visit_rows.map(({ date, flowRate }) => [date, flowRate])).toEqual([
    ['2026-04-01', '2.5L'],
    ['2026-05-02', '2.5L'],
    ['2026-06-01', '3L'],
    ['2026-06-15', '2.5L'],
  ])
  expect(portable).toMatchObject({ num: 9, visit_rows: [] })
})

// The signature of the card stands in only for a visit with a date and no signature of its own.
// Strokes are put into an encoded picture, and a path with markup in it gives "".
test.each([
  ['its own picture', 'data:image/png;base64,x', '', 'data:image/png;base64,x'],
  ['its own strokes', '{"d":"M1 2L3 4"}', '', expect.stringContaining('M1%202L3%204')],
  ['nothing that could be a script', '{"d":"\\"/><script>"}', '', ''],
  ['that of the card, where there was a visit', '', '2026-04-01', 'data:card'],
  ['nothing on an empty line', '', '', ''],
])('a visit shows %s', (_, own, date, shown) => expect(visitSignature(own, date, 'data:card')).toEqual(shown))

test('a unit that a namesake had before brings no card of his along; an earlier order of the same patient does', async () => {
  // Card 1 belongs to this order and card 2 to an earlier one of the same person. Card 3 is a
  // namesake's, 4 has another birth date and 5 another name. Card 6 has neither an order nor a
  // birth date to contradict the name, so it is kept.
  const cards = [
    stored({ num: 1, patient_id: 7, patient_name: '김영희' }),
    stored({ num: 2, patient_id: 5, patient_name: '김영희' }),
    stored({ num: 3, patient_id: 4, patient_name: '김영희' }),
    stored({ num: 4, patient_id: null, patient_name: '김영희', birth_date: '1950-01-01' }),
    stored({ num: 5, patient_id: 3, patient_name: '박철수' }),
    stored({ num: 6, patient_id: null, patient_name: '김영희' }),
  ]
  // Orders 7 and 5 differ only in the dash and must count as the same person. Order 4 shares the
  // first six digits, so comparing those alone would let the namesake in.
  const numbers: Record<number, string> = { 7: '280304-2000001', 5: '2803042000001', 4: '280304-2999999' }
  fakeServer({
    'POST /getOxygenCareByDevices': () => ({ data: cards }),
    'POST /orderDetailsBatch': ({ orderIds }) => ({
      data: orderIds.map((orderId) => ({ orderId, order: { num: orderId, number: numbers[orderId] } })),
    }),
  })
  const found = await readCards(patient, record, { silent: true })
  expect(found.map(({ num }) => num)).toEqual([1, 2, 6])
})
