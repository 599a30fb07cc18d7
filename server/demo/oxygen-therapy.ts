/*
 * Plays out the therapy of one oxygen order as a chain of callbacks on the company's timeline.
 * begin creates the claim of a month and queues its invoice and its sending; once sent, complete
 * opens the next month, so the claims of an order follow one another. The chain stops when the
 * order is gone or no unit has a period left. The callbacks share the prescription and its dates,
 * which a renewal changes in place. Hospital stays run beside the chain and act on it through the
 * suspension records.
 */
import { dayText, digitsOf, inSnakeCase, type Row } from '../engine'
import { oxygenRent } from '../claims/received'
import { barcodesOf } from '../effects'
import { changeOrder } from '../orders/order'
import { automationErrors, failureFields, rejections } from './claim-steps'
import type { Customer } from './clients'
import { ask, workingTime, type Company } from './company'
import { dayAfter, daysBetween, endOfMonth, monthsOn, workday } from './days'
import { issueInvoice, issueReceipt, storeOnClaim, type InvoiceLine } from './tax-documents'
import { attachPrescription, attachTherapyDocuments } from './documents'

/**
 * The values also serve as prefixes of field names, as in home_oxygen_number or homeStartDate, so
 * they cannot be renamed alone.
 */
type Side = 'home' | 'mobile'
/**
 * Both days are included, and both are texts that sort in date order, which the comparisons below
 * depend on.
 */
interface Period {
  start: string
  end: string
}

const sidesOf: Record<string, Side[]> = { 가정용: ['home'], 휴대용: ['mobile'], 동시접수: ['home', 'mobile'] }
const nameOf = { home: '가정용', mobile: '휴대용' }
/** Months after which the count of claims restarts. */
const rounds = { home: 12, mobile: 24 }

/** Home units are claimed for a month from the first day of rental, portable ones by calendar month. */
function usageOf(side: Side, first: string, cycle: number): Period {
  // A rental from the 10th runs to the 9th of the next month, and cycle 1 starts on the 10th after
  // it. Both ends are counted from the first day of rental, so the periods meet without a gap.
  if (side === 'home') {
    return { start: monthsOn(first, cycle), end: dayAfter(monthsOn(first, cycle + 1), -1) }
  }
  // The first portable period is a partial month, such as from the 10th to the month's end. Later
  // cycles count from the 1st of that month, so cycle 1 is the whole next month.
  const start = cycle ? monthsOn(`${first.slice(0, 7)}-01`, cycle) : first
  return { start, end: endOfMonth(start) }
}

const rentOf = (side: Side, { start, end }: Period) => oxygenRent(side, start, end)

const diseases = [
  ['J449', '상세불명의 만성 폐쇄성 폐질환'],
  ['J449', '상세불명의 만성 폐쇄성 폐질환'],
  ['J841', '섬유증을 동반한 기타 간질성 폐질환'],
  ['I270', '원발성 폐동맥고혈압'],
  ['J47', '기관지확장증'],
]

/** Stages of the first claim: days after the order, and the stage. */
const firstStages: [number, string][] = [
  [3, '환자등록'],
  [6, '위임내역등록'],
  [10, '청구등록'],
]

/**
 * Schedules the therapy of an oxygen customer: a claim for each month, which begins when the previous one is complete,
 * new prescriptions, stays in hospital, and rejections.
 */
