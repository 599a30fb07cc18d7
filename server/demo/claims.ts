/*
 * Adds the insurance claims that belong to demo orders and puts each at the stage it would have
 * reached by today. Stage, amounts and completion date follow from the order's day and total, and
 * later stages bring an invoice or a receipt that is kept on the claim. `showClaimStages` works in
 * the other direction: it reads the claims of three tables and writes one display status to each
 * order that has a claim, so it has to run after they were added.
 */
import { timeText, type Row } from '../engine'
import { digitsOf } from '../clients/tables'
import type { Customer } from './clients'
import type { Company } from './company'
import { dayAfter, daysBetween } from './days'
import { issueInvoice, issueReceipt, keepOnClaim } from './issued-papers'
import { attachPurchasePapers } from './papers'

/** Stages in the order in which a claim goes through them, and how many days after its period it gets there. */
const generalStages: [number, string][] = [
  [15, '청구완료'],
  [9, '청구등록'],
  [6, '위임내역등록'],
  [1, '환자등록'],
]

/**
 * The list runs from the last stage to the first, so the first match is the furthest one. Ten days
 * after `claimable` a claim stands at 청구등록; the 4 % that lag by 14 days count as -4 and stay at
 * 청구정보저장.
 */
function stageOf(company: Company, claimable: string): string {
  const days = daysBetween(claimable, company.diary.today) - (company.chance.isTrue(0.04) ? 14 : 0)
  return generalStages.find(([after]) => days >= after)?.[1] ?? '청구정보저장'
}

const patientOf = ({ client }: Customer): Row => ({
  name: client.name,
  number: digitsOf(client.number),
  phone: client.phone1,
})

/** A claim for every order of consumables, over the days for which they were prescribed. */
export function noteDiabetesClaim(company: Company, customer: Customer, order: Row): void {
  const { scope, chance } = company
  const info: Row = order.diabetes_claim_info
  const day = order.orderdate
  // The wait of 3 days and the 15 days of the last stage give the 18 days of
  // `claim_completed_date`, which therefore never lies in the future.
  const status = stageOf(company, dayAfter(day, 3))
  const isInvoiced = status === '청구완료' || status === '청구등록'
  const isGeneral = customer.client.sub_type === '일반'
  const total = order.total_amount
  const claim = scope.records.add('diabetes_claims', {
    ...{ order_id: order.num, ...patientOf(customer), status },
    diabetes_date: info.prescriptionDate,
    diabetes_type: info.diabetesType,
    insulin_type: info.insulinType,
    disease_code: info.diseaseCode,
    disease_name: info.diabetesType === '제1형당뇨' ? '1형 당뇨병' : '2형 당뇨병',
    doctor_number: info.doctorLicense,
    specialist_number: info.specialistLicense,
    ...{ blood_count: info.bloodSugarCount, insulin_count: info.insulinInjectionCount },
    ...{ purchase_date: day, use_start_date: day, payment_days: info.paymentDays },
    continuous_glucose: info.useCGM ? 1 : 0,
    claim_completed_date: status === '청구완료' ? dayAfter(day, 18) : null,
    cgm_lot: info.useCGM ? `LOT${chance.digits(6)}` : '',
  })
  if (day >= company.keepsPapersSince) attachPurchasePapers(company, order, claim)
  if (!isInvoiced) return
  const name = '당뇨소모성재료'
  // For the type 일반 the invoice covers 90 %: of 80,000, it names 72,000 and the receipt 8,000. For
  // the others the invoice covers everything and there is no receipt.
  const amount = isGeneral ? Math.round(total * 0.9) : total
  keepOnClaim(company, 'diabetes', claim, issueInvoice(company, customer, day, [{ name, amount }]))
  if (!isGeneral) return
  keepOnClaim(company, 'diabetes', claim, issueReceipt(company, customer, Math.round(total * 0.1), name))
}

