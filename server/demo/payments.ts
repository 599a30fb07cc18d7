/*
 * Records how a customer pays for an order. shareOf works out the amount, and addPayments then
 * saves it at once, spreads it over instalments on the timeline, or hands it to payThroughAccount.
 * There the bank's answer, the reminders and the deposit are queued, and they act on the account
 * and the payment created at the start.
 */
import type { Row } from '../engine'
import { orderKind } from '../effects'
import { ask, workingTime, type Company } from './company'
import type { Customer } from './clients'
import { dayAfter } from './days'
import { diabetesShare } from './diabetes-claims'

/** The amount that the customer pays: only their share if the insurer pays the rest. */
function shareOf(company: Company, order: Row, eligibility: string): number {
  const kind = orderKind(order)
  if (kind === 'oxygen') return 0
  if (kind === 'diabetes') return diabetesShare(company, order, eligibility)
  // The claim must exist by now; without one the customer is charged the full total of the order.
  const claim = company.scope.records.first('assistance_claims', { order_id: order.num })
  return claim ? Number(claim.personal_amount) : order.total_amount
}

/** Result codes and messages of accounts that the bank refuses. */
const refusals = [
  ['E104', '휴대폰 번호 형식 오류'],
  ['E211', '이미 사용 중인 가상계좌'],
]

/** Adds payments: on the day of the order, by instalments, or through a virtual account. */
export function addPayments(company: Company, order: Row, { client }: Customer): void {
  const { random, timeline } = company
  const amount = shareOf(company, order, client.sub_type)
  if (amount < 500) return
  // An account order without a phone number goes on below and is saved like the other payment
  // types.
  if (order.payment === '가상계좌' && order.phone1) return payThroughAccount(company, order, amount)
  const save = (
    paymentDate: string,
    paymentAmount: number,
    paymentStatus: string,
    memo: string | null = null,
  ) =>
    ask(company, 'POST /savePaymentHistory', {
      orderId: order.num,
      paymentType: order.payment === '기타' ? '현금' : order.payment,
      paymentDate,
      paymentAmount,
      paymentStatus,
      memo,
    })
  const day: string = order.orderdate
  const state = random.weighted({ 납부: 74, 미납: 6, 대기: 4, 분할: 8, 없음: 8 })
  if (state === '없음') return
  // Instalments need at least 100,000; a smaller amount drawn for them is saved as paid in one
  // sum.
  if (state !== '분할' || amount < 100_000) {
    save(day, amount, state === '분할' ? '납부' : state, state === '미납' ? '월말에 입금하기로 함' : null)
    return
  }
  const count = random.between(3, 5)
  // Parts are rounded down to thousands and the first takes the rest: 250,000 in three gives
  // 84,000 first and then 83,000 twice, so the sum stays exact.
  const part = Math.floor(amount / count / 1000) * 1000
  for (let index = 0; index < count; index++) {
    const due = dayAfter(day, index * 30)
    const value = index ? part : amount - part * (count - 1)
    timeline.schedule(`${due} ${workingTime(random)}`, () => {
      // True when the following instalment would fall after today. Such an instalment is saved as
      // waiting or unpaid, but the first one counts as paid in any case.
      const isLast = dayAfter(due, 30) > timeline.today
      save(
        due,
        value,
        isLast && index ? random.pick(['대기', '미납']) : '납부',
        `${count}회 분할 중 ${index + 1}회`,
      )
    })
  }
}

/** Most customers pay within some days, some only after reminders or never. The bank refuses some accounts. */
function payThroughAccount(company: Company, order: Row, amount: number): void {
  const { scope, random, timeline } = company
  const { records } = scope
  const day: string = order.orderdate
  const { success } = ask(company, 'POST /virtualaccount/create', {
    cusnm: order.name,
    mobile: order.phone1,
    payamt: amount,
    vano: '신규생성',
    edate: dayAfter(day, 10),
    payitemnm: orderKind(order) === 'normal' || orderKind(order) === 'rental' ? '비급여' : '본인부담금',
    remark: order.product_names?.split(',')[0] ?? '',
    content1: order.number,
    payreceiptno: random.isTrue(0.5) ? order.phone1 : '',
  })
  if (success === false) return
  // The newest row is taken to be the account just created, so nothing may create another one in
  // between.
  const [{ REGSEQ: vkey, VANO }] = records.list('virtual_accounts', {}, { sort: 'REGSEQ desc', limit: 1 })
  ask(company, 'POST /savePaymentHistory', {
    orderId: order.num,
    paymentType: '가상계좌',
    paymentDate: day,
    paymentAmount: amount,
    paymentStatus: '대기',
    memo: `가상계좌: ${VANO} (농협은행)`,
  })
  const { id } = records.first('order_payments', { order_id: order.num })!
  const pays = dayAfter(day, random.between(1, 8))
  const end = random.weighted({ paid: 76, waits: 16, failed: 8 })
  timeline.schedule(`${dayAfter(day, 1)} 08:00:00`, () => {
    const [RESULTCD, RESULTMSG] = end === 'failed' ? random.pick(refusals) : ['D000', '']
    records.change('virtual_accounts', vkey, { RESULTCD, RESULTMSG })
  })
  // A refused account gets no reminders, and its payment is left at 대기.
  if (end === 'failed') return
  // With a deposit on day 4, reminders go out on days 1 to 3; a deposit on day 1 gets none.
  // Without a deposit they run through day 5.
  for (
    let sent = dayAfter(day, 1);
    sent < (end === 'paid' ? pays : dayAfter(day, 6));
    sent = dayAfter(sent, 1)
  ) {
    timeline.schedule(`${sent} 10:00:00`, () => {
      ask(company, 'POST /virtualaccount/resend', { vano: VANO, cusnm: order.name })
    })
  }
  if (end === 'paid') {
    timeline.schedule(`${pays} ${workingTime(random)}`, () => {
      ask(company, 'POST /virtualaccount/simulateDeposit', { vkey })
      ask(company, 'POST /updatePaymentStatus/:id', { id, paymentStatus: '납부' })
    })
  } else {
    timeline.schedule(`${dayAfter(day, 4)} 11:20:00`, () => {
      const txt = random.pick([
        '문자 못 받으셨다고 하여 재발송',
        '자녀가 주말에 입금하기로 함',
        '금액 문의, 안내 완료',
      ])
      const author = { user_id: 'staff', user_name: random.pick(company.staff) }
      ask(company, 'POST /virtualaccount/comments', { vkey: String(vkey), txt, ...author })
      ask(company, 'POST /updatePaymentStatus/:id', { id, paymentStatus: '미납' })
    })
  }
}
