/*
 * Issues virtual accounts to customers, follows them until they are paid, and manages the pool of
 * account numbers. The state of an account lies in two fields of its row: RESULTCD is null while a
 * request is pending, 'D000' once confirmed and another code if refused, and REGDT is set once
 * money has arrived. Creating or recreating leaves a row pending, and the next list that includes
 * it confirms it. Whether a number is free is not stored but worked out from the rows, so adding
 * or deleting a row changes the pool by itself.
 */
import { ACCOUNT_SHEET } from '@bridge/imports/columns'
import {
  dayText,
  digitsOf,
  plainDay,
  readUpload,
  refuse,
  timeText,
  workbookReply,
  type Call,
  type Route,
  type Row,
} from '../engine'
import { clientOf } from '../effects'
import { sendOut } from '../relays/journal'

/** Phone and account numbers are found with and without hyphens. */
const searchText = (search: unknown) => (/^[\d\s-]+$/.test(String(search)) ? digitsOf(search) : search)

function list({ records, sent }: Call): Row {
  // A missing value and '전체' both mean that the field is not filtered.
  const all = (value: unknown) => !value || value === '전체'
  const from = digitsOf(plainDay(sent.sdate)) || undefined
  const to = digitsOf(plainDay(sent.edate)) || undefined
  // Each known status adds its own conditions on RESULTCD and REGDT. '등록실패' adds none here,
  // because a failure is any code other than 'D000'; those rows are picked out by hasFailed at the
  // end.
  const rows = records.list(
    'virtual_accounts',
    {
      PAYMASDT: { from, to },
      PAYITEMNM: all(sent.paymentType) ? undefined : sent.paymentType,
      ...(sent.status === '납부' ? { RESULTCD: 'D000', REGDT: { not: null } } : {}),
      ...(sent.status === '미납' ? { RESULTCD: 'D000', REGDT: null } : {}),
      ...(sent.status === '등록대기' ? { RESULTCD: null } : {}),
    },
    {
      search: { text: searchText(sent.search), in: ['CUSNM', 'MOBILENO', 'RESIDNO', 'VANO'] },
      sort: 'PAYMASDT desc, REGSEQ desc',
    },
  )
  // Simulates the bank: pending requests are confirmed by the next time the list is read.
  for (const { REGSEQ } of rows.filter((row) => row.RESULTCD === null)) {
    records.change('virtual_accounts', REGSEQ, { RESULTCD: 'D000' })
  }
  return { data: sent.status === '등록실패' ? rows.filter(hasFailed) : rows }
}

function numbers({ records }: Call): Row {
  // Maps each number in use to its row. Refused rows are left out, so their numbers become free
  // again, while pending rows keep theirs. If several rows share a number, the last one in the
  // list supplies the customer shown.
  const used = new Map(
    records
      .list('virtual_accounts')
      .filter((row) => !hasFailed(row))
      .map((row) => [row.VANO, row]),
  )
  const accounts = records.list('virtual_account_numbers')
  // Starts from the pool, so a number that appears only in an issued account is not counted on
  // either side.
  const use_list = accounts.flatMap(({ acc }) => {
    const row = used.get(acc)
    return row ? [{ CUSNM: row.CUSNM, MOBILENO: row.MOBILENO, acc }] : []
  })
  const notuse_list = accounts.filter(({ acc }) => !used.has(acc)).map(({ acc }) => ({ acc }))
  return { data: { use_cnt: use_list.length, notuse_cnt: notuse_list.length, use_list, notuse_list } }
}

/**
 * Takes the first free number, or undefined when the pool is used up. Nothing is reserved here:
 * the number counts as used only once a row with it is stored.
 */
const freeNumber = (call: Call): string | undefined => numbers(call).data.notuse_list[0]?.acc

/** A request without a result is still pending. */
const hasFailed = ({ RESULTCD }: Row) => Boolean(RESULTCD) && RESULTCD !== 'D000'

const pendingReply = {
  code: 409,
  success: false,
  message: '이전 요청이 처리 중입니다. 잠시 후 다시 시도해주세요.',
}

/**
 * Checks the input, turns away a repeat of a pending request, chooses a number, stores the row as
 * pending and then texts the customer.
 */
