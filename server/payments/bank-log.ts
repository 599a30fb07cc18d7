/*
 * Answers the bank-log screens from stored rows: transactions and card approvals by page, memos on
 * them, bank accounts, and the company's connection to the service. rowsOfPeriod does the
 * filtering and paging for both logs, and saveMemo builds both memo handlers. The connection is a
 * single service_connections row, written by link and read by info and contacts.
 */
import { digitsOf, refuse, type Call, type Route, type Row } from '../engine'
import { pageUrl } from '../relays/pages'

/**
 * May be undefined before link has run; info answers that with a 404, contacts with an empty list.
 */
const connection = (call: Call) => call.records.first('service_connections', { apiType: 'barobill' })

/**
 * Accepts either spelling of the ID field. Just one account is reported, and accountInfo stays
 * undefined when there is none.
 */
function info(call: Call): Row {
  const service = connection(call)
  if (!service) refuse(404, '바로빌에 등록되지 않은 업체입니다.')
  const account = call.records.first('bank_accounts', {})
  return {
    data: {
      barobillInfo: { bill_id: service.barobillId || service.barobillID },
      accountInfo: account && {
        account_no: account.account_no,
        start_dt: account.start_dt,
        end_dt: account.end_dt,
      },
    },
  }
}

/** One page of rows between two days ("YYYYMMDD"), and the number of pages. */
function rowsOfPeriod(
  { records, sent }: Call,
  table: string,
  time: string,
  where: Row,
): { rows: Row[]; pages: number } {
  // Missing, zero or unreadable input gives 100, and a negative size is raised to 1, so the
  // division and offset below stay valid.
  const size = Math.max(Number(sent.countPerPage) || 100, 1)
  const page = Math.max(Number(sent.currentPage) || 1, 1)
  // The end day is extended to its last second; otherwise "20260105093000" would sort after
  // "20260105" and that day's rows would be lost. The start needs no time, as the bare day sorts
  // before its times.
  const period = { from: sent.startDate || undefined, to: sent.endDate ? `${sent.endDate}235959` : undefined }
  // Shared by the list and the count, so the number of pages fits the rows shown.
  const all = { ...where, [time]: period }
  const rows = records.list(table, all, {
    sort: `${time} ${Number(sent.orderDirection) === 1 ? 'asc' : 'desc'}`,
    limit: size,
    offset: (page - 1) * size,
  })
  // Rounds up: 201 rows at 100 a page make 3 pages. No rows still make 1.
  return { rows, pages: Math.max(1, Math.ceil(records.count(table, all) / size)) }
}

function bankLog(call: Call): Row {
  const { rows, pages } = rowsOfPeriod(call, 'bank_transactions', 'TransDT', {
    BankAccountNum: call.sent.bankAccountNum || undefined,
  })
  // The rows appear at two depths of the answer, and maxPageNum just at the inner one; keep both
  // when changing the shape.
  return { data: { transactions: rows, data: { transactions: rows, maxPageNum: pages } } }
}

function cardLog(call: Call): Row {
  // The app does not know the card numbers: an unknown number returns all cards.
  const known = call.records.first('card_approvals', { CardNumber: String(call.sent.cardNum ?? '') })
  // The lookup above ignores the period, so a known card without approvals in these days gives an
  // empty list, not the approvals of all cards.
  const { rows, pages } = rowsOfPeriod(call, 'card_approvals', 'UseDate', { CardNumber: known?.CardNumber })
  return { data: { approvals: rows, data: { approvals: rows, maxPageNum: pages } } }
}

/**
 * Field is the column that identifies the row and given the name of its value in the request. An
 * absent memo is stored as empty text, which clears the old one.
 */
const saveMemo = (table: string, field: string, given: string) => (call: Call) => {
  const row = call.records.first(table, { [field]: call.sent[given] ?? '' })
  if (!row) refuse(404, '거래 내역을 찾을 수 없습니다.')
  call.records.change(table, row.id, { Memo: call.sent.memo ?? '' })
  return { message: '메모가 저장되었습니다.' }
}

