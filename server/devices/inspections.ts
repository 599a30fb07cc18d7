/*
 * Keeps the inspection lists: targets that fall due again after a visit cycle, one sheet for each
 * target, and separate retrieval inspections. Targets are read with the present data of their
 * order laid over the stored columns. Target and sheet are tied by `target_num`: opening a sheet
 * creates it when none exists, a cycle saved on the sheet is copied to the target, and deleting a
 * target removes its sheets too. Most routes only name a table and a hook, and the functions here
 * supply the steps that differ.
 */
import { dayText, monthsLater, plainDay, refuse, type Call, type Route, type Row } from '../engine'

/** Adds those `targets` that are not listed yet. */
export const addTargets =
  (table: string, knownBy: string[]) =>
  ({ records, input }: Call): Row => {
    // Anything that is not an array counts as an empty list, and the reply is then `affectedRows:
    // 0`.
    const targets: Row[] = Array.isArray(input.targets) ? input.targets : []
    let affectedRows = 0
    for (const { num: _, companykey: __, ...target } of targets) {
      // A field that the request leaves out is looked up as null, not as undefined.
      const same = Object.fromEntries(knownBy.map((name) => [name, target[name] ?? null]))
      // The lookup runs again for each target, after the earlier ones were added, so a target that
      // occurs twice in one request is added once.
      if (records.first(table, same)) continue
      records.add(table, target)
      affectedRows++
    }
    return { affectedRows }
  }

/** Current data of a `target`'s order: patients move, and rentals are extended. */
export const currentData = `iif(orders.num is null, '{}', json_object(
  'address', trim(coalesce(orders.address, '') || ' ' || coalesce(json_extract(orders.rest, '$.addressdetail'), '')),
  'rental_start', coalesce(json_extract(orders.rest, '$.rental_start'), json_extract(orders.rest, '$.oxygen_start')),
  'rental_end', coalesce(json_extract(orders.rest, '$.rental_end'), orders.oxygen_end))) as now`
/**
 * Keys in `now` win over stored columns of the same name, even when their value is null. A target
 * without an order has '{}' there and keeps what is stored.
 */
export const withCurrentData = ({ now, ...target }: Row): Row => ({ ...target, ...JSON.parse(now) })

/** Excludes scrapped units, and patients who have returned theirs. */
function targets({ records }: Call): Row {
  // Targets without an order stay in the list through the first condition. The others need a
  // holder: the same order, or another order with the same name and digits, as when a patient has
  // a new one. A unit that no order holds gives null in both comparisons, which drops the row.
  const rows = records.query(
    `select target.*, ${currentData} from inspection_targets target
     left join orders on orders.num = target.order_id
     left join oxygen_devices unit on unit.oxy_number = target.oxy_number
     left join orders holder on holder.num = unit.order_id
     where orders.num is null or holder.num = orders.num or (holder.name, holder.digits) = (orders.name, orders.digits)
     order by target.num`,
  )
  return { data: rows.map(withCurrentData) }
}

/** A cycle that is changed on the sheet also changes in the list. */
function updateCycle({ records }: Call, { target_num, visit_cycle }: Row): void {
  // A sheet saved without a cycle leaves the target's cycle as it is.
  if (visit_cycle) records.change('inspection_targets', target_num, { visit_cycle })
}

/**
 * Months for each cycle label. A label that is not listed gives undefined, and `setStatus` then
 * stores the status without a new date.
 */
const cycles: Record<string, number> = { '1개월': 1, '2개월': 2, '3개월': 3, '6개월': 6, '1년': 12 }