function create(call: Call): Row {
  const { mobile, vano, edate, payitemnm, payamt, remark = '', content1 = '', payreceiptno = '' } = call.sent
  const cusnm = String(call.sent.cusnm ?? '').trim()
  if (!cusnm || !mobile || !payitemnm)
    return { code: 400, success: false, message: '필수 항목을 입력해주세요.' }
  // Written as a negated comparison so that text that is not a number is refused too: NaN >= 500
  // is false, and so is 499 >= 500, while 500 passes.
  if (!(Number(payamt) >= 500))
    return { code: 400, success: false, message: '금액은 500원 이상이어야 합니다.' }
  // The bank has not answered the same request yet.
  const same = {
    CUSNM: cusnm,
    MOBILENO: digitsOf(mobile),
    PAYITEMNM: payitemnm,
    PAYITEMAMT: Number(payamt),
    RESULTCD: null,
  }
  if (call.records.first('virtual_accounts', same)) return pendingReply
  // '신규생성' asks for a new number, as does leaving vano out. Any other value is used as the account
  // number.
  const account = vano && vano !== '신규생성' ? String(vano) : freeNumber(call)
  if (!account) return { code: 400, success: false, message: '사용 가능한 가상계좌가 없습니다.' }
  const today = digitsOf(dayText())
  const client = clientOf(call.records, { name: cusnm, phone: mobile })
  // Spreads the same values that the duplicate check looked for, including RESULTCD null. If the
  // two differed, a repeated request would no longer be recognised.
  const row = call.records.add('virtual_accounts', {
    ...same,
    RESIDNO: client?.digits ?? '',
    CONTENT1: content1,
    VANO: account,
    BNKCD: '011',
    VANOBNKCD: '011',
    RECEIPTNO: payreceiptno,
    txt: remark,
    RCPSTARTDT: today,
    RCPENDDT: digitsOf(plainDay(edate)) || '20991231',
    PAYMASDT: today,
    CREATED_AT: timeText(),
  })
  // TRNO is built from the key, which exists only after the row is added: REGSEQ 42 gives
  // T000000042.
  call.records.change('virtual_accounts', row.REGSEQ, { TRNO: `T${String(row.REGSEQ).padStart(9, '0')}` })
  notifyCustomer(call, row)
  return { message: '가상계좌가 발급되었습니다.' }
}

function notifyCustomer(call: Call, { MOBILENO, CUSNM, VANO, PAYITEMNM, PAYITEMAMT }: Row): void {
  const text = `${PAYITEMNM} ${PAYITEMAMT}원을 농협 ${VANO} 계좌로 입금해주세요.`
  sendOut(call, 'sms', { receiver: MOBILENO, receiver_name: CUSNM, text })
}

/** Finds an account by all values in the request: a customer can have several payments with one account number. */
function findAccount({ records, sent }: Call): Row {
  // The values are brought into the stored form before they are compared: the phone number as
  // digits, the amount as a number, the end date as eight digits.
  const described: Row = {
    CUSNM: sent.cusnm,
    VANO: sent.vano,
    MOBILENO: sent.mobile && digitsOf(sent.mobile),
    PAYITEMNM: sent.payitemnm,
    PAYITEMAMT: sent.payamt && Number(sent.payamt),
    RCPENDDT: digitsOf(plainDay(sent.edate)),
  }
  // Drops what the request left out, so that a missing amount or date does not have to match an
  // empty field.
  const where = Object.fromEntries(Object.entries(described).filter(([, value]) => value))
  // The account number is required: without it the search is skipped and the reply is 404. If
  // several payments still match, the newest one is taken.
  const row = sent.vano && records.first('virtual_accounts', where, { sort: 'REGSEQ desc' })
  return row || refuse(404, '가상계좌를 찾을 수 없습니다.')
}

function resend(call: Call): Row {
  const account = findAccount(call)
  call.records.change('virtual_accounts', account.REGSEQ, { send_count: Number(account.send_count) + 1 })
  notifyCustomer(call, account)
  return { message: '안내 문자가 재발송되었습니다.' }
}

