/*
 * Answers requests about oxygen units: listing, registering, correcting, releasing and deleting
 * them, and reading their histories and schedules. Handlers that need one unit look it up by `num`
 * through `find`, which refuses with 404 if there is none. Changes that also touch stock, orders
 * or history go through the shared effects. Plain history and schedule entries have no handler;
 * their routes just name the table. The list and the status summary both leave out units that
 * match `isSold`, so an unfiltered list has as many rows as the summary's total.
 */
import { refuse, writableFields, type Call, type Route, type Row } from '../engine'
import {
  addHistory,
  customerOfOrder,
  isRented,
  registerUnit,
  removeUnit,
  setUnitState,
  trackHoldings,
  unitOf,
  withClients,
} from '../effects'
import { renumberUnit } from './renumbering'

/** SQL for the kind of a unit. */
export const unitKind = `iif(oxy_rental_type = '0', '휴대용', '가정용')`

/** SQL: the joined `unit` was sold, and no return has brought it back to the store. */
export const isSold = `(unit.oxy_status = '0' and exists (
  select 1 from stock_items sold
  join order_lines sale on sale.b_product_id = sold.num and sale.quantity > 0
    and json_extract(sale.rest, '$.selected_target') is not '대여'
  join orders purchase on purchase.num = sale.order_id and purchase.deleted_at is null and purchase.is_canceled = 0
  where sold.bcode = unit.oxy_number and sold.all_quantity <= 0))`

/** All units that the company still has. Rented ones have fields of their order, its newest claim and the client. */
function list({ records, input }: Call): Row {
  const search = String(input.search ?? '').trim()
  // Only the claim with the highest `num` is joined, so a unit whose order has several claims is
  // still one row. An empty search keeps every row. The name columns are wrapped in `coalesce`
  // because a null would make the whole joined text null and hide the unit from searches by
  // number.
  const units = records.query(
    `select unit.*, ${customerOfOrder}, claim.num as oxygen_data_id,
       orders.number as ot_number, json_extract(orders.rest, '$.resident') as ot_resident,
       orders.phone1 as ot_phone1, orders.phone2 as ot_phone2, orders.address as ot_address,
       json_extract(orders.rest, '$.addressdetail') as ot_addressdetail,
       json_extract(orders.rest, '$.oxygen_start') as oxygen_start,
       json_extract(orders.rest, '$.rental_start') as rental_start,
       json_extract(orders.rest, '$.rental_end') as rental_end,
       json_extract(claim.rest, '$.home_oxygen_number') as home_oxygen_number,
       json_extract(claim.rest, '$.mobile_oxygen_number') as mobile_oxygen_number,
       json_extract(claim.rest, '$.receipt_type') as claim_receipt_type
     from oxygen_devices unit
     left join orders on orders.num = unit.order_id
     left join oxygen_claims claim on claim.num = (select max(num) from oxygen_claims where order_id = orders.num)
     where not ${isSold} and (?1 = ''
       or instr(unit.oxy_number || ' ' || coalesce(unit.oxy_name, '') || ' ' || coalesce(unit.oxy_rental_name, ''), ?1))
     order by unit.num`,
    [search],
  )
  const classes = (client?: Row) => ({
    customer_type: client?.customer_type ?? null,
    sub_type: client?.sub_type ?? null,
  })
  return { data: withClients(records, units, classes) }
}

/**
 * Number 0 and text '0' both mean portable; anything else, even a missing code, means home.
 * `registerUnit` needs the word, as it also goes into the stock item, and turns it back into a
 * code for the unit.
 */
const kindName = (code: unknown) => (String(code) === '0' ? '휴대용' : '가정용')

function register(call: Call): Row {
  const { oxy_number, oxy_name, oxy_rental_type } = call.input
  const number = String(oxy_number ?? '').trim()
  if (!number || !String(oxy_name ?? '').trim()) refuse(400, '관리번호와 제품명은 필수 입력항목입니다.')
  const { unit } = registerUnit(call, { number, name: oxy_name, kind: kindName(oxy_rental_type) })
  if (!unit) refuse(409, '이미 등록된 관리번호입니다.')
  return { message: '산소발생기가 등록되었습니다.' }
}

/** Registers units from the insurer's list and skips known ones. */
function registerMany(call: Call): Row {
  const products: Row[] = call.input.products ?? []
  const counts = { total: products.length, inserted: 0, productInserted: 0, skipped: 0 }
  for (const { productName, productNumber, oxygenType } of products) {
    const number = String(productNumber ?? '').trim()
    const kind = oxygenType === '휴대용' ? oxygenType : '가정용'
    // A row without a number gives an empty text here and counts as skipped, without stopping the
    // rest of the list.
    const added = number && registerUnit(call, { number, name: String(productName ?? '').trim(), kind })
    if (added && added.unit) counts.inserted++
    else counts.skipped++
    // Counted apart from units: a known unit that lacks a stock item gets one. One new number, one
    // such known unit and one blank row give total 3, inserted 1, skipped 2 and productInserted 2,
    // if the new number has no stock item yet.
    if (added && added.item) counts.productInserted++
  }
  return { data: counts, message: `${counts.inserted}대의 산소발생기가 등록되었습니다.` }
}

function find({ records, input }: Call): Row {
  return records.get('oxygen_devices', input.num) ?? refuse(404, '산소발생기를 찾을 수 없습니다.')
}