export function scheduleTherapy(
  company: Company,
  customer: Customer,
  order: Row,
  receipt_type: string,
): void {
  const { scope, random, timeline } = company
  const { records } = scope
  const { client } = customer
  const isBasic = client.sub_type === '기초'
  const isGeneral = client.sub_type === '일반'
  const first: string = order.orderdate
  const sides = sidesOf[receipt_type]
  const [diseaseCode, diseaseName] = random.pick(diseases)
  // Months that another company has already claimed with the same prescription.
  const earlier =
    daysBetween(order.oxygen_start, first) > 20 ? Math.round(daysBetween(order.oxygen_start, first) / 30) : 0
  // The object is shared by the claims of the order, and a renewal overwrites two of its fields.
  // The gap before the order sets the type: 65 days make earlier 2 and give 재진, while 20 days or
  // fewer make it 0 and give 최초.
  const prescription = {
    diseaseCode,
    diseaseName,
    doctorLicense: random.digits(5),
    specialistLicense: random.digits(4),
    oxygenDate: dayAfter(order.oxygen_start, -random.between(0, 4)),
    issuanceType: earlier ? '재진' : '최초',
    ...(random.isTrue(0.6) ? { gasItem1: 1, gasItem2: random.between(0, 1) } : { oxygenItem1: 1 }),
  }
  let [prescribedFrom, prescribedTo]: string[] = [order.oxygen_start, order.oxygen_end]
  // A function, not a constant, because the prescribed days and the prescription change on renewal
  // and the papers must show the current ones.
  const facts = (): Row => ({
    ...inSnakeCase(prescription),
    start_date: prescribedFrom,
    end_date: prescribedTo,
    doctor_number: prescription.doctorLicense,
    specialist_number: prescription.specialistLicense,
  })
  if (order.oxygen_end < dayAfter(timeline.today, 40) || random.isTrue(0.7)) {
    ask(company, 'POST /notification/toggle-auto-send', { orderId: order.num, autoSend: 1 })
  }
  const hasDocuments = first >= company.documentsSince
  if (hasDocuments) attachTherapyDocuments(company, order, facts())

  const on = (day: string, work: () => void) =>
    timeline.schedule(`${workday(day)} ${workingTime(random)}`, work)
  const current = () => records.get('orders', order.num)
  // The newest suspension record alone decides, so a 재개 after a 중지 lifts the pause, and an order
  // without records is not paused.
  const isPaused = () =>
    records.first('claim_suspensions', { order_id: order.num }, { sort: 'num desc' })?.action === '중지'
  const setStage = (num: number, status: string) =>
    ask(company, 'PUT /oxygenClaimStatus/:num', { num, status })

  /** The customer's unit, and the day of its return, alone or with the whole order. */
  function unitOf(side: Side): { number: string; back?: string } {
    const oxy_rental_type = side === 'home' ? '1' : '0'
    const line = records
      .list('order_lines', { order_id: order.num })
      .find((line) =>
        records.first('oxygen_devices', { oxy_number: barcodesOf(line)[0] ?? '', oxy_rental_type }),
      )
    const alone = line?.collection && records.get('partial_collections', line.collection)
    return { number: (line && barcodesOf(line)[0]) ?? '', back: (alone || current())?.return_date }
  }

  /** The periods to claim in a month, which end when a unit is returned. */
  function periodsOf(cycle: number): Partial<Record<Side, Period>> {
    const periods = sides.flatMap((side) => {
      const { start, end } = usageOf(side, first, cycle)
      const { back = end } = unitOf(side)
      // For a period from the 10th to the 9th, a return on the 20th ends it that day, and a return
      // before the 10th removes the side. A return on the 10th itself still leaves one day to
      // claim.
      return start <= back ? [[side, { start, end: back < end ? back : end }]] : []
    })
    return Object.fromEntries(periods)
  }

  function begin(cycle: number): void {
    const now = current()
    if (!now || now.deleted_at || now.is_canceled) return
    const periods = periodsOf(cycle)
    const used = sides.filter((side) => periods[side])
    if (!used.length) return
    if (isPaused()) {
      // The same cycle is tried again after seven days, so a suspension delays a month's claim and
      // does not skip to the next cycle.
      timeline.schedule(`${dayAfter(dayText(), 7)} 10:00:00`, () => begin(cycle))
      return
    }
    const start = periods[used[0]]!.start
    const isRenewal = start > prescribedTo
    // A period that begins after the last prescribed day needs a new prescription: one that ends
    // on 31 March is followed by one from 1 April to the next 31 March. The dates and the shared
    // object must change before facts and the claim request read them.
    if (isRenewal) {
      prescribedFrom = dayAfter(prescribedTo, 1)
      prescribedTo = dayAfter(monthsOn(prescribedFrom, 12), -1)
      Object.assign(prescription, {
        oxygenDate: dayAfter(prescribedFrom, -random.between(2, 12)),
        issuanceType: '재진',
      })
      const period = { oxygen_start: prescribedFrom, oxygen_end: prescribedTo }
      changeOrder(scope, now.num, { ...period, rental_end: prescribedTo })
      if (hasDocuments) attachPrescription(company, now, facts())
    }
    // The count includes the earlier months and restarts after the round: with cycle 11 and
    // earlier at 2, the home unit gets 13 % 12 + 1, so 2차, and the portable one 13 % 24 + 1, so
    // 14차.
    const usage = used.flatMap((side) => [
      [`${side}OxygenNumber`, unitOf(side).number],
      [`${side}StartDate`, periods[side]!.start],
      [`${side}EndDate`, periods[side]!.end],
      [`${side}Count`, `${((cycle + earlier) % rounds[side]) + 1}차`],
      [`${side}ContractStartDate`, prescribedFrom],
      [`${side}ContractEndDate`, prescribedTo],
      [`renewal${side === 'home' ? 'Home' : 'Mobile'}`, isRenewal ? 1 : 0],
    ])
    // The receipt type follows the units still in use, so a pair becomes a single type once one is
    // returned. A status is passed from the second cycle on, except for 기초 patients; other first
    // claims move through firstStages instead.
    const { oxygenDataId: num } = ask(company, 'POST /oxygenClaimData', {
      orderId: now.num,
      name: client.name,
      residentNumber: digitsOf(client.number),
      phone: client.phone1,
      patientType: client.sub_type,
      ...prescription,
      startDate: prescribedFrom,
      endDate: prescribedTo,
      previousSame: 0,
      temporary: 0,
      receiptType: used.length > 1 ? '동시접수' : nameOf[used[0]],
      ...Object.fromEntries(usage),
      ...(cycle && !isBasic ? { status: '청구등록' } : {}),
    }).data
    const end = used
      .map((side) => periods[side]!.end)
      .sort()
      .at(-1)!
    joinGroups(num, end)
    if (!cycle && !isBasic) {
      for (const [days, stage] of firstStages) {
        timeline.schedule(`${dayAfter(first, days)} 09:10:00`, () => setStage(num, stage))
      }
    }
    // A claim is sent after the end of its month and after its first stages.
    const ready = [dayAfter(end, 1), dayAfter(dayText(), cycle ? 0 : 12)].sort().at(-1)!
    // For a first claim, ready is at least 12 days ahead, past the last of firstStages at day 10.
    // The invoice draw ends at 3 days and the sending draw starts at 5, so the invoice is planned
    // first.
    on(dayAfter(ready, random.between(0, 3)), () => invoice(num, cycle))
    if (isBasic) timeline.schedule(`${dayAfter(ready, 2)} 08:50:00`, () => setStage(num, '서류전송'))
    on(dayAfter(ready, isBasic ? random.between(8, 14) : random.between(5, 10)), () => send(num, cycle))
  }

  /** Adds a claim to the month in which its period ends, or to the next one after the last day of a month. */
  function joinGroups(oxygenDataId: number, end: string): void {
    // A period that ends on 31 December counts for January of the next year; one that ends on 9
    // February counts for February.
    const [claimYear, claimMonth] = (end === endOfMonth(end) ? dayAfter(end, 1) : end).split('-').map(Number)
    ask(company, 'POST /claimGroup', { oxygenDataId, groupType: 'monthly', claimMonth, claimYear })
    if (isBasic) ask(company, 'POST /claimGroup', { oxygenDataId, groupType: 'basic' })
  }

  /** Some companies invoice the portable and the home unit separately. */
  const isSplit = random.isTrue(0.4)

  function invoice(num: number, cycle: number): void {
    // Worked out again rather than taken from begin, so a unit returned since then shortens its
    // line or loses it.
    const periods = periodsOf(cycle)
    const used = sides.filter((side) => periods[side])
    if (!used.length) return
    const lines = used.map((side): InvoiceLine => {
      const rent = rentOf(side, periods[side]!)
      const { start, end } = periods[side]!
      const spec = records.get('oxygen_claims', num)?.[`${side}_oxygen_number`] ?? ''
      const name = `${nameOf[side]} 산소발생기 임대료 (${start} ~ ${end})`
      // Patients of type 일반 pay a tenth themselves: a rent of 100,000 gives 90,000 on the invoice
      // and a share of 10,000 for the receipt.
      return { name, amount: isGeneral ? rent * 0.9 : rent, spec }
    })
    const ends = used.map((side) => periods[side]!.end)
    const documents: Row[] = []
    if (isSplit && lines.length > 1) {
      // The fields of the second invoice get the suffix 2; without it they would overwrite those
      // of the first when the documents are merged for the claim.
      const [first, second] = lines.map((line, index) => issueInvoice(company, customer, ends[index], [line]))
      documents.push(
        first,
        Object.fromEntries(Object.entries(second).map(([name, value]) => [`${name}2`, value])),
      )
    } else documents.push(issueInvoice(company, customer, ends.sort().at(-1)!, lines))
    // Patients without a share get no receipt, and some receipts are forgotten.
    if (isGeneral && random.isTrue(0.93)) {
      const share = used.reduce((sum, side) => sum + rentOf(side, periods[side]!) * 0.1, 0)
      const name = `${used.map((side) => nameOf[side]).join('·')} 산소발생기 임대료`
      documents.push(issueReceipt(company, customer, share, name))
    }
    storeOnClaim(company, 'oxygen', { num, order_id: order.num }, Object.assign({}, ...documents))
  }

  /** Sends a claim to the insurer. Some are rejected once. */
  function send(num: number, cycle: number): void {
    const claim = records.get('oxygen_claims', num)!
    for (const side of sides) {
      // The unit was returned during the month.
      const { back } = unitOf(side)
      if (back && claim[`${side}_end_date`] > back)
        records.change('oxygen_claims', num, { [`${side}_end_date`]: back })
    }
    if (!isBasic && random.isTrue(0.05)) {
      ask(company, 'POST /automationFailure', {
        patientId: num,
        patientName: client.name,
        orderId: order.num,
        failureStep: '청구등록',
        ...failureFields(claim, random.pick(automationErrors)),
      })
    }
    if (random.isTrue(0.08)) {
      const [rejectCategory, rejectReason] = random.pick(rejections)
      ask(company, 'POST /claimReject', {
        orderId: order.num,
        claimType: 'oxygen',
        claimDataId: num,
        rejectCategory,
        rejectReason,
      })
      // The next month's claim waits for this too, since complete is what calls begin for the
      // following cycle.
      on(dayAfter(dayText(), random.between(6, 16)), () => complete(num, cycle))
    } else complete(num, cycle)
  }

  function complete(num: number, cycle: number): void {
    setStage(num, '청구완료')
    begin(cycle + 1)
  }

  timeline.schedule(`${first} 18:30:00`, () => begin(0))
  if (random.isTrue(0.12)) scheduleHospitalStay(company, customer, order)
}

