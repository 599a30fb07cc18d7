/*
 * Fills the money side of a demo company: bank transactions of two accounts, card payments and
 * manual ledger entries. For the main account, three functions turn claims, customer payments and
 * fixed expenses into movements, which `addBankLog` sorts, gives a time of day and books with a
 * running balance. It also writes the deposit back to older device claims, so orders, payments and
 * claims have to exist before it runs.
 */
import { digitsOf, type Row } from '../engine'
import { workingTime, type Company } from './company'
import { dayAfter, workday } from './days'

interface Movement {
  day: string
  /** Negative for payments by the company. */
  amount: number
  remark: string
  office: string
  /** The claim that the insurer pays. */
  claim?: Row
}

/**
 * Missing or unreadable amounts become 0, and `addBankLog` drops movements of 0.
 */
const won = (value: unknown) => Number(value) || 0
const insurer = '국민건강보험'

/** Payments of the insurer for finished claims, each with the patient's birth date. */
function insurerPayments({ scope }: Company): Movement[] {
  const { records } = scope
  const remark = (number: unknown, word = '요양비') => `${word}${digitsOf(number).slice(0, 6)}`
  // A payment due at a weekend arrives on Monday: Saturday 2026-10-10 becomes 2026-10-12.
  const pay = (day: string, amount: number, text: string, claim?: Row) => {
    return { day: workday(day), amount, remark: text, office: insurer, claim }
  }
  // Each unit and each purchase is paid separately.
  const paid = records
    .list('insurer_rows', { tab: ['oxygen', 'diabetes'] })
    .filter((row) => row.claim_status === '지급처리')
  // Only payments for devices carry their `claim`, which is what later lets `addBankLog` shorten,
  // drop or match them.
  return [
    ...paid.map((row) => pay(row.payment_date, won(row.amount), remark(row.patient_number))),
    ...records
      .list('assistance_claims', { status: '청구완료' })
      .map((claim) =>
        pay(
          dayAfter(claim.claim_completed_date, 4),
          won(claim.claim_amount),
          remark(claim.number, '보조기기'),
          claim,
        ),
      ),
  ]
}

/** Payments of customers, which contain only a name: namesakes are possible. */
function customerPayments({ scope }: Company): Movement[] {
  // Card payments are left out here. Transfers and virtual accounts get different offices, and
  // only transfers can receive a memo later.
  const { records } = scope
  return records
    .list('order_payments', { payment_status: '납부' })
    .filter(({ payment_type }) => payment_type !== '카드')
    .map(({ order_id, payment_type, payment_date, payment_amount }) => ({
      day: payment_date,
      amount: payment_amount,
      remark: records.get('orders', order_id)!.name,
      office: payment_type === '가상계좌' ? '가상계좌' : '타행이체',
    }))
}

/** Monthly expenses: payee, amount, day of the month. */
const expenses: [string, number, number][] = [
  ['숨결메디칼', 1_140_000, 8],
  ['급여 이체', 4_260_000, 10],
  ['도담케어', 1_380_000, 12],
  ['한들의료기', 920_000, 18],
  ['통신요금', 187_000, 21],
  ['사무실 임대료', 850_000, 25],
]

/**
 * Goes back 365 days from today and books an expense wherever the day of the month fits. The dates
 * end at 25, so no month is too short for one.
 */
function regularExpenses({ timeline }: Company): Movement[] {
  return Array.from({ length: 365 }, (_, days) => dayAfter(timeline.today, -days)).flatMap((day) =>
    expenses
      .filter(([, , date]) => date === Number(day.slice(8)))
      .map(([remark, amount]) => ({ day, amount: -amount, remark, office: '인터넷뱅킹' })),
  )
}

/** Adds the transactions of the company's account over a year. */
export function addBankLog(company: Company): void {
  const { scope, random, timeline } = company
  const { records } = scope
  const account = records.first('bank_accounts', {})
  if (!account) return
  // Movements after today are dropped. The order by day matters below, where `paid` counts the
  // recent device payments one by one.
  const movements = [insurerPayments, customerPayments, regularExpenses]
    .flatMap((listOf) => listOf(company))
    .filter(({ day, amount }) => day <= timeline.today && amount)
    .sort((one, other) => (one.day < other.day ? -1 : Number(one.day > other.day)))
  const recent = dayAfter(timeline.today, -60)
  let paid = 0
  const rows = movements.flatMap(({ day, amount, remark, office, claim }) => {
    // Of four recent payments for devices, one is too low and one is missing.
    const lately = claim && day >= recent ? ++paid % 4 : 0
    // The remainder runs 1, 2, 3, 0: the first payment is 25,000 too low, the second is missing,
    // the third and fourth arrive in full.
    if (lately === 2) return []
    const value = lately === 1 ? amount - 25_000 : amount
    const time = `${day} ${day === timeline.today ? '09:00:00' : workingTime(random)}`.replace(/\D/g, '')
    const TransRefKey = `${time}${random.digits(6)}`
    // Older payments are already matched with their claims, recent ones are not.
    if (claim && day < recent) {
      // The claim and the transaction share this key, which links the two. The amount equals the
      // booked value, because payments before `recent` are never shortened.
      const deposit = { deposit_date: day, deposit_amount: amount, deposit_ref_key: TransRefKey }
      records.change('assistance_claims', claim.num, deposit)
    }
    const Memo = office === '타행이체' && random.isTrue(0.2) ? '보호자 이름으로 입금, 확인함' : ''
    return [{ time, value, remark, office, TransRefKey, Memo }]
  })
  // Times within a day are random, so the rows need a second sort before the balances can be added
  // up.
  rows.sort((one, other) => (one.time < other.time ? -1 : Number(one.time > other.time)))
  // The first balance is high enough that the account is never overdrawn.
  let sum = 0
  // The lowest running sum decides the start. For values of -1,000,000, 400,000 and -2,000,000 the
  // sums are -1,000,000, -600,000 and -2,600,000, so the account starts at 28,600,000 and never
  // falls below 26,000,000.
  let balance = 26_000_000 - Math.min(0, ...rows.map(({ value }) => (sum += value)))
  for (const { time, value, remark, office, TransRefKey, Memo } of rows) {
    balance += value
    records.add('bank_transactions', {
      BankAccountNum: account.account_no,
      TransDT: time,
      TransRefKey,
      Balance: String(balance),
      Deposit: String(Math.max(value, 0)),
      Withdraw: String(Math.max(-value, 0)),
      TransType: value < 0 ? '출금' : '입금',
      TransOffice: office,
      TransRemark1: remark,
      Memo,
    })
  }
}

