/*
 * Checks how a care card is built from patient, units and provider, filled from stored cards,
 * merged with the changes of colleagues and turned back into records to save. The tests typically
 * start from `fresh()`, lay `stored()` records over it with `withStored`, edit the result as a
 * user would and look at what `cardsToSave` returns. The last one runs `readCards` against a fake
 * server.
 */
import type { StoredCareCard } from '@bridge/server'
import { expect, test } from 'vitest'
import { fakeServer } from '@/testing/fake-server'
import type { CareUnit } from '../screens'
import {
  cardsToSave,
  earlierCards,
  mergeCards,
  newCard,
  newVisit,
  visitSignature,
  withStored,
} from './care-card'
import { readCards } from './read-cards'

const patient = { patientName: '김영희', birthDate: '1928-03-04', phone: '01011112222' }
/**
 * Order 7 is also the `patient_id` in `stored`, which makes a stored card belong to the unit's own
 * order unless a test overrides it.
 */
const unit = (number: string, fields?: Partial<CareUnit>): CareUnit => ({
  orderId: 7,
  number,
  productName: '',
  type: 'home',
  startDate: '',
  endDate: '',
  ...fields,
})
const provider = { name: '한빛', phone: '0315550115' }
const units = [unit('H-1', { productName: '가정용 발생기' }), unit('M-1', { type: 'portable' })]
/**
 * A function, because tests change the card they get and must not share it.
 */
const fresh = () => newCard(patient, units, provider)
const stored = (fields: Partial<StoredCareCard>): StoredCareCard => ({
  num: 1,
  patient_id: 7,
  device_number: 'H-1',
  ...fields,
})
/**
 * Visits without a signature of their own. The flow rate "2.50" is expected back as "2.5L".
 */
const visits = (...days: string[]) => days.map((visit_date) => ({ visit_date, flow_rate: '2.50' }))