/** Schedules a stay in hospital, which suspends the claims. Some patients die there. */
function scheduleHospitalStay(company: Company, { client }: Customer, order: Row): void {
  const { scope, random, timeline } = company
  const start = dayAfter(order.orderdate, random.between(8, 160))
  const back = dayAfter(start, random.between(9, 45))
  const isDeath = random.isTrue(0.15)
  const reason = random.pick(['폐렴으로 입원', '고관절 수술', '정밀 검사'])
  const suspend = (fields: Row) =>
    ask(company, 'POST /oxygenSuspension', { orderId: order.num, patientName: client.name, ...fields })
  const isOut = () => {
    const now = scope.records.get('orders', order.num)
    return now && !now.return_date && !now.deleted_at && !now.is_canceled
  }
  timeline.schedule(`${start} 14:20:00`, () => {
    if (!isOut()) return
    const category = { category: '입원', categoryStartDate: start, categoryEndDate: null }
    suspend({ action: '중지', actionDate: start, reason, ...category })
    // Queued inside the first callback, so no end of the stay is recorded unless its start was.
    timeline.schedule(`${back} 09:40:00`, () => {
      if (!isOut()) return
      if (!isDeath) return void suspend({ action: '재개', actionDate: back, reason: '', category: null })
      // The second 중지 keeps the therapy paused: while it is the newest record, begin files no
      // further claim.
      suspend({ action: '중지', actionDate: back, reason: '', category: '사망', categoryStartDate: back })
      const about = { returnDate: dayAfter(back, 4), returnReason: '사망', returnManager: order.manager }
      timeline.schedule(`${about.returnDate} 10:30:00`, () => {
        if (isOut()) ask(company, 'POST /stopRental', { orderId: order.num, ...about })
      })
    })
  })
}
