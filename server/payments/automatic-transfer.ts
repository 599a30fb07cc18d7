/*
 * Keeps automatic-transfer members and their withdrawals in cms_members and cms_withdrawals, and
 * plays the bank's part by moving statuses on when they are read. A member grows in steps:
 * uploadAgreement creates the row, register adds the account with status 0, statusOf turns that
 * into 1, and withdraw then takes orders for days the schedule offers. Changes the bank must hear
 * of go out through sendToBank after the table has been written. When an order is collected,
 * transfersToEnd shows which transfers belong to its patient, and endTransfer repeats the link and
 * pending checks before it ends one.
 */
import { comparePeople, isSamePerson, withoutSpaces } from '@bridge/imports/person'
import { dayText, digitsOf, refuse, type Call, type Route, type Row } from '../engine'
import { sendOut } from '../relays/journal'
import { briefOf } from '../clients/client'
import { clientOf, clientsLike, ordersLike } from '../effects'
import { bankCodes } from './banks'
import { scheduleOf } from './transfer-schedule'

/**
 * The position in the array is the stored status number, so the order must not change: 0 waits for
 * the bank, 1 may be charged, 3 has ended.
 */
const memberStates = ['등록대기', '정상등록', '등록실패', '해지']
/**
 * Also indexed by the stored status: 0 and 3 still wait for a result, while 1, 2 and 4 are final.
 */
const withdrawalStates = ['대기', '출금완료', '실패', '취소중', '취소완료']
/**
 * Digits without dashes, so that it compares as text with withdraw_date.
 */
const today = () => digitsOf(dayText())

/**
 * A member has at most one client, but the answer wraps it in a list; without a client_id, or when
 * the client is gone, the list is empty.
 */
function withClients(call: Call, member: Row): Row {
  const client = member.client_id && call.records.get('clients', member.client_id)
  return {
    ...member,
    bankName: bankCodes[member.bank_cd] ?? '',
    statusText: memberStates[member.status],
    recipients: client ? [briefOf(client)] : [],
  }
}

const sendToBank = (call: Call, member_id: unknown, text: string) =>
  void sendOut(call, 'bank', { receiver: member_id, text, content: call.sent })

/**
 * Passing undefined as id falls back to the memberId of the request, which endMember relies on.
 * Callers use the result without a check because an unknown member ends in a 404 here.
 */
function findMember({ records, sent }: Call, id: unknown = sent.memberId): Row {
  const member = records.first('cms_members', { member_id: String(id ?? '') })
  return member ?? refuse(404, '회원을 찾을 수 없습니다.')
}

function members(call: Call): Row {
  // Status 0 is a real filter, so a plain truthiness test would not do, and Number('') is 0, so an
  // empty field would wrongly ask for waiting members.
  const status =
    call.sent.status === undefined || call.sent.status === '' ? undefined : Number(call.sent.status)
  const rows = call.records.list('cms_members', { status }, { sort: 'id desc' })
  return { data: rows.map((row) => withClients(call, row)) }
}

/**
 * The account holder defaults to the member's own name when accountName is empty.
 */
const accountFields = ({ sent }: Call) => ({
  member_name: sent.memberName,
  hp_no: sent.hpNo,
  email: sent.email,
  bank_cd: sent.bankCd,
  account_no: sent.accountNo,
  account_name: sent.accountName || sent.memberName,
  id_no: sent.idNo,
})

/** Completes a member that has only an agreement. */
function register(call: Call): Row {
  // Needs the row made by uploadAgreement. Having an account_no is what marks a member as
  // registered, and endMember leaves that field in place, so the ID of an ended member is refused
  // here too.
  const { memberId, recipientIds = [] } = call.sent
  if (!/^[\w.-]{1,20}$/.test(memberId ?? ''))
    refuse(400, '회원 ID는 영문, 숫자, ".", "-", "_" 20자 이내입니다.')
  const known = call.records.first('cms_members', { member_id: memberId })
  if (known?.account_no) refuse(409, '이미 등록된 회원 ID입니다.')
  if (!known) refuse(400, '동의서를 먼저 등록해주세요.')
  // Just the first recipient is linked; recipientLink tells the caller how many were requested, so
  // three requested IDs with a known first one give requested 3 and linked 1.
  const client = recipientIds[0] && call.records.get('clients', recipientIds[0])
  call.records.change('cms_members', known.id, {
    ...accountFields(call),
    client_id: client?.id ?? null,
    status: 0,
  })
  sendToBank(call, memberId, '회원 등록')
  const recipientLink = { requested: recipientIds.length, linked: client ? 1 : 0, error: null }
  return { message: '회원이 등록되었습니다.', data: { recipientLink } }
}

