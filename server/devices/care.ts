/*
 * Answers requests about the care that goes with oxygen units: ended rentals, electricity
 * discounts, basic recipients, care cards and patient signatures. `careRoutes` ties each request
 * to a handler, which reads `records` and `input` from the call and returns the fields of the
 * reply. The lists are put together at the time of reading from orders, units and history, so they
 * follow later changes of a rental. Both recipient queries share the SQL table `units` and match
 * orders to clients through `withClients`. The signature routes share one key, so that what one
 * stores the others find.
 */
import { digitsOf, refuse, timeText, type Call, type Route, type Row } from '../engine'
import { customerOfOrder, withClients } from '../effects'
import { addTargets, currentData, withCurrentData } from './inspections'
import { unitKind } from './units'

/** One row for each order with collected concentrators. */
function endedRentals({ records }: Call): Row {
  // A collected unit is an order line with a negative quantity, and grouping by order joins its
  // units into comma-separated lists. The return date is the order's own or else the latest of its
  // partial collections. The kind comes from the registered unit, or from the order line if the
  // unit is no longer registered. `is_partial` is 1 as long as the order still has a unit.
  const data = records.query(
    `select orders.num, orders.name as order_name, orders.number, orders.phone1, orders.orderdate, orders.address,
       coalesce(json_extract(orders.rest, '$.return_date'), max(entry.return_date)) as return_date,
       group_concat(line.number, ', ') as oxy_numbers, group_concat(line.item_name, ', ') as oxy_names,
       group_concat(coalesce(unit.kind, line.kind), ', ') as oxy_types,
       exists (select 1 from oxygen_devices where order_id = orders.num) as is_partial
     from (select order_id, item_name, json_extract(rest, '$.name2') as kind,
         json_extract(rest, '$.collection') as collection,
         coalesce(json_extract(rest, '$.options.bcode[0]'), json_extract(rest, '$.bcode')) as number
       from order_lines
       where quantity < 0 and json_extract(rest, '$.selected_target') = '대여'
         and instr(json_extract(rest, '$.name1'), '산소발생기') > 0) line
     join orders on orders.num = line.order_id and orders.deleted_at is null and orders.is_canceled = 0
     left join (select num, json_extract(rest, '$.return_date') as return_date from partial_collections) entry
       on entry.num = line.collection
     left join (select oxy_number, ${unitKind} as kind from oxygen_devices) unit
       on unit.oxy_number = line.number
     group by orders.num order by return_date desc, orders.num desc`,
  )
  return { data }
}

/** Electricity discounts. `return_date` is set if the patient has returned the unit. */
function electricDiscounts({ records, input }: Call): Row {
  // The inner query finds the latest rental event for each unit and order. It relies on SQLite
  // taking the plain columns from the row that supplies `max(num)`. Other events, such as an
  // inspection, are left out because they would hide an earlier return. If a rental is resumed
  // after a return, the latest event is '재개' and `return_date` is null again.
  const rows = records.query(
    `select target.*, iif(event.type in ('회수', '해제'), substr(event.day, 1, 10), null) as return_date,
       iif(event.type in ('회수', '해제'), event.notes, null) as return_reason, ${currentData}
     from electric_discounts target
     left join orders on orders.num = target.order_id
     left join (
       select max(num) as num, oxy_number, rental_id, created_at as day,
         json_extract(rest, '$.history_type') as type, json_extract(rest, '$.notes') as notes
       from oxygen_history
       where json_extract(rest, '$.history_type') in ('대여', '회수', '재개', '교체', '해제')
       group by oxy_number, rental_id
     ) event on event.oxy_number = target.oxy_number and event.rental_id = target.order_id
     where ?1 = ''
       or instr(coalesce(target.patient_name, '') || ' ' || coalesce(target.oxy_number, ''), ?1)
     order by target.num desc`,
    [String(input.search ?? '').trim()],
  )
  return { data: rows.map(withCurrentData) }
}

/** SQL table `units`: the home and the portable unit that an order has now. */
const units = `(
  select order_id,
    max(iif(kind = '가정용', oxy_number, null)) as home_oxygen_number,
    max(iif(kind = '가정용', oxy_name, null)) as home_product_name,
    max(iif(kind = '휴대용', oxy_number, null)) as mobile_oxygen_number,
    max(iif(kind = '휴대용', oxy_name, null)) as mobile_product_name
  from (select *, ${unitKind} as kind from oxygen_devices)
  where order_id is not null group by order_id) units`

/**
 * The column names have no table prefix, so a table joined to `orders` must not have columns with
 * these names, or SQLite reports them as ambiguous.
 */
const isRunning = `kind = 'oxygen' and deleted_at is null and is_canceled = 0`

