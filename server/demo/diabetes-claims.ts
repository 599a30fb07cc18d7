/*
 * Splits a diabetes order into sensors and other supplies, and makes one claim for each part that
 * has lines. The customer's share and the claims rest on the same split and the same support
 * calculation, so they agree as long as the eligibility is the same. Each claim is posted, read
 * back and given its stages, while its invoice and receipt are scheduled for a later day.
 */
import { digitsOf, type Row } from '../engine'
import { scheduleStages } from './claim-steps'
import type { Customer } from './clients'
import { ask, type Company } from './company'
import { dayAfter } from './days'
import { issueInvoice, issueReceipt, storeOnClaim } from './tax-documents'
import { attachPurchasePrescription } from './documents'

/** The most that the insurer pays per day, in won: for sensors, and for other supplies by the number of injections. */
function dailyCap({ useCGM, diabetesType, insulinInjectionCount: injections }: Row): number {
  if (useCGM) return 10_000
  // Types other than '제2형당뇨' get 2500 whatever the count. For that type, three or more injections
  // give 2500, two give 1800, and fewer or a missing count 900.
  return diabetesType !== '제2형당뇨' || injections > 2 ? 2500 : injections === 2 ? 1800 : 900
}

/** The amount that the insurer pays for supplies with a prescription. */
function support(info: Row, amount: number, eligibility: string): number {
  const percent = eligibility !== '일반' ? 100 : info.useCGM ? 70 : 90
  // Sensors for 350,000 over 30 days are capped at 300,000; at 70 percent the insurer pays
  // 210,000, which leaves 140,000 to a customer with '일반'.
  return Math.round((Math.min(amount, dailyCap(info) * info.paymentDays) * percent) / 100)
}

const general: [number, string][] = [
  [2, '환자등록'],
  [4, '위임내역등록'],
  [7, '청구등록'],
  [16, '청구완료'],
]
const basic: [number, string][] = [
  [0, '서류준비'],
  [4, '서류전송'],
  [15, '청구완료'],
]

const isSensor = ({ name1 }: Row) => String(name1 ?? '').includes('연속혈당')

const sumOf = (lines: Row[]): number => lines.reduce((sum, { amount }) => sum + amount, 0)

/** Sensors and other supplies are claimed separately, each with its own invoice. */
function partsOf({ scope }: Company, order: Row): Row[][] {
  const lines = scope.records.list('order_lines', { order_id: order.num })
  // Empty groups are dropped, so callers can read lines[0] of a part without a check.
  return [lines.filter(isSensor), lines.filter((line) => !isSensor(line))].filter(({ length }) => length)
}

/** The amount that the customer pays: everything without a prescription. */
export const diabetesShare = (company: Company, order: Row, eligibility: string): number =>
  order.diabetes_claim_info
    ? partsOf(company, order).reduce((sum, lines) => {
        // The flag is taken from the lines and replaces one stored on the order, because a single
        // order can hold both kinds.
        const info = { ...order.diabetes_claim_info, useCGM: isSensor(lines[0]) }
        return sum + sumOf(lines) - support(info, sumOf(lines), eligibility)
      }, 0)
    : order.total_amount

export function addDiabetesClaims(company: Company, customer: Customer, order: Row): void {
  for (const lines of partsOf(company, order)) addClaim(company, customer, order, lines)
}

function addClaim(company: Company, customer: Customer, order: Row, lines: Row[]): void {
  const { scope, random, timeline } = company
  const { client } = customer
  const day: string = order.orderdate
  const useCGM = isSensor(lines[0])
  const info: Row = { ...order.diabetes_claim_info, useCGM }
  // A start at least 14 days back lets the 14 days of monitoring, both ends counted, finish before
  // the purchase: for an order on the 20th, a start on the 6th ends on the 19th.
  const start = dayAfter(day, -random.between(14, 30))
  const { diabetesDataId: num } = ask(company, 'POST /diabetesClaimData', {
    orderId: order.num,
    forceNew: true,
    name: client.name,
    residentNumber: digitsOf(client.number),
    phone: client.phone1,
    prescriptionDate: info.prescriptionDate,
    diabetesType: info.diabetesType,
    insulinType: info.insulinType,
    diseaseCode: info.diseaseCode,
    diseaseName: info.diseaseName,
    doctorLicense: info.doctorLicense,
    specialistLicense: info.specialistLicense,
    bloodSugarCount: info.bloodSugarCount,
    insulinInjectionCount: info.insulinInjectionCount,
    purchaseDate: day,
    useStartDate: day,
    paymentDays: info.paymentDays,
    expectedDeliveryDate: info.expectedDeliveryDate ?? null,
    continuousGlucose: useCGM ? 1 : 0,
    ...(useCGM && {
      cgmMonitoringStartDate: start,
      cgmMonitoringEndDate: dayAfter(start, 13),
      cgmWearingDays: '14',
      cgmWearingRatio: String(random.between(78, 97)),
      cgmGlucoseAverage: String(random.between(142, 196)),
      cgmCoefficientVariation: '34.2',
      cgmStandardDeviation: '54.1',
      cgmHba1cTestDate: start,
      cgmHba1cTestValue: `${random.between(6, 8)}.${random.between(0, 9)}`,
      lot: Array.from({ length: lines[0].quantity }, () => `LOT${random.digits(6)}`).join(','),
    }),
  }).data
  const claim = scope.records.get('diabetes_claims', num)!
  if (day >= company.documentsSince) attachPurchasePrescription(company, order, claim)
  scheduleStages(company, 'diabetes', claim, client.sub_type === '기초' ? basic : general)

  const total = sumOf(lines)
  // This is the calculation of diabetesShare for one part, so the shares of an order's claims add
  // up to its result.
  const share = total - support(info, total, client.sub_type)
  timeline.schedule(`${dayAfter(day, random.between(1, 5))} 17:20:00`, () => {
    if (scope.records.get('orders', order.num)?.is_canceled) return
    const items = lines.map((line) => ({ name: line.name3, amount: line.amount }))
    storeOnClaim(company, 'diabetes', claim, issueInvoice(company, customer, day, items))
    // With 100 percent support and an amount within the cap the share is 0, and the work ends with
    // the invoice.
    if (share < 100) return
    storeOnClaim(company, 'diabetes', claim, issueReceipt(company, customer, share, lines[0].name3))
  })
}
