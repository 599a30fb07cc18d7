/*
 * Produces the money side of the demo: what customers pay for their orders, what the insurer
 * transfers for finished claims, the monthly expenses, a handwritten ledger and direct debits.
 * Customer payments go through the app's requests, and a transfer to a virtual account is put into
 * the diary to happen some days later. The bank log is built afterwards from claims that are
 * already finished, sorted by day so that a running balance can be kept. Assistance claims get a
 * reference to their deposit once it is old enough.
 */
import type { Row } from '../engine'
import { orderKind } from '../effects'
import { digitsOf } from '../clients/tables'
import { ask, workingTime, type Company } from './company'
import { dayAfter } from './diary'

/** What the customer pays: of goods that the insurer helps to pay for only their share. */
function shareOf(order: Row, eligibility: string): number {
  const kind = orderKind(order)
  // Oxygen costs the customer nothing here, while ordinary goods and rentals are paid in full.
  if (kind === 'oxygen' || kind === 'normal' || kind === 'rental')
    return kind === 'oxygen' ? 0 : order.total_amount
  // For other kinds, 일반 customers pay a tenth, so 105,000 leaves 10,500; anyone else pays nothing.
  return eligibility === '일반' ? Math.round(order.total_amount * 0.1) : 0
}

/** The customer pays on the day of the order, or through an account made for them within some days. */
export function notePayment(company: Company, order: Row, eligibility: string): void {
  const { scope, chance, diary } = company
  const { records } = scope
  const amount = shareOf(order, eligibility)
  // Shares under 500, including zero, leave no payment record, and neither does one in five of the
  // others.
  if (amount < 500 || chance.isTrue(0.2)) return
  const payment = {
    orderId: order.num,
    paymentType: order.payment,
    paymentDate: order.orderdate,
    paymentAmount: amount,
  }
  // An account is only made for customers with a phone number. All others are settled on the spot,
  // with 93 in 100 marked as paid.
  if (order.payment !== '가상계좌' || !order.phone1) {
    ask(company, 'POST /savePaymentHistory', {
      ...payment,
      paymentStatus: chance.isTrue(0.93) ? '납부' : '미납',
    })
    return
  }
  const request = {
    cusnm: order.name,
    mobile: order.phone1,
    payamt: amount,
    vano: '신규생성',
    edate: dayAfter(order.orderdate, 14),
  }
  const { success } = ask(company, 'POST /virtualaccount/create', { ...request, payitemnm: '본인부담금' })
  // If the account was refused, the order is left without a payment record.
  if (success === false) return
  // The account just made is the one with the highest REGSEQ, so no other may be created between
  // the request and this line.
  const [account] = records.list('virtual_accounts', {}, { sort: 'REGSEQ desc', limit: 1 })
  const memo = `가상계좌: ${account.VANO} (농협은행)`
  ask(company, 'POST /savePaymentHistory', { ...payment, paymentStatus: '대기', memo })
  // The payment has to be saved before this, because the later change of status needs its id.
  const { id } = records.first('order_payments', { order_id: order.num })!
  // About one in eight never pays, so the payment stays at 대기.
  if (chance.isTrue(0.12)) return
  // The deposit falls one to six days after the order, well within the 14 days for which the
  // account is open. It comes first, and then the payment is marked as paid.
  diary.note(`${dayAfter(order.orderdate, chance.between(1, 6))} ${workingTime(chance)}`, () => {
    ask(company, 'POST /virtualaccount/simulateDeposit', { vkey: account.REGSEQ })
    ask(company, 'POST /updatePaymentStatus/:id', { id, paymentStatus: '납부' })
  })
}

/** What the insurer pays for a finished claim, on which day and under which text. */
interface Deposit {
  day: string
  amount: number
  remark: string
  /**
   * Set for assistance claims alone; without it, a deposit is never matched with a claim.
   */
  claim?: Row
}

/**
 * Missing or unreadable amounts count as 0, so one such claim can't turn the running balance into
 * NaN.
 */
const amountOf = (value: unknown) => Number(value) || 0

function insurerDeposits({ scope }: Company): Deposit[] {
  const { records } = scope
  const done = { status: '청구완료' }
  const birth = (claim: Row) => digitsOf(claim.number).slice(0, 6)
  return [
    ...records.list('oxygen_claims', done).map((claim) => {
      // The home period decides the day if there is one, and the mobile period only stands in for
      // it.
      const end = claim.home_end_date ?? claim.mobile_end_date
      return {
        day: dayAfter(end, 15),
        amount: amountOf(claim.tax_invoice_amount),
        remark: `요양비${birth(claim)}`,
      }
    }),
    ...records.list('diabetes_claims', done).map((claim) => {
      const remark = `요양비${birth(claim)}`
      return { day: dayAfter(claim.purchase_date, 19), amount: amountOf(claim.tax_invoice_amount), remark }
    }),
    ...records.list('assistance_claims', done).map((claim) => {
      const remark = `보조기기${birth(claim)}`
      return { day: dayAfter(claim.purchase_date, 24), amount: amountOf(claim.claim_amount), remark, claim }
    }),
  ]
}

/**
 * Text, amount and day of the month. Days up to 28 occur in every month, so a later one would be
 * skipped in February.
 */
const expenses: [string, number, number][] = [
  ['숨결메디칼', 2_800_000, 8],
  ['도담케어', 3_600_000, 12],
  ['한들의료기', 2_100_000, 18],
  ['사무실 임대료', 1_650_000, 25],
  ['급여 이체', 9_800_000, 10],
]