test('a new card has a section for each unit, with an empty line for the first visit', () => {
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

test('stored values replace those of the order unless they are empty', () => {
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
  // 15:30 UTC on 5 March is already 00:30 on 6 March in Korea, so the check date is the 6th. The
  // empty `device_name` leaves the order's product name in place, and a check that isn't stored
  // counts as false.
  expect(home).toMatchObject({
    productName: '가정용 발생기',
    checkDate: '2026-03-06',
    alarm: true,
    cleaning: false,
  })
  // Plain numbers lose trailing zeros and get a unit, so "95.0" becomes "95%". A range such as
  // "2~3" stays as typed, and text that is no date becomes "".
  expect(home.visits.map((visit) => [visit.date, visit.flowRate, visit.oxygenConc])).toEqual([
    ['2026-04-01', '2L', '95%'],
    ['', '2~3', '93%'],
  ])
  // No stored card has the number M-1, so this section stays as it was.
  expect(portable).toEqual(fresh().devices[1])
})

test.each<[string, card: Partial<StoredCareCard>, isShown: boolean]>([
  ['of its own order', { patient_id: '7', visit_rows: visits('2025-01-01') }, true],
  ['of another order since the rental began', { patient_id: 5, visit_rows: visits('2026-04-01') }, true],
  ['of an earlier rental of the same unit', { patient_id: 5, visit_rows: visits('2025-04-01') }, false],
  ['of a unit that was swapped', { device_number: 'H-0' }, false],
])('a unit has the card %s: %o, %s', (_, card, isShown) => {
  const cards = [stored(card)]
  // The rental begins on 2026-03-01. A card of another order counts with a visit on 2026-04-01 but
  // not with one on 2025-04-01. A card of the unit's own order counts even with an older visit,
  // and its id may be the text "7".
  const period = { startDate: '2026-03-01', endDate: '2027-02-28' }
  const shown = withStored(newCard(patient, [unit('H-1', period)], provider), cards)
  expect(shown.devices[0].num).toBe(isShown ? 1 : null)
  // A card that isn't shown must turn up among the earlier ones, so none is lost from view.
  expect(earlierCards(cards, shown)).toEqual(isShown ? [] : cards)
  // Without a matching card `num` is null, so saving creates a new record and leaves the earlier
  // rental's card alone.
  expect(cardsToSave(shown, cards)).toMatchObject([{ num: isShown ? 1 : null, patient_id: 7 }])
})

test.each([
  ['2025-03-01 ~ 2026-02-28', '2026-03-01 ~ 2027-02-28'],
  ['- ~ -', '2026-03-01 ~ 2027-02-28'],
  ['12개월, 별도 협의', '12개월, 별도 협의'],
])('the stored period %s is shown as %s', (contract_period, shown) => {
  // The rental's dates replace a stored range of dates and the placeholder "- ~ -". Free text such
  // as "12개월, 별도 협의" was agreed separately and stays.
  const card = newCard(patient, [unit('H-1', { startDate: '2026-03-01', endDate: '2027-02-28' })], provider)
  expect(withStored(card, [stored({ contract_period })]).devices[0].contractPeriod).toBe(shown)
  // Without rental dates the stored text stays.
  expect(withStored(fresh(), [stored({ contract_period })]).devices[0].contractPeriod).toBe(contract_period)
})

test('only a new signature replaces the signatures of all units', () => {
  const cards = [
    stored({ patient_sign: 'data:a' }),
    stored({ num: 2, device_number: 'M-1', patient_sign: 'data:b' }),
  ]
  const card = withStored(fresh(), cards)
  // Evaluated before and after signing: at first each unit keeps its own signature, then the new
  // one goes to both.
  const signatures = () => cardsToSave(card, cards).map(({ patient_sign }) => patient_sign)
  expect(signatures()).toEqual(['data:a', 'data:b'])
  card.patientSign = 'data:c'
  expect(signatures()).toEqual(['data:c', 'data:c'])
})

test('earlier visits keep the signature with which they were signed', () => {
  const visit_rows = [...visits('2026-04-01'), { visit_date: '2026-05-01', patient_sign: 'data:own' }]
  const cards = [stored({ patient_sign: 'data:a', visit_rows })]
  const card = withStored(fresh(), cards)
  card.devices[0].visits.push({ ...newVisit(), date: '2026-06-01' })
  const signatures = () => cardsToSave(card, cards)[0].visit_rows.map(({ patientSign }) => patientSign)
  // As long as the card's signature is unchanged, an unsigned visit is saved with "" and relies on
  // that of the card.
  expect(signatures()).toEqual(['', 'data:own', ''])
  card.patientSign = 'data:b'
  // The card now carries "data:b", so the old one is written into the visit that relied on it. The
  // visit signed on its own keeps its signature, and the new visit uses the card's.
  expect(signatures()).toEqual(['data:a', 'data:own', ''])
})

test('a visit that is entered late gets the signature of its visitor, the newer ones keep theirs', () => {
  const cards = [stored({ patient_sign: 'data:a', visit_rows: visits('2026-04-01', '2026-06-01') })]
  const card = withStored(fresh(), cards)
  card.devices[0].visits.push({ ...newVisit(), date: '2026-05-01' })
  card.patientSign = 'data:b'
  const signatures = cardsToSave(card, cards)[0].visit_rows.map(({ patientSign }) => patientSign)
  // The last entry is the visit just added. What counts is that it is new, not its date: both
  // stored visits get the old signature, even the one of 2026-06-01, which is later.
  expect(signatures).toEqual(['data:a', 'data:a', ''])
})

test('saving updates the stored cards, keeps changes by colleagues and reports conflicts', () => {
  const before = withStored(fresh(), [stored({ notes: '', visit_rows: visits('2026-04-01', '2026-05-01') })])
  // A deep copy, because `before` must stay as loaded: the merge compares both sides with it to
  // see who changed what.
  const mine = structuredClone(before)
  mine.devices[0].notes = '계단'
  mine.devices[0].visits[1].date = '2026-05-02'
  // The second, empty line is what a user leaves behind without filling it in; it must not be
  // saved.
  mine.devices[0].visits.push({ ...newVisit(), date: '2026-06-01', flowRate: '3' }, newVisit())
  // Meanwhile a colleague has changed the notes, entered a flow rate, added a visit and created a
  // card for M-1.
  const theirs = [
    stored({
      notes: '승강기',
      flow_rate_lpm: '2',
      visit_rows: visits('2026-04-01', '2026-05-01', '2026-06-15'),
    }),
    stored({ num: 9, device_number: 'M-1' }),
  ]
  const { merged: card, conflicts } = mergeCards(before, mine, withStored(fresh(), theirs))
  // Only the notes were changed on both sides. My text wins, and the colleague's is reported so
  // that it can be shown.
  expect(conflicts).toEqual([{ label: '기타사항', theirs: '승강기', mine: '계단' }])
  const [home, portable] = cardsToSave(card, theirs)
  // The flow rate was changed only by the colleague, so it survives without a conflict.
  expect(home).toMatchObject({ num: 1, patient_id: 7, notes: '계단', flow_rate_lpm: '2', alarm_working: 1 })
  // My moved date and both added visits are kept, in order of date.
  expect(home.visit_rows.map(({ date, flowRate }) => [date, flowRate])).toEqual([
    ['2026-04-01', '2.5L'],
    ['2026-05-02', '2.5L'],
    ['2026-06-01', '3L'],
    ['2026-06-15', '2.5L'],
  ])
  // The colleague's card had not been loaded at the start. Its `num` is taken over, so saving
  // updates it instead of adding a second card for the unit.
  expect(portable).toMatchObject({ num: 9, visit_rows: [] })
})

// Each case gives the visit's own signature and its date; "data:card" stands for the card's.
// Strokes come back URL-encoded, so a space reads "%20", and a path with other characters gives
// "". The card's signature is used only on a line with a date.
test.each([
  ['its own image', 'data:image/png;base64,x', '', 'data:image/png;base64,x'],
  ['its own strokes', '{"d":"M1 2L3 4"}', '', expect.stringContaining('M1%202L3%204')],
  ['nothing that could be a script', '{"d":"\\"/><script>"}', '', ''],
  ['that of the card if it has a date', '', '2026-04-01', 'data:card'],
  ['nothing on an empty line', '', '', ''],
])('a visit shows %s', (_, own, date, shown) => expect(visitSignature(own, date, 'data:card')).toEqual(shown))

test('reads the cards of the order, and cards without an order that match unit and patient', async () => {
  const withoutOrder = (num: number, fields?: Partial<StoredCareCard>) =>
    stored({ num, patient_id: null, patient_name: '김영희', ...fields })
  // Answers two kinds of request: with a `patientId` the cards of the order, without one the cards
  // found by device number.
  fakeServer({
    'POST /getOxygenCareByDevices': ({ patientId }) => ({
      data: patientId
        ? [stored({ num: 1 })]
        : [
            withoutOrder(2),
            withoutOrder(3, { birth_date: '1950-01-01' }),
            withoutOrder(4, { patient_name: '박철수' }),
            withoutOrder(5, { patient_id: 4 }),
          ],
    }),
  })
  const found = await readCards(patient, [7], units, { silent: true })
  // Card 3 has another birth date, card 4 another name, and card 5 belongs to an order. Card 2 has
  // no birth date, which doesn't count as a mismatch.
  expect(found.map(({ num }) => num)).toEqual([1, 2])
})