/** The bank-log service knows only the company's own number. */
const isOwnNumber = (call: Call) =>
  digitsOf(call.sent.checkCorpNum ?? call.sent.corpNum) ===
  digitsOf(call.allRecords.get('companies', call.company)?.bnum)

/**
 * Another company's number, or no connection yet, gives an empty list with count 0 instead of an
 * error.
 */
function contacts(call: Call): Row {
  const service = connection(call)
  const known = isOwnNumber(call) && service
  const list = known
    ? [
        {
          ID: service.barobillID || service.barobillId,
          ContactName: service.barobillMemberName,
          TEL: service.barobillTEL,
          Email: service.barobillEmail,
        },
      ]
    : []
  return { contacts: list, count: list.length }
}

function link(call: Call): Row {
  const { billId, businessNo, companyNm, ceoNm, companyType, industry, address, tel, memberName, email } =
    call.sent
  // Saved under apiType, so linking again overwrites the same row. The ID goes into both spellings
  // because readers try one and then the other.
  call.records.save(
    'service_connections',
    { apiType: 'barobill' },
    {
      barobillId: billId,
      barobillID: billId,
      barobillCorpNum: businessNo,
      barobillCorpName: companyNm,
      barobillCEOName: ceoNm,
      barobillBizType: industry,
      barobillBizClass: companyType,
      barobillAddr1: address,
      barobillTEL: tel,
      barobillMemberName: memberName,
      barobillEmail: email,
    },
  )
  return { message: '연결되었습니다.' }
}

function addAccount({ records, sent }: Call): Row {
  // Reduced to digits before the duplicate check, so "110-123" and "110123" count as the same
  // account.
  const account_no = digitsOf(sent.bankAccountNum)
  if (!account_no || !sent.bank) refuse(400, '은행과 계좌번호를 입력해주세요.')
  if (records.first('bank_accounts', { account_no })) refuse(409, '이미 등록된 계좌입니다.')
  // Bank passwords are not stored.
  records.add('bank_accounts', { account_no, bank_nm: sent.bank, start_dt: null, end_dt: null })
  return { message: '계좌가 등록되었습니다.' }
}

const listPage = (call: Call) => ({ data: { url: pageUrl(call, 'documents') } })

export const bankLogRoutes: Route[] = [
  { on: 'GET /barobill/getBarobillInfo', run: info },
  { on: 'GET /barobill/getBarobillAccounts', list: 'bank_accounts' },
  { on: 'POST /barobill/GetPeriodBankAccountTransLog', run: bankLog },
  { on: 'POST /barobill/GetPeriodCardApprovalLog', run: cardLog },
  {
    on: 'POST /barobill/RegistBankAccountLogMemo',
    run: saveMemo('bank_transactions', 'TransRefKey', 'transRefKey'),
  },
  { on: 'POST /barobill/RegistCardLogMemo', run: saveMemo('card_approvals', 'ApprovalNumber', 'useKey') },
  { on: 'GET /barobill/GetBankAccountManagementURL', run: listPage },
  { on: 'GET /barobill/GetCardManagementURL', run: listPage },
  { on: 'POST /barobill/RegistCorp', answer: { message: '가입되었습니다.' }, for: 'administrators' },
  {
    on: 'POST /barobill/CheckCorpIsMember',
    // A foreign number is a normal answer with isMember false, not a refusal.
    run: (call) => {
      const isMember = isOwnNumber(call)
      return { isMember, message: isMember ? '가입된 회원사입니다.' : '가입되지 않은 사업자번호입니다.' }
    },
  },
  { on: 'POST /barobill/GetCorpMemberContacts', run: contacts },
  { on: 'POST /barobill/saveBarobillConnection', run: link, for: 'administrators' },
  {
    on: 'POST /barobill/AddUserToCorp',
    answer: { message: '계정이 추가되었습니다.' },
    for: 'administrators',
  },
  { on: 'POST /barobill/RegistBankAccountEx', run: addAccount, for: 'administrators' },
]
