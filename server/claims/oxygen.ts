/*
 * Creates, lists and changes oxygen claims and their suspensions. Routes that name a table leave
 * the storing to the engine and add hooks such as `prepare`, while the `run` routes build their
 * own reply. Those replies join the stored claim with its order, units and client at the time of
 * reading, so such data need not be copied into the claim. `firstStage` gives the starting status,
 * which depends on the patient type.
 */
import { digitsOf, plainDay, refuse, type Call, type Records, type Route, type Row } from '../engine'
import { clientOf, concentratorsOf, customerOfOrder, withClients } from '../effects'
import { renumberClaims } from '../devices/replacement'
import { collectionOf } from '../orders/collection'
import { refuseWithDocuments } from './issued-documents'
import { customerFacts } from './by-order'

/** Claims of basic recipients are made with documents, not on the insurer's site. */
export const firstStage = (patientType: unknown) => (patientType === '기초' ? '서류준비' : '청구정보저장')

/** Default values for the first claim of an order. */
function firstClaimDefaults(records: Records, order: Row): Row {
  const client = clientOf(records, order)
  const units = records.list('oxygen_devices', { order_id: order.num })
  // Kinds are compared as strings, and the first unit found of a kind counts. With both kinds the
  // receipt type is 동시접수, with one it is that kind's label, and with none it stays empty.
  const unit = (kind: '0' | '1') => units.find((unit) => unit.oxy_rental_type === kind)
  const home = unit('1')
  const mobile = unit('0')
  return {
    order_id: order.num,
    name: order.name,
    number: order.digits,
    phone: order.phone1,
    address: order.address,
    patient_address: addressOf(order),
    patient_type: client?.sub_type ?? '일반',
    start_date: order.oxygen_start ?? null,
    end_date: order.oxygen_end ?? null,
    receipt_type: home && mobile ? '동시접수' : home ? '가정용' : mobile ? '휴대용' : '',
    home_oxygen_number: home?.oxy_number ?? '',
    home_product_name: home?.oxy_name ?? '',
    mobile_oxygen_number: mobile?.oxy_number ?? '',
    mobile_product_name: mobile?.oxy_name ?? '',
  }
}

/**
 * Missing parts are dropped before joining, so an order without a flat gets no trailing space and
 * no order at all gives ''.
 */
const addressOf = (order?: Row) => [order?.address, order?.addressdetail].filter(Boolean).join(' ')

/** Data in the documents of a claim that the claim itself lacks. */
function documentData(records: Records, claim: Row): Row {
  // `|| null` makes undefined and '' the same case for the lookup. A number without a matching
  // unit gives an empty name.
  const nameOf = (number: unknown) =>
    records.first('oxygen_devices', { oxy_number: number || null })?.oxy_name ?? ''
  // Both callers spread this result before the claim, so a value that the claim holds under the
  // same key wins, even an empty one.
  return {
    home_product_name: nameOf(claim.home_oxygen_number),
    mobile_product_name: nameOf(claim.mobile_oxygen_number),
    patient_address: addressOf(records.get('orders', claim.order_id)),
  }
}

/** Claims of an order, newest first, and the state of its units. */
function claimsOfOrder(call: Call): Row {
  const { records } = call
  const order = records.get('orders', call.input.order_id)
  const data = records
    .list('oxygen_claims', { order_id: order?.num ?? null }, { sort: 'num desc' })
    .map((claim) => ({ ...documentData(records, claim), ...claim }))
  // Without an order the reply ends here, since everything below reads from the order.
  if (!order) return { data, ...customerFacts(records) }
  // Lines with a quantity below 1 add no device type. The Set then shows a kind once, even if two
  // lines have it. `patientInfo` is sent just while the order has no claim, to prefill the first
  // one.
  const devices = concentratorsOf(records.list('order_lines', { order_id: order.num, quantity: { from: 1 } }))
  return {
    data,
    ...customerFacts(records, order),
    rentalStatus: order.rental_status,
    deliveryStatus: order.delivery_status,
    retrievalDate: order.return_date ?? null,
    deviceTypes: [
      ...new Set(devices.map((line) => line.name2).filter((kind) => /^(가정용|휴대용)$/.test(kind))),
    ],
    partialReturns: collectionOf(call, order).partialReturns.map(({ productKind, returnDate }: Row) => ({
      kind: productKind,
      returnDate,
    })),
    ...(data.length ? {} : { patientInfo: firstClaimDefaults(records, order) }),
  }
}