/** Requests a refused account again, with another number if the first one is taken. */
function recreate(call: Call): Row {
  // The state decides the path: a pending account gets the 409 reply, a confirmed one only gets
  // its text again, and a refused one goes back to pending.
  const { records } = call
  const account = findAccount(call)
  if (account.RESULTCD === null) return pendingReply
  if (!hasFailed(account)) return resend(call)
  // The refused account has the same number but does not count as its user. Only another row that
  // is pending or confirmed makes the number taken.
  const isTaken = records.list('virtual_accounts', { VANO: account.VANO }).some((row) => !hasFailed(row))
  const VANO = isTaken ? freeNumber(call) : account.VANO
  if (!VANO) return { code: 400, success: false, message: '사용 가능한 가상계좌가 없습니다.' }
  const waiting = { RESULTCD: null, RESULTMSG: '', send_count: Number(account.send_count) + 1 }
  // The text is built from the changed row, so the customer reads the new number and not the
  // refused one.
  notifyCustomer(call, records.change('virtual_accounts', account.REGSEQ, { VANO, ...waiting })!)
  return { message: '가상계좌가 다시 발급되었습니다.' }
}

function remove({ records, sent }: Call): Row {
  const account = records.get('virtual_accounts', sent.vkey) ?? refuse(404, '가상계좌를 찾을 수 없습니다.')
  // REGDT marks a received payment, and such an account must stay. Otherwise the comments go with
  // the account, matched by its key as text.
  if (account.REGDT)
    return { code: 409, success: false, message: '입금이 완료된 가상계좌는 삭제할 수 없습니다.' }
  records.remove('virtual_accounts', { REGSEQ: account.REGSEQ })
  records.remove('virtual_account_comments', { vkey: String(sent.vkey) })
  return { message: '삭제되었습니다.' }
}

/** Simulates the deposit of a customer. */
function simulateDeposit({ records, sent }: Call): Row {
  // A time such as 2026-03-04 12:00:00 becomes 20260304120000. PAYDAY keeps all of it and REGDT
  // the first eight digits, 20260304.
  const PAYDAY = digitsOf(timeText())
  const paid = records.change('virtual_accounts', sent.vkey, {
    RESULTCD: 'D000',
    REGDT: PAYDAY.slice(0, 8),
    PAYDAY,
  })
  return paid ? { data: paid } : refuse(404, '가상계좌를 찾을 수 없습니다.')
}

function search({ records, sent }: Call): Row {
  const options = {
    search: { text: searchText(sent.search), in: ['CUSNM', 'MOBILENO', 'VANO'] },
    sort: 'REGSEQ desc',
  }
  return { data: records.list('virtual_accounts', {}, options) }
}

function checkMobile({ records, sent }: Call): Row {
  const MOBILENO = digitsOf(sent.mobile)
  if (MOBILENO.length < 10) return { code: 400, success: false, message: '' }
  return { data: records.list('virtual_accounts', { MOBILENO }, { sort: 'REGSEQ desc' }) }
}

function upload(call: Call): Row {
  const { rows } = readUpload(call, ACCOUNT_SHEET)
  // Builds the list of errors and stores the good rows on the way. Each accepted number is added
  // before the next row is checked, so a number that occurs twice in one upload is reported the
  // second time. With three rows of which one repeats, the counts are total 3, success 2 and
  // failed 1.
  const errors = rows.flatMap(({ rowIndex, fields, fault }) => {
    const acc = digitsOf(fields.account)
    const isKnown = !fault && call.records.first('virtual_account_numbers', { acc })
    const error = isKnown ? '이미 등록된 계좌번호입니다.' : fault
    if (!error) call.records.add('virtual_account_numbers', { acc })
    return error ? [{ row: rowIndex, 가상계좌: acc, error }] : []
  })
  return { data: { total: rows.length, success: rows.length - errors.length, failed: errors.length, errors } }
}

/**
 * Turns 20260305 into 2026-03-05. Text of another shape passes unchanged, and null becomes an
 * empty cell.
 */
const dashed = (day: unknown) => String(day ?? '').replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')
const paidAt = (time: unknown) =>
  String(time ?? '').replace(/^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)(\d\d)$/, '$1-$2-$3 $4:$5:$6')
/**
 * Tests failure first, then pending, because REGDT tells paid from unpaid only for a confirmed
 * account.
 */
