/*
 * Registers the insurance claim for an ordered assistive device and lines up what follows from it.
 * The insurer's part of the price is worked out first, because the claim, the invoice and the
 * receipt all build on it. The claim is then posted and its stored record read back; that record
 * goes on to the prescription, the scheduled stages and the tax documents. The tax documents wait
 * on the company's timeline, while the battery record of a powered device is posted at once.
 */
import { digitsOf, type Row } from '../engine'
import { scheduleStages } from './claim-steps'
import type { Customer } from './clients'
import { ask, type Company } from './company'
import { dayAfter } from './days'
import { issueInvoice, issueReceipt, storeOnClaim } from './tax-documents'
import { attachPurchasePrescription } from './documents'

export interface AssistiveDevice {
  model: string
  maker: string
  /** The insurer's class and item. */
  group: string
  item: string
  disability: string
  /** The most that the insurer pays. */
  support: number
}

/** The insurer pays 90 or 100 percent of the price, up to its limit. */
const deviceSupport = (support: number, price: number, eligibility: string) =>
  Math.floor((Math.min(support, price) * (eligibility === '일반' ? 90 : 100)) / 100)

const stages: [number, string][] = [
  [9, '청구등록'],
  [20, '청구완료'],
]

/** Condition of the patient, by type of disability. */
const conditions: Record<string, string> = {
  지체장애: '보행이 어려워 이동할 때 보조기기가 필요함',
  뇌병변장애: '편마비로 오래 앉거나 걷기 어려워 보조기기가 필요함',
  청각장애: '양쪽 귀의 난청으로 대화가 어려워 보청기가 필요함',
}

/** Audiometry at the prescription and after the fitting of a hearing aid. */
const hearing = (inspectionDate: string) => ({
  prescPureToneLeft: '68',
  prescPureToneRight: '61',
  prescSpeechDiscLeft: '52',
  prescSpeechDiscRight: '58',
  inspectionDate,
  inspDoctorLicenseNo: '51377',
  inspDoctorName: '서도담',
  inspCareInstitutionNo: '31200377',
  inspCareInstitutionName: '가온이비인후과의원',
  inspPureToneLeft: '38',
  inspPureToneRight: '60',
  inspSpeechDiscLeft: '80',
  inspSpeechDiscRight: '58',
  deviceLR: '좌',
  prescInstSame: 0,
})

/** Adds the claim for a device, and the battery record of a powered one. */
export function addDeviceClaim(
  company: Company,
  customer: Customer,
  order: Row,
  device: AssistiveDevice,
): void {
  const { random, scope, timeline } = company
  const { client } = customer
  const day: string = order.orderdate
  const price: number = order.total_amount
  // With a limit of 2,000,000, a price of 2,500,000 and '일반', the insurer pays 1,800,000 and the
  // customer 700,000. At 100 percent the customer still pays the 500,000 above the limit.
  const amount = deviceSupport(device.support, price, client.sub_type)
  const needsDocument = /^[23]0/.test(device.group)
  // The claimed and personal amounts add up to the price, because the second is the remainder of
  // the first. Groups that start with 40 also get hearing results, dated at the earlier of a week
  // after the order and today; sorting finds it because the dates are year-first text.
  const { num } = ask(company, 'POST /assistanceClaimData', {
    orderId: order.num,
    name: client.name,
    residentNumber: digitsOf(client.number),
    phone: client.phone1,
    disabilityName: device.disability,
    severeDisability: true,
    nonSevereDisability: false,
    // The two fields are crossed: the "name" holds the class, the "category" the item.
    assistanceDeviceName: device.group,
    assistanceDeviceCategory: device.item,
    purchaseDate: day,
    prescriptionDate: dayAfter(day, -random.between(8, 30)),
    modelName: device.model,
    manufacturerName: device.maker,
    manufactureDate: dayAfter(day, -random.between(60, 300)),
    productSerialNumber: `S${random.digits(7)}`,
    standardCode: `A${random.digits(9)}`,
    patientStatus: conditions[device.disability],
    documentNumber: needsDocument ? `제${day.slice(0, 4)}-${random.digits(5)}호` : '',
    doctorLicenseNo: random.digits(5),
    doctorName: '윤해솔',
    careInstitutionNo: `31${random.digits(6)}`,
    careInstitutionName: '새솔재활의학과의원',
    baseAmount: String(device.support),
    noticeAmount: String(price),
    actualPurchaseAmount: String(price),
    claimAmount: String(amount),
    personalAmount: String(price - amount),
    status: '청구정보저장',
    hearing: device.group.startsWith('40') ? hearing([dayAfter(day, 7), timeline.today].sort()[0]) : null,
  }).data
  const claim = scope.records.get('assistance_claims', num)!
  if (day >= company.documentsSince) attachPurchasePrescription(company, order, claim)
  scheduleStages(company, 'assistance', claim, stages)
  // The delay is drawn while the claim is made, but the order is looked up when the work runs, so
  // a cancellation in between stops both documents.
  timeline.schedule(`${dayAfter(day, random.between(1, 7))} 17:10:00`, () => {
    if (scope.records.get('orders', order.num)?.is_canceled) return
    // The invoice covers the insurer's amount alone; the customer's part goes on the receipt.
    const lines = [{ name: device.item.slice(5), amount }]
    storeOnClaim(company, 'assistance', claim, issueInvoice(company, customer, day, lines))
    // A share below 100 gets no receipt: at 90 percent of a price of 900 the insurer pays 810,
    // which leaves 90.
    if (price - amount < 100) return
    storeOnClaim(
      company,
      'assistance',
      claim,
      issueReceipt(company, customer, price - amount, device.item.slice(5)),
    )
  })
  if (/전동휠체어|스쿠터/.test(device.item)) {
    ask(company, 'POST /battery', {
      orderId: order.num,
      patientName: client.name,
      ssn: digitsOf(client.number),
      recipientType: client.sub_type,
      disabilityName: device.disability,
      phone: client.phone1,
      address: client.address,
      ampere: random.pick(['50Ah', '36Ah']),
      barcode: `88${random.digits(11)}`,
      manufactureNo: `B${random.digits(6)}`,
      memo: '',
      replacementDate: day,
    })
  }
}