/** A finished inspection is due again after its visit cycle. */
function setStatus({ records, input }: Call): Row {
  const target = records.get('inspection_targets', input.num)
  if (!target) refuse(404, '점검 대상을 찾을 수 없습니다.')
  const day = plainDay(target.replace_date)
  const months = cycles[target.visit_cycle]
  // Without a readable date or a known cycle there is nothing to count from, so even '완료' is
  // stored as a plain status.
  if (input.status !== '완료' || !day || !months) {
    records.change('inspection_targets', target.num, { status: input.status })
    return { message: '상태가 변경되었습니다.' }
  }
  // The next date counts from the planned date, not from today: 10 January with '3개월' becomes 10
  // April, however late the visit was. The status goes back to '대기', so '완료' is not stored in this
  // case.
  const next = { replace_date: monthsLater(day, months), status: '대기' }
  records.change('inspection_targets', target.num, next)
  return {
    message: '점검이 완료되었습니다.',
    newReplaceDate: next.replace_date,
    newStatus: next.status,
  }
}

/**
 * Finds the sheet of a target or creates an empty one, so repeated calls return the same number.
 * The target is checked first, which keeps sheets from being created for unknown targets.
 */
function sheetOf({ records, input }: Call): Row {
  const target_num = Number(input.target_num)
  const target = records.get('inspection_targets', target_num)
  if (!target) refuse(404, '점검 대상을 찾을 수 없습니다.')
  const sheet = records.first('inspection_sheets', { target_num })
  return { sheetNum: (sheet ?? records.add('inspection_sheets', { target_num, rows: [] })).num }
}

/** One row for each visit, with the fields of the sheet. A sheet without visits is one row without a date. */
function sheetRows({ records, input }: Call): Row {
  const { rows = [], ...head } =
    records.get('inspection_sheets', input.sheet_num) ?? refuse(404, '점검표를 찾을 수 없습니다.')
  // Fields of a visit override those of the sheet, except `num`, which is set last so that each
  // row still points to its sheet. Two visits give two rows with the same `num`.
  return { data: rows.length ? rows.map((row: Row) => ({ ...head, ...row, num: head.num })) : [head] }
}

/**
 * Replaces any return date in the request with the day of the latest '회수' entry for this barcode.
 * `dayText()` fills in when there is no such entry.
 */
function setReturnDate({ records, input }: Call): void {
  const last = records.first(
    'oxygen_history',
    { oxy_number: String(input.product_barcode ?? ''), history_type: '회수' },
    { sort: 'created_at desc' },
  )
  input.return_date = plainDay(last?.created_at) ?? dayText()
}

export const inspectionRoutes: Route[] = [
  { on: 'GET /getInspectionList', run: targets },
  {
    on: 'POST /addInspectionTargets',
    required: ['targets[]'],
    run: addTargets('inspection_targets', ['oxy_number', 'inspection_type', 'patient_name']),
  },
  {
    on: 'PUT /updateInspectionReplaceDate',
    run: ({ records, input }) =>
      void records.change('inspection_targets', input.num, { replace_date: input.replace_date }),
  },
  { on: 'PUT /updateInspectionStatus', run: setStatus },
  {
    on: 'DELETE /deleteInspectionTarget/:num',
    remove: 'inspection_targets',
    after: ({ records }, { num }) => void records.remove('inspection_sheets', { target_num: num }),
  },
  { on: 'GET /findOrCreateInspectionSheet/:targetNum', run: sheetOf },
  { on: 'GET /getInspectionSheetDetail/:sheetNum', run: sheetRows },
  {
    on: 'PUT /updateInspectionSheet',
    required: ['rows[]?'],
    update: 'inspection_sheets',
    after: updateCycle,
  },
  {
    on: 'GET /getRetrievalInspections',
    list: 'retrieval_inspections',
    matchBy: ['product_barcode'],
    sort: 'num',
  },
  {
    on: 'POST /createRetrievalInspection',
    required: ['product_barcode'],
    create: 'retrieval_inspections',
    before: setReturnDate,
  },
  { on: 'PUT /updateRetrievalInspection', update: 'retrieval_inspections' },
  { on: 'DELETE /deleteRetrievalInspection', remove: 'retrieval_inspections' },
]