/** Order and units are those of the client's latest oxygen order. */
function recipients({ records, input }: Call): Row {
  // `is not 1` also keeps rows where `ended` is null. An empty search text is found in every name,
  // so it lists all of them.
  const listed = records.query(
    `select * from basic_recipients where ended is not 1 and instr(coalesce(patient_name, ''), ?1) > 0 order by num`,
    [String(input.search ?? '').trim()],
  )
  const orders = records.query(
    `select orders.num as order_id, ${customerOfOrder}, units.home_oxygen_number, units.home_product_name,
       units.mobile_oxygen_number, units.mobile_product_name
     from orders left join ${units} on units.order_id = orders.num where ${isRunning} order by orders.num`,
  )
  // Orders arrive by rising number and a later entry replaces an earlier one in the map, so the
  // highest number stays for each client. The query must keep its order for this.
  const latest = new Map(
    withClients(records, orders, (client) => ({ client: client?.id })).map(({ client, ...order }) => [
      client,
      order,
    ]),
  )
  // Gives recipients without an order the same fields as the others, with null in each.
  const none = Object.fromEntries(
    [
      'order_id',
      'home_oxygen_number',
      'home_product_name',
      'mobile_oxygen_number',
      'mobile_product_name',
    ].map((name) => [name, null]),
  )
  const receipt = ({ home_oxygen_number: home, mobile_oxygen_number: mobile }: Row) =>
    home && mobile ? '동시접수' : home ? '가정용' : mobile ? '휴대용' : ''
  const data = listed.map((recipient) => {
    // `client_id` is tested first because orders without a client are all stored under the key
    // `undefined`.
    const order: Row = (recipient.client_id && latest.get(recipient.client_id)) || none
    // The order comes after the recipient, so its fields replace stored ones of the same name.
    return { ...recipient, ...order, receipt_type: receipt(order) }
  })
  return { data }
}

/** Oxygen customers on state benefits who are not listed as basic recipients yet. */
function recipientCandidates({ records }: Call): Row {
  // The inner join leaves out orders that have no unit now.
  const orders = records.query(
    `select orders.num as order_id, orders.name as patient_name, orders.number as ot_number,
       orders.address as patient_address, json_extract(orders.rest, '$.rental_start') as rental_start,
       json_extract(orders.rest, '$.rental_end') as rental_end, ${customerOfOrder}, units.*
     from orders join ${units} on units.order_id = orders.num order by orders.name`,
  )
  // Recipients marked as ended are not in this set, so they can be proposed again.
  const listed = new Set(records.list('basic_recipients', { ended: { not: 1 } }).map((row) => row.client_id))
  // Orders without a client drop out at the test of `sub_type`, before `client.id` is read. The
  // client row serves only for this choice and is removed from the reply.
  const data = withClients(records, orders, (client) => ({ client }))
    .filter(({ client }) => ['기초', '의료급여'].includes(client?.sub_type) && !listed.has(client.id))
    .map(({ client: _, ...order }) => order)
  return { data }
}

const institutionFields = ['guarantee_institution', 'medical_aid_institution', 'medical_institution_code']

/** The claim form offers the institutions that a recipient had before. */
function storeInstitutions({ records }: Call, recipient: Row): void {
  const names = Object.fromEntries(institutionFields.map((name) => [name, recipient[name] ?? '']))
  // A recipient with three blank fields would only add an empty choice to the history.
  if (!Object.values(names).some(Boolean)) return
  // Recipient and institutions together form the key. Saving the same combination again only
  // renews its time, while a changed one adds a row and keeps the old.
  records.save(
    'recipient_institutions',
    { recipient_num: recipient.num, ...names },
    { last_saved_at: timeText() },
  )
}

function endRecipient({ records, input }: Call): Row {
  // A missing or non-numeric number becomes null. A recipient who has ended already is not found,
  // so a repeated request gets 404.
  const entry = records.first('basic_recipients', { num: Number(input.num) || null, ended: { not: 1 } })
  if (!entry) refuse(404, '해당 정보를 찾을 수 없습니다.')
  // The row stays in the table; the lists leave it out by this mark.
  records.change('basic_recipients', entry.num, { ended: 1 })
  return { message: '삭제되었습니다.' }
}

/** Visits are sent and returned with different field names. */
const visitFields: Record<string, string> = {
  date: 'visit_date',
  flowRate: 'flow_rate',
  oxygenConc: 'oxygen_concentration',
  noiseLevel: 'noise_level',
  alarmStatus: 'alarm_working',
  actions: 'actions_taken',
  result: 'inspection_result',
  inspectorSign: 'inspector_sign',
  patientSign: 'patient_sign',
}

/**
 * Names that are not in `visitFields` pass unchanged, so visits that were read with the stored
 * names can be sent back: `flowRate` and `flow_rate` both end as `flow_rate`.
 */
const visit = (row: Row) =>
  Object.fromEntries(Object.entries(row).map(([name, value]) => [visitFields[name] ?? name, value]))