/**
 * Builds both modify handlers: false changes the contact fields and leaves the status alone, true
 * also replaces the account, resets the status to 0 and informs the bank. Until statusOf confirms
 * the new account, withdraw refuses the member.
 */
const modify = (withAccount: boolean) => (call: Call) => {
  const { member_name, hp_no, email, ...account } = accountFields(call)
  const contact = { member_name, hp_no, email }
  // The bank checks a new account again.
  const values = withAccount ? { ...contact, ...account, status: 0 } : contact
  const { id, status } = findMember(call)
  // Without this check, an account change would set an ended member back to 0 and so revive it.
  if (status === 3) refuse(409, '해지된 회원은 수정할 수 없습니다.')
  call.records.change('cms_members', id, values)
  if (withAccount) sendToBank(call, call.sent.memberId, '계좌 변경')
  return { message: '회원 정보가 수정되었습니다.' }
}

/**
 * Ending keeps the row and its account and sets status 3. The delete route calls this directly,
 * endTransfer after its own checks; both leave out id, so the memberId of the request counts.
 */
function endMember(call: Call, id?: unknown): void {
  const member = findMember(call, id)
  call.records.change('cms_members', member.id, { status: 3 })
  sendToBank(call, member.member_id, '해지')
}

/** Simulates the bank: a new account is confirmed when its status is read. */
function statusOf(call: Call): Row {
  // Status 0 becomes 1 once an account number is present; a member with just an agreement stays at
  // 0, and other statuses are written back unchanged. The returned memberInfo carries the new
  // status, not the one that was read.
  const ask = (id: string) => {
    const member = findMember(call, id)
    const status = member.status === 0 && member.account_no ? 1 : member.status
    call.records.change('cms_members', member.id, { status })
    return { memberInfo: { ...member, status }, status, statusText: memberStates[status] }
  }
  if (call.sent.memberId) return { data: ask(call.sent.memberId) }
  // Empty parts are dropped, so "M-1,,M-2" asks for two members.
  const ids = String(call.sent.memberIds ?? '')
    .split(',')
    .filter(Boolean)
  const results = ids.map((memberId) => {
    // Looked up before ask, because findMember would refuse the whole request for one unknown ID;
    // here that ID gets its own failed entry and the rest are still answered.
    const known = call.records.first('cms_members', { member_id: memberId })
    return known
      ? { memberId, ok: true, data: ask(memberId), message: '' }
      : { memberId, ok: false, data: null, message: '회원을 찾을 수 없습니다.' }
  })
  return { data: { results, summary: { total: ids.length, failed: results.filter(({ ok }) => !ok).length } } }
}

/**
 * Simulates a report of the bank: the first member has changed accounts, the second has not, and the third needs a
 * check because of a namesake.
 */