/** Claims for devices know three stages only. */
export function noteAssistiveClaim(
  company: Company,
  customer: Customer,
  order: Row,
  device: AssistiveDevice,
): void {
  const { chance, scope } = company
  const day = order.orderdate
  const waited = daysBetween(day, company.diary.today)
  // Both limits are exclusive: 청구완료 starts on day 26, 청구등록 on day 9.
  const status = waited > 25 ? '청구완료' : waited > 8 ? '청구등록' : '청구정보저장'
  const paid = order.total_amount
  // The share is taken from the lower of ceiling and price. With a support of 2,000,000, a price
  // of 2,500,000 and the type 일반, the claim is 1,800,000 and the personal amount 700,000, which
  // includes the 500,000 above the ceiling.
  const basis = Math.min(device.support, paid)
  const claim_amount = Math.round(basis * (customer.client.sub_type === '일반' ? 0.9 : 1))
  const isDone = status === '청구완료'
  const claim = scope.records.add('assistance_claims', {
    ...{ order_id: order.num, ...patientOf(customer), status },
    ...{ disability_name: device.disability, severe_disability: 1, non_severe_disability: 0 },
    // The two columns are crossed: the "name" holds the class, the "category" the item.
    assistance_device_name: device.group,
    assistance_device_category: device.item,
    ...{ purchase_date: day, prescription_date: dayAfter(day, -chance.between(8, 30)) },
    ...{ model_name: device.model, manufacturer_name: device.maker },
    ...{
      manufacture_date: dayAfter(day, -chance.between(60, 300)),
      product_serial_number: `S${chance.digits(7)}`,
    },
    standard_code: `A${chance.digits(9)}`,
    document_number: /^[23]0/.test(device.group) ? `제${day.slice(0, 4)}-${chance.digits(5)}호` : '',
    ...{ doctor_license_no: chance.digits(5), doctor_name: '윤해솔' },
    ...{ care_institution_no: `31${chance.digits(6)}`, care_institution_name: '새솔재활의학과의원' },
    patient_status: '보행이 어려워 이동할 때 보조기기가 필요함',
    base_amount: String(device.support),
    notice_amount: String(paid),
    actual_purchase_amount: String(paid),
    personal_amount: String(paid - claim_amount),
    claim_amount: String(claim_amount),
    claim_completed_date: isDone ? dayAfter(day, 20) : null,
  })
  if (day >= company.keepsPapersSince) attachPurchasePapers(company, order, claim)
  if (!isDone) return
  // The invoice names the claimed amount, not the price of the device.
  const lines = [{ name: device.item, amount: claim_amount }]
  keepOnClaim(company, 'assistance', claim, issueInvoice(company, customer, day, lines))
}

export interface AssistiveDevice {
  model: string
  maker: string
  /**
   * A group that begins with 20 or 30 gives the claim a document number.
   */
  group: string
  item: string
  disability: string
  /** What the insurer pays at most. */
  support: number
}

/** What the order list says of a claim that stands at this stage. */
const shownStages: Record<string, string> = {
  청구정보저장: '정보입력중',
  서류준비: '서류준비중',
  청구완료: '청구완료',
}

/** Stages in which the insurer may send a claim back. */
const atInsurer = ['위임내역등록', '청구등록', '서류전송']

/** The order shows the claim that is being worked on: the newest whose period is over, else the newest. */
export function showClaimStages({ scope, chance }: Company): void {
  const { records } = scope
  const today = timeText().slice(0, 10)
  const newest = new Map<number, Row>()
  for (const table of ['oxygen_claims', 'diabetes_claims', 'assistance_claims']) {
    for (const claim of records.list(table)) {
      const end = claim.home_end_date ?? claim.mobile_end_date ?? ''
      // A claim whose end has passed replaces the one held; one that still runs is taken only if
      // the order has none yet. Claims without end dates count as over, since an empty string
      // sorts before any day.
      if (end <= today || !newest.has(claim.order_id)) newest.set(claim.order_id, { ...claim, table })
    }
  }
  let rejections = 0
  for (const [order_id, { status, table, num }] of newest) {
    // The first claim at the insurer is rejected without a draw, so there is a rejection whenever
    // some claim stands at such a stage; later ones have a chance of 12 %.
    const isRejected = atInsurer.includes(status) && (!rejections || chance.isTrue(0.12))
    if (isRejected) {
      rejections++
      records.add('claim_rejections', {
        ...{ order_id, claim_type: table.replace('_claims', ''), claim_data_id: num },
        ...{ reject_category: '서류미비', reject_reason: '처방전의 발행일이 보이지 않습니다.' },
      })
    }
    // A rejection hides the stage. Stages that `shownStages` lacks, such as 환자등록, read 청구진행중.
    const claim_display_status = isRejected ? '반려' : (shownStages[status] ?? '청구진행중')
    records.change('orders', order_id, { claim_display_status })
  }
}