/**
 * All claims of the company with order, client and suspension. A claim counts as returned if the whole order was
 * collected, or its kind of unit without a replacement.
 */
function board({ records }: Call): Row {
  // Each claim stays one row: `collected` is grouped by order and kind, and the suspension is
  // picked by its highest num. A partial collection counts only if no line of that kind still has
  // a quantity above 0. `coalesce` puts the return of the whole order first. `reason` is neither
  // grouped nor aggregated, so SQLite takes it from the row with the latest day. Claims without an
  // order pass the `deleted_at` test, because the left join gives them null.
  const claims = records.query(
    `select claim.*, json_extract(orders.rest, '$.name_tag') as order_name_tag, orders.address as order_address,
       json_extract(orders.rest, '$.addressdetail') as order_address_detail,
       json_extract(orders.rest, '$.oxygen_start') as order_oxygen_start, orders.oxygen_end as order_oxygen_end,
       ${customerOfOrder},
       coalesce(json_extract(orders.rest, '$.return_date'), collected.day) as return_date,
       coalesce(json_extract(orders.rest, '$.return_reason'), collected.reason) as return_reason,
       json_extract(suspension.rest, '$.action') as suspension_action,
       json_extract(suspension.rest, '$.action_date') as suspension_action_date,
       json_extract(suspension.rest, '$.reason') as suspension_reason,
       json_extract(suspension.rest, '$.category') as suspension_category
     from oxygen_claims claim
     left join orders on orders.num = claim.order_id
     left join (
       select order_id, json_extract(rest, '$.product_kind') as kind, max(json_extract(rest, '$.return_date')) as day,
         json_extract(rest, '$.return_reason') as reason
       from partial_collections group by 1, 2
     ) collected on collected.order_id = claim.order_id and collected.kind = json_extract(claim.rest, '$.receipt_type')
       and not exists (
         select 1 from order_lines line where line.order_id = claim.order_id and line.quantity > 0
           and json_extract(line.rest, '$.name2') = collected.kind
       )
     left join claim_suspensions suspension on suspension.num =
       (select max(num) from claim_suspensions where order_id = claim.order_id)
     where orders.deleted_at is null
     order by claim.num desc`,
  )
  const data = withClients(records, claims, (client) => ({ recipient_sub_type: client?.sub_type ?? null }))
  // The flag follows the merged `return_date`: a day from either source gives 1, null gives 0.
  return { data: data.map((row) => ({ ...row, is_returned: row.return_date ? 1 : 0 })) }
}

function claimWithDevices({ records, input }: Call): Row {
  const claim = records.get('oxygen_claims', input.num)
  if (!claim) return { data: null }
  const known = documentData(records, claim)
  // `||` is needed here because a missing name is '' and not null. The home unit comes first, and
  // a `model_name` in the claim itself overrides both.
  return { data: { model_name: known.home_product_name || known.mobile_product_name, ...known, ...claim } }
}

/** After a device replacement, claims get the number of the new unit. */
function renumber({ records, input }: Call): void {
  const { order_id, old_oxy_number, new_oxy_number } = input
  if (!old_oxy_number || !new_oxy_number) refuse(400, '산소번호가 없습니다.')
  renumberClaims(records, Number(order_id), String(old_oxy_number), String(new_oxy_number))
}

/**
 * Two names, three parts and two numberings make twelve fields, in the order tax_invoice,
 * tax_invoice2, tax_invoice_date, tax_invoice_date2 and so on.
 */
const documentFields = ['tax_invoice', 'cash_receipt'].flatMap((name) =>
  ['', '_date', '_amount'].flatMap((part) => [`${name}${part}`, `${name}${part}2`]),
)