function stateOf(row: Row): string {
  if (hasFailed(row)) return '등록실패'
  return !row.RESULTCD ? '등록대기' : row.REGDT ? '납부' : '미납'
}

/**
 * Header, width and value stand together in one entry, so adding or moving a column cannot shift
 * one against the others.
 */
const columns: [header: string, width: number, value: (row: Row) => unknown][] = [
  ['등록일', 12, ({ PAYMASDT }) => dashed(PAYMASDT)],
  ['고객명', 14, ({ CUSNM }) => CUSNM],
  ['인정번호', 16, ({ CONTENT1 }) => CONTENT1],
  ['연락처', 16, ({ MOBILENO }) => MOBILENO],
  ['가상계좌번호', 20, ({ VANO }) => VANO],
  ['입금시작일', 12, ({ RCPSTARTDT }) => dashed(RCPSTARTDT)],
  ['입금마감일', 12, ({ RCPENDDT }) => dashed(RCPENDDT)],
  ['항목명', 14, ({ PAYITEMNM }) => PAYITEMNM],
  ['입금금액', 14, ({ PAYITEMAMT }) => Number(PAYITEMAMT) || 0],
  ['입금여부', 12, stateOf],
  ['입금일시', 20, ({ PAYDAY }) => paidAt(PAYDAY)],
  ['발송횟수', 10, ({ send_count }) => send_count],
  ['비고', 30, ({ txt }) => txt],
]

function workbook({ sent }: Call) {
  // The rows come from the request, not from the records, so the sheet holds what the caller sent,
  // in that order.
  return workbookReply('가상계좌.xlsx', {
    name: '가상계좌',
    headers: columns.map(([header]) => header),
    widths: columns.map(([, width]) => width),
    rows: sent.data.map((row: Row) => columns.map(([, , value]) => value(row) ?? '')),
  })
}

function checkAuthor({ records, input, user }: Call): void {
  // Both sides are compared as text, so that an author stored as "7" still matches user number 7.
  const author = records.get('virtual_account_comments', input.id)?.user_id
  if (author && String(author) !== String(user.num)) refuse(403, '작성자만 삭제할 수 있습니다.')
}

const settings = 'reminder_settings'

export const virtualAccountRoutes: Route[] = [
  { on: 'POST /virtualaccount/getlist', run: list },
  { on: 'POST /virtualaccount/getacc', run: numbers },
  { on: 'POST /virtualaccount/create', run: create },
  { on: 'POST /virtualaccount/resend', run: resend },
  { on: 'POST /virtualaccount/resend_and_recreate', run: recreate },
  { on: 'POST /virtualaccount/delete', run: remove },
  { on: 'POST /virtualaccount/simulateDeposit', run: simulateDeposit, for: 'administrators' },
  { on: 'GET /virtualaccount/comments', list: 'virtual_account_comments', matchBy: ['vkey'], sort: 'id' },
  {
    on: 'POST /virtualaccount/comments',
    required: ['vkey', 'txt'],
    create: 'virtual_account_comments',
    only: ['vkey', 'txt', 'user_id', 'user_name'],
    // The author is always the user, whatever the request contains.
    before: ({ input, user }) => void (input.user_id = user.num),
  },
  { on: 'DELETE /virtualaccount/comments/:id', remove: 'virtual_account_comments', before: checkAuthor },
  { on: 'POST /virtualaccount/search_customer', run: search },
  { on: 'POST /virtualaccount/mobile_check', run: checkMobile },
  { on: 'POST /virtualaccount/upload', run: upload },
  {
    on: 'GET /virtualaccount/remind_config',
    // Until settings have been saved, the defaults of the table are returned, for example
    // max_count 7 and send_hour 10.
    run: ({ records }) => ({
      data: records.first(settings, {}) ?? records.tables[settings].defaults,
    }),
  },
  {
    on: 'POST /virtualaccount/remind_config',
    save: settings,
    matchBy: [],
    only: ['enabled', 'exclude_holiday', 'max_count', 'send_hour', 'send_minute'],
    for: 'administrators',
  },
  { on: 'POST /downloadVirtualExcel', required: ['data[]'], run: workbook, for: 'everybody', limit: 32 },
]
