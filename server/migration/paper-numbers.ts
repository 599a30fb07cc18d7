import { type Call, type Route, type Row } from '../engine'
import { digitsOf } from '../clients/tables'

/** Claims that are still being worked on, oldest first. */
const openClaims = ({ records }: Call) =>
  records.list('oxygen_claims').filter((claim) => claim.status && claim.status !== '청구완료')

const isFree = (claim: Row, slot: string) => !String(claim[slot] ?? '').trim()

/** The higher rents are those of three eligibilities, and an amount alone cannot tell them apart. */
const isOrdinary = (type: unknown) => ['', '일반', '산소'].includes(String(type ?? ''))

const holds = (claim: Row, day: unknown) =>
  ['home', 'mobile'].some((side) => {
    const [start, end] = [claim[`${side}_start_date`], claim[`${side}_end_date`]]
    return start && end && day && start <= String(day) && String(day) <= end
  })

interface Outcome {
  status: 'matched' | 'skipped' | 'notFound'
  reason: string
  claim?: Row
}

/** Writes the numbers of one row into a claim: that whose days hold the paper's, else the oldest with the slots free. */
function store(call: Call, claims: Row[], papers: { slot: string; fields: Row }[], day: unknown): Outcome {
  if (!claims.length) return { status: 'notFound', reason: '청구대기 이력이 없습니다.' }
  const open = claims.filter((claim) => papers.every(({ slot }) => isFree(claim, slot)))
  const claim = open.find((claim) => holds(claim, day)) ?? open[0]
  if (!claim) return { status: 'skipped', reason: '이미 등록된 승인번호가 있습니다.', claim: claims[0] }
  const fields = Object.assign({}, ...papers.map(({ fields }) => fields))
  // The rows that follow see what this one has filled.
  Object.assign(claim, call.records.change('oxygen_claims', claim.num, fields))
  return { status: 'matched', reason: '', claim }
}

/** Number, day and amount of a paper in its slot; the second one of each kind has a 2 behind its names. */
const paper = (
  kind: 'tax_invoice' | 'cash_receipt',
  second: boolean,
  number: unknown,
  day: unknown,
  amount: unknown,
) => {
  const end = second ? '2' : ''
  return {
    slot: `${kind}${end}`,
    fields: {
      [`${kind}${end}`]: String(number ?? ''),
      [`${kind}_date${end}`]: day ?? null,
      [`${kind}_amount${end}`]: String(amount ?? ''),
    },
  }
}

function matchInvoice(call: Call, claims: Row[], row: Row): Outcome {
  const birth = digitsOf(row.registrationNumber).slice(0, 6)
  const isTheirs = (claim: Row) =>
    String(claim.name ?? '').trim() === String(row.recipientName ?? '').trim() &&
    (birth.length < 6 || claim.digits.startsWith(birth)) &&
    (!row.subType || isOrdinary(claim.patient_type) === isOrdinary(row.subType))
  const theirs = claims.filter(isTheirs)
  const { taxInvoiceNumber: number, taxInvoiceDate: day, supplyAmount: amount, homeData, mobileData } = row
  if (row.isMerged && homeData && mobileData) {
    const papers = [homeData, mobileData].map((part, index) =>
      paper('tax_invoice', index > 0, part.taxInvoiceNumber, part.taxInvoiceDate, part.supplyAmount),
    )
    const both = theirs.filter((claim) => claim.home_end_date && claim.mobile_end_date)
    const outcome = store(call, both, papers, homeData.taxInvoiceDate)
    return { ...outcome, reason: outcome.reason || '세금계산서①②에 저장했습니다.' }
  }
  if (!number) return { status: 'notFound', reason: '승인번호가 없습니다.' }
  const slots = row.category === '가정용' ? [false] : row.category === '휴대용' ? [true] : [false, true]
  const side = slots.length > 1 ? '' : slots[0] ? 'mobile_end_date' : 'home_end_date'
  const fitting = theirs.filter((claim) => !side || claim[side])
  let outcome = store(call, [], [], day)
  for (const second of slots) {
    outcome = store(call, fitting, [paper('tax_invoice', second, number, day, amount)], day)
    if (outcome.status !== 'skipped') {
      return { ...outcome, reason: outcome.reason || `세금계산서${second ? '②' : '①'}에 저장했습니다.` }
    }
  }
  return outcome
}

/** Receipts know their customer by six digits of birth or a phone. Where these fit several people, nobody gets the number. */
function matchReceipt(call: Call, claims: Row[], row: Row): Outcome {
  const { approvalNumber, transactionDate: day, totalAmount, birth6, phone, slotNumber } = row
  const isTheirs = (claim: Row) =>
    phone ? digitsOf(claim.phone) === phone : birth6?.length === 6 && claim.digits.startsWith(birth6)
  const theirs = claims.filter(isTheirs)
  if (!approvalNumber) return { status: 'notFound', reason: '승인번호가 없습니다.' }
  if (new Set(theirs.map((claim) => claim.digits || claim.name)).size > 1) {
    return {
      status: 'notFound',
      reason: '같은 번호의 수진자가 여러 명입니다. 청구 정보에서 직접 입력해주세요.',
    }
  }
  const second = Number(slotNumber) === 2
  const outcome = store(call, theirs, [paper('cash_receipt', second, approvalNumber, day, totalAmount)], day)
  return { ...outcome, reason: outcome.reason || `현금영수증${second ? '②' : '①'}에 저장했습니다.` }
}

/** Takes numbers of papers that were issued elsewhere into the open claims and says what became of every row. */
const match = (list: string, matchRow: (call: Call, claims: Row[], row: Row) => Outcome) => (call: Call) => {
  const rows: Row[] = call.sent[list] ?? []
  const claims = openClaims(call)
  const details = rows.map((row) => {
    const { status, reason, claim } = matchRow(call, claims, row)
    return {
      status,
      reason,
      category: row.category ?? null,
      claimStatus: claim?.status ?? null,
      name: claim?.name ?? row.recipientName ?? '',
      birth6: row.birth6 ?? null,
      registrationNumber: row.registrationNumber ?? row.issuanceMethod ?? '',
    }
  })
  const count = (status: Outcome['status']) => details.filter((detail) => detail.status === status).length
  const counts = { matched: count('matched'), skipped: count('skipped'), notFound: count('notFound') }
  return { data: { total: rows.length, ...counts, details } }
}

export const paperNumberRoutes: Route[] = [
  {
    on: 'POST /matchTaxInvoiceData',
    needs: ['taxInvoiceRows[]'],
    run: match('taxInvoiceRows', matchInvoice),
  },
  {
    on: 'POST /matchCashReceiptData',
    needs: ['cashReceiptRows[]'],
    run: match('cashReceiptRows', matchReceipt),
  },
]