/** Documents issued to a patient for the period of a claim at the insurer. */
function documentsOfPatient({ records, input }: Call): Row {
  const birth = digitsOf(input.birth6)
  const name = String(input.patient_name ?? '').trim()
  // Dots become hyphens first, so 2026.01.31 is read as 2026-01-31. A date that is not sent stays
  // undefined until `plainDay`.
  const [start, end] = [
    plainDay(input.start_date?.replaceAll('.', '-')),
    plainDay(input.end_date?.replaceAll('.', '-')),
  ]
  // Turns a test of two days into a test of a claim, which passes if one side fits. For a claim
  // from 2026-01-01 to 2026-01-31 and a request from 2026-01-20 to 2026-02-10 the exact test
  // fails, but the overlap test passes, as 01-01 <= 02-10 and 01-31 >= 01-20.
  const hasPeriod = (isIt: (from: string, to: string) => boolean) => (claim: Row) =>
    ['home', 'mobile'].some((side) => {
      const [from, to] = [claim[`${side}_start_date`], claim[`${side}_end_date`]]
      // A side without a start is skipped; one without an end counts as a single day.
      return from && isIt(from, to ?? from)
    })
  // Newest first matters, because `find` below takes the first hit. An empty `birth` leaves every
  // claim with that name in the list.
  const claims = records
    .list('oxygen_claims', { name }, { sort: 'num desc' })
    .filter((claim) => !birth || claim.digits.startsWith(birth))
  // Consecutive claims can overlap, so an exact match comes first.
  const claim =
    claims.find(hasPeriod((from, to) => from === start && to === end)) ??
    claims.find(hasPeriod((from, to) => (!end || from <= end) && (!start || to >= start)))
  return { data: claim ? Object.fromEntries(documentFields.map((name) => [name, claim[name] ?? ''])) : null }
}

/**
 * Runs before the claim is stored. The patient type must be filled before the status, which is
 * derived from it: a blank type becomes 일반 and leads to 청구정보저장, while 기초 leads to 서류준비. A status
 * that was sent is kept.
 */
function prepare({ records, input }: Call): void {
  if (input.order_id && !records.get('orders', input.order_id)) refuse(404, '주문을 찾을 수 없습니다.')
  input.patient_type ||= '일반'
  input.status ||= firstStage(input.patient_type)
}

export const oxygenRoutes: Route[] = [
  { on: 'GET /oxygenClaimData/:orderId', run: claimsOfOrder },
  {
    on: 'POST /oxygenClaimData',
    required: ['orderId'],
    create: 'oxygen_claims',
    before: prepare,
    after: (_, claim) => ({ data: { ...claim, oxygenDataId: claim.num } }),
  },
  { on: 'PUT /oxygenClaimData/:num', update: 'oxygen_claims' },
  {
    on: 'DELETE /oxygenClaimData/:num',
    remove: 'oxygen_claims',
    before: refuseWithDocuments('oxygen_claims'),
    // Group entries point to the claim by its num, so they go with it. `void` drops the result of
    // the removal, so the hook returns nothing.
    after: ({ records }, claim) => void records.remove('claim_groups', { oxygen_data_id: claim.num }),
  },
  {
    on: 'PUT /oxygenClaimPatientType/:num',
    update: 'oxygen_claims',
    only: ['patient_type', 'sub_type_changed_date'],
  },
  { on: 'POST /oxygenClaimData/updateOxygenNumber', run: renumber },
  { on: 'GET /getOxygenClaimDataById/:num', run: claimWithDevices },
  { on: 'GET /getAllOxygenPatients', run: board },
  { on: 'GET /getClaimOxygenDataList', list: 'oxygen_claims', sort: 'num desc' },
  { on: 'GET /getOxygenTaxDataByPatientInfo', run: documentsOfPatient },
  {
    on: 'GET /oxygenSuspension/:orderId',
    list: 'claim_suspensions',
    matchBy: ['order_id'],
    sort: 'num desc',
  },
  { on: 'POST /oxygenSuspension', required: ['orderId', 'action'], create: 'claim_suspensions' },
  { on: 'DELETE /oxygenSuspension/:num', remove: 'claim_suspensions' },
  { on: 'DELETE /oxygenSuspension/all/:orderId', remove: 'claim_suspensions', matchBy: ['order_id'] },
]