/** Cards of an order, or of the given units if they belong to that patient. */
function careCards({ records, input }: Call): Row {
  const { patient_id, device_numbers, patient_name } = input
  // The numbers come as one text: "H-1, M-1," gives H-1 and M-1.
  const numbers = String(device_numbers ?? '')
    .split(',')
    .map((number) => number.trim())
    .filter(Boolean)
  // With numbers, the query finds the cards of these units for all patients, and the filter then
  // keeps those that match the patient by id or by name. Without numbers, the patient's id alone
  // decides.
  const cards = records
    .list(
      'care_cards',
      numbers.length ? { device_number: numbers } : { patient_id: Number(patient_id) || null },
    )
    .filter(
      (card) =>
        !numbers.length || card.patient_id === Number(patient_id) || card.patient_name === patient_name,
    )
  return { data: cards.reverse() }
}

/**
 * Saves the cards of all units of a patient and returns their numbers in the same order. A unit has one card per order:
 * a second new card, as from a repeated request, is refused.
 */
function saveCareCards({ records, input }: Call): Row {
  const cards: Row[] = input.records ?? []
  // Applies only to cards without a number that name a patient. A missing `device_number` becomes
  // null, so a card without a unit is compared with stored cards that have none either.
  const isKnown = ({ num, patient_id, device_number = null }: Row) =>
    !num && patient_id && records.first('care_cards', { patient_id, device_number })
  // All cards are checked before the first is written, so a conflict leaves the stored cards as
  // they were.
  if (cards.some(isKnown)) refuse(409, '다른 곳에서 먼저 저장한 관리카드가 있습니다. 다시 저장해주세요.')
  const data = cards.map(({ num, companykey: _, visit_rows = [], ...card }) => {
    const fields = { ...card, visit_rows: visit_rows.map(visit) }
    const saved = num ? records.change('care_cards', num, fields) : records.add('care_cards', fields)
    // `saved` is empty if a card was sent with a number that does not exist, which ends in 404.
    return { num: (saved ?? refuse(404, '환자관리카드를 찾을 수 없습니다.')).num }
  })
  return { data, message: '환자관리카드가 저장되었습니다.' }
}

/**
 * Only the digits of the resident number count, so a number with a hyphen and the same number
 * without one lead to the same signature.
 */
const signatureKey = ({ input }: Call) => ({
  patient_name: String(input.patient_name ?? ''),
  resident_number: digitsOf(input.resident_number),
})

/**
 * Entries with `remove` or `update` name just a table and need no handler here; `after` adds a
 * step that follows the update.
 */
export const careRoutes: Route[] = [
  { on: 'GET /getTerminatedOxygenList', run: endedRentals },
  { on: 'GET /getElectricDiscounts', run: electricDiscounts },
  {
    on: 'POST /addElectricDiscounts',
    required: ['targets[]'],
    run: addTargets('electric_discounts', ['oxy_number', 'patient_name']),
  },
  { on: 'DELETE /deleteElectricDiscount', remove: 'electric_discounts' },
  {
    on: 'PUT /updateElectricDiscountKepcoDate',
    // `void` drops the changed row, so the handler returns nothing.
    run: ({ records, input }) =>
      void records.change('electric_discounts', input.num, { kepco_apply_date: input.kepco_apply_date }),
  },
  { on: 'GET /getBasicRecipients', run: recipients },
  { on: 'PUT /updateBasicRecipient', update: 'basic_recipients', after: storeInstitutions },
  { on: 'DELETE /deleteBasicRecipient', run: endRecipient },
  { on: 'GET /getBasicRecipientCandidates', run: recipientCandidates },
  {
    on: 'GET /getBasicRecipientInstitutionHistory',
    // The latest used combination comes first, and the higher id decides between equal times.
    run: ({ records, input }) => ({
      data: records.list(
        'recipient_institutions',
        { recipient_num: Number(input.num) || null },
        { sort: 'last_saved_at desc, id desc' },
      ),
    }),
  },
  { on: 'POST /getOxygenCareByDevices', run: careCards },
  { on: 'POST /saveOxygenCareList', required: ['records[]'], run: saveCareCards },
  {
    on: 'GET /patient/signature',
    // A patient without a signature gets null, not an error.
    run: (call) => ({
      data: call.records.first('patient_signatures', signatureKey(call))?.signature_data ?? null,
    }),
  },
  {
    on: 'POST /patient/signature',
    required: ['patientName', 'signatureData'],
    // `required` lists the names as they are sent, while `input` has them with underscores. Saving
    // under the same key replaces the former signature, so a patient has one at most.
    run: (call) =>
      void call.records.save('patient_signatures', signatureKey(call), {
        signature_data: call.input.signature_data,
      }),
  },
  {
    on: 'DELETE /patient/signature',
    run: (call) => void call.records.remove('patient_signatures', signatureKey(call)),
  },
]