/** The company's account over the year: the insurer's payments, and what goes out every month. */
export function addBankLog(company: Company): void {
  const { scope, chance, diary } = company
  const { records } = scope
  const account = records.first('bank_accounts', {})
  if (!account) return
  // Claims whose payment would fall after today have no deposit yet.
  const rows: (Deposit & { out?: number })[] = insurerDeposits(company).filter(
    ({ day }) => day <= diary.today,
  )
  // Goes through 365 days, ending with today, and adds an expense on each day whose number
  // matches.
  for (let days = 364; days >= 0; days--) {
    const day = dayAfter(diary.today, -days)
    for (const [remark, out, date] of expenses)
      if (Number(day.slice(8)) === date) rows.push({ day, amount: 0, remark, out })
  }
  // The rows are sorted before the loop because each one stores the balance after it; in another
  // order the balances would not follow the days.
  let balance = 48_000_000
  for (const { day, amount, remark, claim, out = 0 } of rows.sort((one, other) =>
    one.day < other.day ? -1 : 1,
  )) {
    balance += amount - out
    // Everything but digits is removed, so day and time become one number, and six more digits
    // make the reference.
    const time = `${day} ${workingTime(chance)}`.replace(/\D/g, '')
    const TransRefKey = `${time}${chance.digits(6)}`
    // One comes in short, one not at all.
    const isOdd = claim && chance.isTrue(0.06)
    records.add('bank_transactions', {
      ...{ BankAccountNum: account.account_no, TransDT: time, TransRefKey },
      ...{
        Deposit: String(isOdd ? amount - 10_000 : amount),
        Withdraw: String(out),
        Balance: String(balance),
      },
      ...{
        TransType: out ? '출금' : '입금',
        TransOffice: out ? '인터넷뱅킹' : '타행이체',
        TransRemark1: remark,
        Memo: '',
      },
    })
    // Older deposits have been matched with their claims already, the latest wait for it.
    if (claim && !isOdd && day < dayAfter(diary.today, -60)) {
      // The claim keeps the reference of the bank row, which is what ties the two together.
      const deposit = { deposit_date: day, deposit_amount: amount, deposit_ref_key: TransRefKey }
      records.change('assistance_claims', claim.num, deposit)
    }
  }
}

/** The ledger that staff write by hand. */
export function addLedger(company: Company): void {
  const { chance, diary, scope } = company
  for (let index = 0; index < 60; index++) {
    const paid_at = dayAfter(diary.today, -chance.between(0, 180))
    const isIn = chance.isTrue(0.65)
    // Only entries of the last ten days can still be at 대기, and older ones are complete. The month
    // billed lies up to 25 days before the payment, so it may be the month before.
    scope.records.add('ledger_entries', {
      type: isIn ? '입금' : '출금',
      status: paid_at > dayAfter(diary.today, -10) && chance.isTrue(0.4) ? '대기' : '완료',
      ...{ paid_at, billing_month: dayAfter(paid_at, -chance.between(0, 25)).slice(0, 7) },
      method: chance.of({ 무통장: 40, CMS: 25, 카드: 15, 현금: 12, 기타: 8 }),
      amount: chance.between(12, 900) * 1000,
      memo: isIn
        ? chance.pick(['대여료', '본인부담금', '요양원 정산', ''])
        : chance.pick(['소모품 구입', '택배비', '차량 유지비', '수리비']),
    })
  }
}

/** Clients whose monthly rent is drawn from their account. */
export function addTransfers(company: Company): void {
  const { scope, chance, customers, diary } = company
  const { records } = scope
  // Takes at most 16 care customers, and only those with a phone number.
  const payers = customers.filter(({ need, client }) => need === 'care' && client.phone1).slice(0, 16)
  for (const [index, { client }] of payers.entries()) {
    const member_id = `M${String(index + 1).padStart(4, '0')}`
    const member = records.add('cms_members', {
      ...{ member_id, member_name: client.name, client_id: client.id, hp_no: client.phone1 },
      ...{
        bank_cd: '011',
        account_no: `000${chance.digits(8)}`,
        account_name: client.name,
        id_no: digitsOf(client.number).slice(0, 6),
      },
      status: index === 3 ? 2 : index === 7 ? 3 : index > 13 ? 0 : 1,
    })
    // The position sets the status: numbers 3 and 7 and those from 14 on differ from 1. With 16
    // members, 12 go on to have withdrawals.
    if (member.status !== 1) continue
    for (let month = 3; month >= 0; month--) {
      // Goes back in steps of 30 days, keeps the year and month of the day it reaches and sets the
      // 15th, without dashes.
      const withdraw_date = dayAfter(`${dayAfter(diary.today, -30 * month).slice(0, 7)}-15`, 0).replaceAll(
        '-',
        '',
      )
      // Both sides are without dashes, so they compare as text. A withdrawal due today isn't past
      // yet and gets status 0.
      const isPast = withdraw_date < diary.today.replaceAll('-', '')
      const { id } = records.add('cms_withdrawals', {
        ...{
          member_id,
          member_name: client.name,
          withdraw_date,
          req_amt: chance.pick([22_000, 30_000, 52_000, 63_000]),
        },
        ...{ account_desc: '대여료', status: isPast ? (chance.isTrue(0.06) ? 2 : 1) : 0 },
      })
      // The message number is made from the id, which is known only once the row is added: id 7
      // gives 00000007.
      records.change('cms_withdrawals', id, { message_no: String(id).padStart(8, '0') })
    }
  }
}