function changes({ records, sent }: Call): Row {
  // Without dates the period is today alone; with just a start it is that one day.
  const { searchDt = today(), endDt = searchDt, status } = sent
  // Turns "20260105" into "2026-01-05", which Date.parse reads as midnight UTC, so two days always
  // differ by whole multiples of 86,400,000 ms.
  const day = (text: string) => Date.parse(String(text).replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3'))
  // Both ends count: 20260105 to 20260105 is 1 day, 20260105 to 20260301 is 56.
  const days = Math.round((day(endDt) - day(searchDt)) / 86_400_000) + 1
  // Written as a negated range so that NaN from an unreadable date is refused as well.
  if (!(days >= 1 && days <= 31)) refuse(400, '조회 기간은 최대 31일입니다.')
  const members = records.list(
    'cms_members',
    { status: 1, account_no: { not: '' } },
    { sort: 'id', limit: 3 },
  )
  const rows = members.map((member, index) => {
    // The first account gets the last digit of endDt as its own: 1234567890 with 20260105 becomes
    // 1234567895. Asking again for the same day yields the same number, so the change is applied
    // once.
    const newAccountNo = index ? member.account_no : `${member.account_no.slice(0, -1)}${endDt.slice(-1)}`
    const isNew = newAccountNo !== member.account_no
    // The account is replaced in the table just for status 'C'; the row below still reports the
    // old number because it reads the member fetched earlier.
    if (isNew && status === 'C') records.change('cms_members', member.id, { account_no: newAccountNo })
    // The third member is marked for review before the other cases are looked at. A first member
    // whose number already ends in the right digit counts as skipped.
    const action = index === 2 ? 'review' : isNew && status === 'C' ? 'applied' : 'skipped'
    return {
      searchDt: endDt,
      memberId: member.member_id,
      memberName: member.member_name,
      causeText: '금융결제원',
      oldAccountNo: member.account_no,
      newAccountNo: status === 'C' ? newAccountNo : '',
      action,
      message: action === 'review' ? '같은 이름의 회원이 있어 확인이 필요합니다.' : '',
    }
  })
  // Skipped rows have no count of their own; they are the rest of total.
  const count = (action: string) => rows.filter((row) => row.action === action).length
  const summary = { total: rows.length, applied: count('applied'), needsReview: count('review') }
  return { data: { searchDt, endDt, days, rows, summary } }
}

/**
 * Empty filter fields become undefined, and status is compared with '' so that 0 can still be
 * asked for.
 */
function withdrawals({ records, sent }: Call): Row {
  const rows = records.list(
    'cms_withdrawals',
    {
      withdraw_date: { from: sent.startDate || undefined, to: sent.endDate || undefined },
      status: sent.status === undefined || sent.status === '' ? undefined : Number(sent.status),
    },
    { sort: 'withdraw_date desc, id desc' },
  )
  return { data: rows.map((row) => ({ ...row, statusText: withdrawalStates[row.status] })) }
}

/** Whether the bank still accepts orders for that day. */
const isOpen = (day: string) => scheduleOf(new Date()).withdraw.dates.some(({ date }) => date === day)

/**
 * Checks run before the first write: a confirmed member, an amount above zero and an open day. The
 * amount test is negated so that text which is not a number fails too.
 */
function withdraw(call: Call): Row {
  const { memberId, withdrawDate, reqAmt, accountDesc = '' } = call.sent
  const member = findMember(call)
  if (member.status !== 1) refuse(409, '정상등록된 회원만 출금할 수 있습니다.')
  if (!(Number(reqAmt) > 0)) refuse(400, '출금 금액을 입력해주세요.')
  if (!isOpen(withdrawDate)) {
    refuse(400, '출금할 수 없는 날짜입니다. 출금 가능일을 확인해주세요.')
  }
  const { id } = call.records.add('cms_withdrawals', {
    member_id: memberId,
    member_name: member.member_name,
    withdraw_date: withdrawDate,
    req_amt: Number(reqAmt),
    account_desc: accountDesc,
  })
  // The message number comes from the row's id, so the row must be added first and completed in a
  // second step; id 7 gives "00000007".
  const message_no = String(id).padStart(8, '0')
  call.records.change('cms_withdrawals', id, { message_no })
  sendToBank(call, memberId, `출금 ${reqAmt}원`)
  return { message: '출금이 등록되었습니다.', data: { messageNo: message_no } }
}

/**
 * Both the day and the message number must match; a missing one is searched as empty text.
 */
function findWithdrawal({ records, sent }: Call): Row {
  const withdrawal = records.first('cms_withdrawals', {
    withdraw_date: String(sent.withdrawDate ?? ''),
    message_no: String(sent.messageNo ?? ''),
  })
  return withdrawal ?? refuse(404, '출금 내역을 찾을 수 없습니다.')
}

function withdrawalResult(call: Call): Row {
  const { id, status, withdraw_date } = findWithdrawal(call)
  // A cancellation in progress (3) becomes cancelled (4), and a waiting withdrawal counts as paid
  // once its day is over: one for 20260105 stays 0 on that day and becomes 1 on 20260106. Other
  // statuses stay.
  const next = status === 3 ? 4 : status === 0 && withdraw_date < today() ? 1 : status
  call.records.change('cms_withdrawals', id, { status: next })
  return { data: { status: next, statusText: withdrawalStates[next] } }
}

/**
 * Goes straight from 0 to 4, skipping 3, so countPending stops counting it at once and endTransfer
 * can go ahead.
 */
function cancelWithdrawal(call: Call): Row {
  const { id, status, member_id, withdraw_date } = findWithdrawal(call)
  if (status !== 0) refuse(409, '대기 중인 출금만 취소할 수 있습니다.')
  if (!isOpen(withdraw_date)) refuse(409, '취소할 수 있는 시간이 지났습니다.')
  call.records.change('cms_withdrawals', id, { status: 4 })
  sendToBank(call, member_id, '출금 취소')
  return { message: '출금이 취소되었습니다.' }
}

/**
 * Takes the row out whatever its status and sends no message, unlike cancelWithdrawal, which keeps
 * it with status 4.
 */
function deleteRecord(call: Call): void {
  call.records.remove('cms_withdrawals', { id: findWithdrawal(call).id })
}

function uploadAgreement(call: Call): Row {
  const { memberId, agreetype } = call.sent
  const [file] = call.uploads
  if (!file) refuse(400, '동의서 파일을 선택해주세요.')
  if (!/^[\w.-]{1,20}$/.test(memberId ?? '')) refuse(400, '회원 ID를 확인해주세요.')
  // Updates the member with this ID or creates it, which gives register the row it asks for. Both
  // checks come before this, so a bad request changes nothing.
  call.records.save('cms_members', { member_id: memberId }, { agreement_type: agreetype })
  // Old files must go before the new one is stored; the other way round, the new one would be
  // removed with them.
  call.files.removeAll('cms agreement', memberId)
  call.files.store(file, { kind: 'cms agreement', owner: memberId })
  return { message: '동의서가 등록되었습니다.' }
}

/** Number of withdrawals without a result. */
const countPending = ({ records }: Call, member: Row): number =>
  records.count('cms_withdrawals', { member_id: member.member_id, status: [0, 3] })

/** Members linked to any client card of the order's patient, and members of clients who could be the patient. */
function payersOf({ records }: Call, order: Row): { sure: Row[]; uncertain: Row[] } {
  const payers = (clients: Row[]) =>
    records.list('cms_members', { client_id: clients.map((client) => client.id) }, { sort: 'id' })
  const clients = clientsLike(records, order)
  const known = clientOf(records, order)
  // Without a known client for the order nothing can be sure, and candidates not ruled out by
  // comparePeople land in uncertain.
  const cards = known ? clients.filter((client) => isSamePerson(known, client)) : []
  const others = clients.filter(
    (client) => !cards.includes(client) && comparePeople(order, client) !== 'different',
  )
  // Members whose client was deleted still pay.
  const unlinked = records
    .list('cms_members', { client_id: null }, { sort: 'id' })
    .filter(({ member_name }) => withoutSpaces(member_name) === withoutSpaces(order.name))
  return { sure: payers(cards), uncertain: [...payers(others), ...unlinked] }
}

/** Automatic transfers to end when an order is collected. */
function transfersToEnd(call: Call): Row {
  const { records, input } = call
  const order = records.get('orders', input.order_id) ?? refuse(404, '주문을 찾을 수 없습니다.')
  // Rentals still running: rental_status 0, not cancelled and not deleted.
  const running = { rental_id: { not: null }, rental_status: 0, is_canceled: 0, deleted_at: null }
  // The order itself is left out by num, and the similar orders are narrowed to those surely of
  // the same person.
  const others = ordersLike(records, order, { ...running, num: { not: order.num } }).filter((other) =>
    isSamePerson(order, other),
  )
  // The recipient's name is taken from the order, while its id is the client linked to the member.
  const shown = (member: Row) => ({
    memberId: member.member_id,
    memberName: member.member_name,
    recipient: { id: member.client_id, name: order.name },
    pendingWithdrawals: countPending(call, member),
    otherActiveOrders: others.map(({ num, orderdate, product_names }) => ({ num, orderdate, product_names })),
  })
  const { sure, uncertain } = payersOf(call, order)
  // Ended members are split off from the sure ones into terminated, but dropped from the uncertain
  // ones, of which just the name is given.
  const hasEnded = (member: Row) => member.status === 3
  return {
    data: {
      members: sure.filter((member) => !hasEnded(member)).map(shown),
      uncertain: uncertain
        .filter((member) => !hasEnded(member))
        .map((member) => ({ name: member.member_name })),
      terminated: sure.filter(hasEnded).map(shown),
    },
  }
}

function endTransfer(call: Call): Row {
  const order = call.records.get('orders', call.input.order_id) ?? refuse(404, '주문을 찾을 수 없습니다.')
  const member = findMember(call)
  // Uncertain members are refused as well, so a mere namesake's transfer can't be ended through
  // this order.
  if (!payersOf(call, order).sure.some(({ id }) => id === member.id)) {
    refuse(409, '이 주문서의 환자에게 연결된 자동이체가 아닙니다.')
  }
  const pendingWithdrawals = countPending(call, member)
  if (pendingWithdrawals) {
    // The code and count let the caller tell this 409 from the one for a wrong patient.
    const more = { code: 'PENDING_WITHDRAWAL', pendingWithdrawals }
    refuse(409, '결과를 기다리는 출금이 있어 해지할 수 없습니다.', more)
  }
  endMember(call)
  return { message: '자동이체가 해지되었습니다.' }
}

export const automaticTransferRoutes: Route[] = [
  { on: 'GET /thebill/getCmsMembers', run: members },
  { on: 'POST /thebill/registerMember', required: ['memberId', 'recipientIds[]?'], run: register },
  { on: 'POST /thebill/modifyMemberInfo', run: modify(false) },
  { on: 'POST /thebill/modifyMember', run: modify(true) },
  { on: 'DELETE /thebill/deleteMember', run: (call) => void endMember(call) },
  { on: 'GET /thebill/getMemberStatus', run: statusOf },
  { on: 'GET /thebill/getMemberChanges', run: changes },
  {
    on: 'GET /thebill/memberRecipients',
    // Holds one client or none, as withClients builds it.
    run: (call) => ({ data: withClients(call, findMember(call)).recipients }),
  },
  {
    on: 'PUT /thebill/memberRecipients',
    run: (call) => {
      // Null and undefined differ here: null means no recipient was given and unlinks the member,
      // undefined means the given client does not exist. An unlinked member can still turn up in
      // payersOf by its name.
      const client = call.sent.recipientId ? call.records.get('clients', call.sent.recipientId) : null
      if (client === undefined) refuse(404, '고객을 찾을 수 없습니다.')
      call.records.change('cms_members', findMember(call).id, { client_id: client?.id ?? null })
    },
  },
  { on: 'GET /thebill/getBankCodes', answer: { data: bankCodes } },
  { on: 'GET /thebill/getScheduleInfo', run: () => ({ data: scheduleOf(new Date()) }) },
  {
    on: 'GET /thebill/getAgreementForm',
    // A member without a form gets null as data, not a 404.
    run: ({ records, sent }) => ({
      data: records.first('cms_agreements', { member_id: String(sent.memberId ?? '') }) ?? null,
    }),
  },
  {
    on: 'POST /thebill/saveAgreementForm',
    required: ['memberId'],
    save: 'cms_agreements',
    matchBy: ['member_id'],
  },
  { on: 'POST /thebill/uploadAgreement', run: uploadAgreement },
  { on: 'GET /thebill/getCmsWithdrawals', run: withdrawals },
  { on: 'POST /thebill/registerWithdrawal', run: withdraw },
  { on: 'GET /thebill/getWithdrawalResult', run: withdrawalResult },
  { on: 'DELETE /thebill/deleteWithdrawal', run: cancelWithdrawal },
  { on: 'DELETE /thebill/deleteWithdrawalRecord', run: deleteRecord },
  { on: 'GET /thebill/returnTermination', run: transfersToEnd },
  { on: 'POST /thebill/returnTermination', run: endTransfer },
]
