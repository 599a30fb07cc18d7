/*
 * Creates members for automatic transfer, the agreement of each and their monthly withdrawals.
 * `addTransfers` pairs a fixed list of states with customers, so `company.customers` has to be
 * filled before it is called. Each new member row is passed to `addAgreement`, and only registered
 * and ended members go on to `addWithdrawals`. All of them write to the records in
 * `company.scope`, and the random choices come from `company.random`, so a changed order of draws
 * changes the data.
 */
import { digitsOf, type Row } from '../engine'
import type { Company } from './company'
import { bankCodes } from '../payments/banks'
import { dayAfter, endOfMonth, monthsOn, workday } from './days'

/** States of the members: 0 waiting, 1 registered, 2 refused, 3 ended. */
const memberStates = [1, 1, 0, 1, 2, 1, 1, 3, 1, 1, 1, 1, 0, 1, 1, 3, 1, 1, 2, 1, 1, 1]
/**
 * Each code has to be a key of `bankCodes`, where `addAgreement` looks up the bank's name.
 */
const banks = ['011', '004', '088', '020']

/** Adds clients who pay their rent by automatic transfer, and a member with only an agreement. */
export function addTransfers(company: Company): void {
  const { scope, random, customers } = company
  const { records } = scope
  records.add('cms_members', { member_id: 'M0100', agreement_type: '4' })
  const payers = customers.filter(({ need, client }) => need === 'care' && client.phone1)
  for (const [index, status] of memberStates.entries()) {
    const client = payers[index]?.client
    // With fewer payers than states, the remaining states are left out.
    if (!client) return
    // `id_no` has six digits, as in 320101 for 1932-01-01. The fallback date is an argument, so a
    // random number is drawn even if the client's own number is used.
    const member = records.add('cms_members', {
      member_id: `M${String(index + 1).padStart(4, '0')}`,
      member_name: client.name,
      client_id: client.id,
      hp_no: client.phone1,
      bank_cd: random.pick(banks),
      account_no: `000${random.digits(8)}`,
      account_name: client.name,
      id_no: inventBirth(client, dayAfter('1932-01-01', random.between(0, 8700))),
      email: '',
      agreement_type: '1',
      status,
    })
    addAgreement(company, member)
    if (status === 1 || status === 3) addWithdrawals(company, member, index)
  }
}

/** Care certificate numbers contain no birth date. */
const inventBirth = ({ number }: Row, otherwise: string) =>
  /^\d/.test(number) ? digitsOf(number).slice(0, 6) : digitsOf(otherwise).slice(2)

/**
 * Adds a withdrawal for each month, on a workday around the 15th. Members who have ended have only older ones. The
 * latest can be completed, failed, being cancelled, cancelled or pending.
 */
function addWithdrawals(
  { scope, random, timeline }: Company,
  { member_id, member_name, status }: Row,
  index: number,
) {
  const { records } = scope
  const req_amt = random.pick([22_000, 30_000, 52_000, 63_000])
  // The 15th of the current month, whatever day today is; the other months are counted from it.
  const now = `${timeline.today.slice(0, 7)}-15`
  const draw = (day: string, state: number) => {
    const fields = {
      member_id,
      member_name,
      withdraw_date: digitsOf(day),
      req_amt,
      account_desc: '대여료',
      status: state,
    }
    const { id } = records.add('cms_withdrawals', fields)
    // The message number is made from the id, which exists only after the row is added: id 42
    // gives 00000042.
    records.change('cms_withdrawals', id, { message_no: String(id).padStart(8, '0') })
  }
  // Runs from five months ago towards the present, so older withdrawals get their rows first. It
  // stops at last month, or two months ago for members who have ended.
  for (let month = 5; month >= (status === 3 ? 2 : 1); month--) {
    draw(workday(monthsOn(now, -month)), random.isTrue(0.06) ? 2 : 1)
  }
  if (status === 3) return
  const next = workday(dayAfter(timeline.today, 2 + (index % 3)))
  const isOver = workday(now) < timeline.today
  // If this month's day is over, index 8 gets a withdrawal in state 2 and index 5 one in state 1.
  // Index 9 is divisible by three and odd, so it gets the coming one, in state 3. An even index
  // gets a coming one only if that falls in the next month.
  if (isOver && index % 3) draw(workday(now), index % 4 ? 1 : 2)
  else if (index % 2 || endOfMonth(timeline.today) < next)
    draw(next, index % 8 === 1 ? 3 : index % 8 === 5 ? 4 : 0)
}

/** Adds the form with which a customer agrees to the transfer. */
function addAgreement({ scope, timeline }: Company, member: Row): void {
  const firm = scope.allRecords.get('companies', scope.company)!
  // The agreement starts in the month of the oldest withdrawal and is dated the 2nd, ahead of the
  // first withdrawal around the 15th.
  const [start_year, start_month] = monthsOn(timeline.today, -5).split('-')
  scope.records.add('cms_agreements', {
    member_id: member.member_id,
    apply_type: '신규',
    org_name: firm.name,
    org_ceo_name: firm.ceo_name,
    org_address: firm.address,
    org_business_no: firm.bnum,
    transfer_reason: '복지용구 대여료',
    org_bank_desc: firm.name,
    payment_amount: '',
    payer_no: member.member_id,
    payment_method: '계좌',
    start_year,
    start_month,
    withdraw_day: '15',
    applicant_name: member.member_name,
    holder_relation: '본인',
    applicant_phone: '',
    applicant_mobile: member.hp_no,
    holder_name: member.account_name,
    holder_birth: member.id_no,
    bank_name: bankCodes[member.bank_cd],
    holder_business_no: '',
    account_no: member.account_no,
    holder_phone: member.hp_no,
    privacy_agree: true,
    third_party_agree: true,
    apply_date: `${start_year}-${start_month}-02`,
    sign_applicant: member.member_name,
    sign_holder: member.account_name,
  })
}