/** Staff can correct the data of a unit, and release it. */
function change(call: Call): Row {
  const { records } = call
  const unit = find(call)
  const fields = writableFields(call, 'oxygen_devices')
  // A missing or null number keeps the stored one; a blank text does not fall back and is refused
  // below.
  const number = String(fields.oxy_number ?? unit.oxy_number).trim()
  if (!number) refuse(400, '관리번호를 입력해주세요.')
  const owner = unitOf(records, number)
  if (owner && owner.num !== unit.num) refuse(409, `이미 등록된 관리번호입니다. (${number})`)
  // The form sends null for empty fields.
  records.change('oxygen_devices', unit.num, {
    ...fields,
    oxy_number: number,
    oxy_rental_type: fields.oxy_rental_type ?? undefined,
    oxy_rental_name: fields.oxy_rental_name ?? undefined,
  })
  // The record has its new number by now, so the release below must look the unit up by `number`,
  // not by `unit.oxy_number`.
  if (number !== unit.oxy_number) renumberUnit(records, unit.oxy_number, number)
  // `unit` is the row as read before the change. The stored one may already have status 0 and
  // would no longer count as rented.
  if (String(fields.oxy_status) === '0' && isRented(unit)) {
    // Must run before `setUnitState`, while the unit still names its order. For a line of quantity
    // 1 with this one unit, the order holds 1 before and 0 after, so `settle` puts 1 back into
    // stock.
    const settle = trackHoldings(call, unit.order_id)
    setUnitState(records, number, null)
    // Written here because `settle` logs a return only for units that still name the order, and
    // this one no longer does.
    addHistory(call, number, '해제', { customer: unit.oxy_rental_name, rental: unit.rental_id })
    settle({ reason: '산소발생기 해제' })
  }
  return { message: '제품 정보가 수정되었습니다.' }
}

function remove(call: Call): Row {
  removeUnit(call, find(call).oxy_number)
  return { message: '산소발생기가 삭제되었습니다.' }
}

/** History of a unit or a rental; empty if the request contains neither. */
function history({ records, input }: Call): Row {
  const { oxy_number, rental_id } = input
  if (!oxy_number && !rental_id) return { data: [] }
  const where = {
    oxy_number: oxy_number ? { contains: oxy_number } : undefined,
    rental_id: Number(rental_id) || undefined,
  }
  // Some events have a time, others only a day: events of one day stay in the order in which they were stored.
  const dayOf = ({ created_at }: Row) => String(created_at).slice(0, 10)
  // The sort is stable, so within a day the highest `num` stays first: entries 9 and 7 of one day
  // and 8 of the day before come out as 9, 7, 8.
  const entries = records
    .list('oxygen_history', where, { sort: 'num desc' })
    .sort((one, other) => dayOf(other).localeCompare(dayOf(one)))
  // An event of several units is one entry with all their numbers.
  const isOfUnit = (entry: Row) =>
    String(entry.oxy_number)
      .split(/\s*,\s*/)
      .includes(String(oxy_number))
  // The query matches parts of the text, so a search for "A1" also finds "A12"; this filter keeps
  // entries that list exactly "A1".
  return { data: oxy_number ? entries.filter(isOfUnit) : entries }
}

export const unitRoutes: Route[] = [
  { on: 'GET /getOxygenList', run: list },
  { on: 'POST /registerOxygen', run: register },
  { on: 'POST /bulkRegisterOxygen', required: ['products[]'], run: registerMany },
  { on: 'DELETE /deleteOxygen', run: remove },
  {
    on: 'POST /updateOxygenMemo',
    run: (call) => {
      call.records.change('oxygen_devices', find(call).num, { oxy_memo: call.input.memo ?? '' })
    },
  },
  { on: 'POST /updateOxygen', run: change },
  { on: 'GET /getOxygenHistory', run: history },
  { on: 'POST /createOxygenHistory', required: ['oxy_number', 'history_type'], create: 'oxygen_history' },
  { on: 'POST /updateOxygenHistory', update: 'oxygen_history' },
  { on: 'DELETE /deleteOxygenHistory', remove: 'oxygen_history' },
  {
    on: 'GET /getOxygenSchedules',
    list: 'oxygen_schedules',
    matchBy: ['oxy_number'],
    sort: 'start_date desc',
  },
  { on: 'POST /createOxygenSchedule', required: ['oxy_number', 'start_date'], create: 'oxygen_schedules' },
  { on: 'POST /updateOxygenSchedule', update: 'oxygen_schedules' },
  { on: 'DELETE /deleteOxygenSchedule', remove: 'oxygen_schedules' },
  {
    on: 'GET /getOxygenNameByNumber',
    run: ({ records, input }) => {
      const unit = records.first('oxygen_devices', { oxy_number: String(input.oxy_number ?? '') })
      return { data: { oxyName: unit?.oxy_name ?? '' } }
    },
  },
  {
    on: 'GET /getOxygenStatusSummary',
    run: ({ records }) => {
      // `total` gives 0 where `sum` would give null for an empty table. Units with another status,
      // or none, end up in `other`: 10 units with 6 available and 3 rented leave 1.
      const [{ total, available, rented }] = records.query(
        `select count(*) as total, total(oxy_status = '0') as available, total(oxy_status = '1') as rented
         from oxygen_devices unit where not ${isSold}`,
      )
      return { data: { total, available, rented, other: total - available - rented } }
    },
  },
]