/** Adds a second account that pays the card bills, with money transferred the day before. */
export function addCardAccount({ scope, timeline }: Company): void {
  const { records } = scope
  const account_no = '94000100123456'
  records.add('bank_accounts', { account_no, bank_nm: '국민은행', start_dt: null, end_dt: null })
  let balance = 2_000_000
  // The oldest day comes first because the balance builds up. If the period begins on a 14th, that
  // withdrawal has no transfer before it; the highest possible bill is 1,402,000, which the
  // opening 2,000,000 covers.
  for (let days = 360; days >= 0; days--) {
    const day = dayAfter(timeline.today, -days)
    const date = Number(day.slice(8))
    if (date !== 13 && date !== 14) continue
    // Depends on the month alone, so the transfer on the 13th equals the bill on the 14th: in
    // October 10 % 7 is 3, which gives 1,291,000.
    const bill = 1_180_000 + 37_000 * (Number(day.slice(5, 7)) % 7)
    const isIn = date === 13
    balance += isIn ? bill : -bill
    const time = `${day} 0${isIn ? 9 : 8}:30:00`.replace(/\D/g, '')
    records.add('bank_transactions', {
      BankAccountNum: account_no,
      TransDT: time,
      TransRefKey: `${time}000001`,
      Balance: String(balance),
      Deposit: String(isIn ? bill : 0),
      Withdraw: String(isIn ? 0 : bill),
      TransType: isIn ? '입금' : '출금',
      TransOffice: isIn ? '인터넷뱅킹' : '자동이체',
      TransRemark1: isIn ? '자금 이체' : '법인카드 대금',
      Memo: '',
    })
  }
}

/**
 * Name, then the lowest and the highest amount in thousands of won.
 */
const merchants: [string, number, number][] = [
  ['한빛주유소', 45, 95],
  ['하이패스 자동충전', 50, 50],
  ['가온정비공업사', 80, 420],
  ['다담문구', 8, 60],
  ['새들식당', 24, 110],
  ['클라우드 저장공간', 22, 22],
  ['로켓택배 후불정산', 150, 480],
]

/** Adds payments with company cards, some of them refunded. */
export function addCardLog({ scope, random, timeline }: Company): void {
  const cards = ['5310-****-****-1107', '9440-****-****-2218']
  for (let days = 180; days >= 0; days--) {
    const day = dayAfter(timeline.today, -days)
    // Today always gets a payment, earlier days in about six of ten cases.
    if (days && !random.isTrue(0.6)) continue
    const [MerchantName, from, to] = random.pick(merchants)
    const isRefund = random.isTrue(0.05)
    const amount = random.between(from, to) * 1000
    scope.records.add('card_approvals', {
      CardNumber: random.pick(cards),
      ApprovalNumber: random.digits(8),
      MerchantName,
      UseDate: `${day} ${days ? workingTime(random) : '00:10:00'}`.replace(/\D/g, ''),
      UseAmount: String(amount),
      InstallmentMonths: amount > 300_000 ? '3' : '',
      CardType: '법인',
      TransactionType: isRefund ? 'refund' : 'purchase',
      Memo: '',
    })
  }
}

/** Adds manual ledger entries. */
export function addLedger({ random, timeline, scope }: Company): void {
  for (let index = 0; index < 80; index++) {
    // The exponent draws the entries towards today: a draw of 0.5 becomes about 0.33 and thus 59
    // days ago instead of 90.
    const paid_at = dayAfter(timeline.today, -Math.floor(180 * random.next() ** 1.6))
    const isIn = random.isTrue(0.65)
    scope.records.add('ledger_entries', {
      type: isIn ? '입금' : '출금',
      status: paid_at > dayAfter(timeline.today, -10) && random.isTrue(0.4) ? '대기' : '완료',
      paid_at,
      billing_month: dayAfter(paid_at, -random.between(0, 25)).slice(0, 7),
      method: random.weighted({ 무통장: 40, CMS: 25, 카드: 15, 현금: 12, 기타: 8 }),
      amount: random.between(12, 900) * 1000,
      memo: isIn
        ? random.pick(['대여료', '본인부담금', '요양원 정산', ''])
        : random.pick(['소모품 구입', '택배비', '차량 유지비', '수리비']),
    })
  }
}
