/*
 * Lists, creates, changes and deletes ledger entries through the engine's table routes, with
 * faultOf as the shared check. Single entries pass through validate before they are written;
 * addMany checks a whole list first and then adds it.
 */
import {
  dayText,
  inSnakeCase,
  refuse,
  serialize,
  writableFields,
  type Call,
  type Route,
  type Row,
} from '../engine'

const table = 'ledger_entries'

/** Error text for an entry; "" if it is valid. */
function faultOf(entry: Row): string {
  // The checks run in turn and the first fault is returned, so an entry with several faults
  // reports one.
  if (!['입금', '출금'].includes(entry.type)) return '구분을 선택해주세요.'
  if (!['대기', '완료'].includes(entry.status)) return '상태를 선택해주세요.'
  if (!/^\d{4}-\d\d-\d\d$/.test(entry.paid_at ?? '')) return '날짜를 입력해주세요.'
  // Compares text, which works because the line before has fixed the form YYYY-MM-DD; today itself
  // is allowed.
  if (entry.paid_at > dayText()) return '날짜는 오늘 이후일 수 없습니다.'
  if (!['무통장', 'CMS', '카드', '현금', '기타'].includes(entry.method)) return '결제 방법을 선택해주세요.'
  if (!/^\d{4}-\d\d$/.test(entry.billing_month ?? '')) return '청구월을 입력해주세요.'
  if (!(Number(entry.amount) > 0)) return '금액을 입력해주세요.'
  return String(entry.memo ?? '').length > 200 ? '메모는 200자까지 입력할 수 있습니다.' : ''
}

function validate(call: Call): void {
  const fault = faultOf(call.input)
  if (fault) refuse(400, fault)
}

/** Stores all entries or none. */
function addMany(call: Call): Row {
  // The entries are nested in the input, so each gets its own copy of the call with its names in
  // snake case, as faultOf expects paid_at, not paidAt.
  const entries: Row[] = (call.input.entries ?? []).map((entry: Row) =>
    writableFields({ ...call, input: inSnakeCase(entry) }, table),
  )
  const rowErrors = entries.flatMap((entry, index) => {
    // Valid entries give an empty array, which flatMap drops; line numbers start at 1.
    const fault = faultOf(entry)
    return fault ? `${index + 1}번째 줄: ${fault}` : []
  })
  // Must stay ahead of the first add: one faulty entry then leaves the table untouched.
  if (rowErrors.length) refuse(400, '입력한 내용을 확인해주세요.', { rowErrors })
  const data = entries.map((entry) => serialize(call.records, table, call.records.add(table, entry)))
  return { data, message: `${data.length}건이 등록되었습니다.` }
}

export const ledgerRoutes: Route[] = [
  { on: 'GET /payment/getDeposits', list: table, sort: 'paid_at desc, num desc' },
  { on: 'POST /payment/registerDeposit', create: table, before: validate },
  { on: 'POST /payment/registerDeposits', required: ['entries[]'], run: addMany },
  { on: 'PUT /payment/updateDeposit/:num', update: table, before: validate },
  { on: 'DELETE /payment/deleteDeposit/:num', remove: table },
]
