/*
 * Takes a posted list of insurer months, stores each readable one as a claim, and then works out
 * from the claims who holds each device now. Claims come first because `holdersOf` reads the
 * stored claims, including older ones, and not the posted rows. `settleUnit` then leaves a device
 * alone, assigns it, or moves it from the previous renter, and adds its outcome to one report
 * shared by the whole call. People are compared by name and number throughout, and a masked number
 * may leave the match uncertain.
 */
import { dayOfText } from '@bridge/imports/day'
import { digitsOf } from '@bridge/imports/numbers'
import { areOnePerson, comparePeople, isSamePerson, peopleAmong, wholeNumber } from '@bridge/imports/person'
import { dayText, monthsLater, type Call, type Records, type Route, type Row, type Scope } from '../engine'
import { addHistory, barcodesOf, isRented, ordersLike, setUnitState, unitOf } from '../effects'
import { collect } from '../orders/collection'

/** One month of one device in the insurer's list. */
interface Usage {
  name: string
  /** Often masked. */
  number: string
  /**
   * Also the prefix of the claim columns: 'mobile' reads and writes `mobile_start_date`.
   */
  side: 'home' | 'mobile'
  /**
   * Empty if the row names no device. Such a month still becomes a claim but settles no device.
   */
  unit: string
  start: string
  end: string
  count: string
  /** Claim status here. */
  stage: string
}

/** Insurer statuses of open claims. */
const UNDER_WAY = ['지사입력', '지급의뢰', '반려(재신청완료)', '재신청(승인대기)']

/** The scripts use our field names or the insurer's column names. */
function usageOf(row: Row): Usage | undefined {
  // The first name with a non-empty value wins, so the order of the names is their priority.
  const read = (...names: string[]) => String(names.map((name) => row[name]).find(Boolean) ?? '').trim()
  const day = (...names: string[]) => dayOfText(read(...names))
  const kind = read('receipt_type', 'receiptType', 'benefit_type', '요양비종류', '구분')
  const start = day('start_date', 'startDate', '사용시작일')
  const name = read('name', 'patient_name', '수진자명')
  if (!name || !start) return undefined
  const count = read('count', 'billing_count', '청구차수', '차수')
  // A kind without '휴대' counts as home, a missing end becomes the start day, and a status outside
  // `UNDER_WAY`, even an empty one, counts as '청구완료'. A count of 1 becomes '1차'.
  return {
    name,
    number: read('number', 'residentNumber', 'patient_number', '주민번호', '수진자주민번호'),
    side: kind.includes('휴대') ? 'mobile' : 'home',
    unit: read('oxy_number', 'oxyNumber', 'product_number', '제품관리번호', '기기번호'),
    start,
    end: day('end_date', 'endDate', '사용종료일') ?? start,
    count: /^\d+$/.test(count) ? `${count}차` : count,
    stage: UNDER_WAY.includes(read('claim_status', '처리상태')) ? '청구등록' : '청구완료',
  }
}

/** The patient's claim of that month. A possible match with another device does not count. */
function findClaim(records: Records, usage: Usage): Row | undefined {
  const { name, number, side, unit, start } = usage
  const like = [{ name }, ...(digitsOf(number) ? [{ digits: digitsOf(number) }] : [])]
  // Months are told apart by their exact start day on the same side.
  const claims = like
    .flatMap((where) => records.list('oxygen_claims', where))
    .filter((claim) => claim[`${side}_start_date`] === start)
  const { same, unclear, sameNumber } = peopleAmong(claims).find(usage)
  const known = same ?? sameNumber
  // Uncertain matches that may be several people give no claim, so the caller adds a new one.
  if (known || !areOnePerson(unclear)) return known
  // One uncertain person is accepted unless the devices contradict: a month with M-10 does not
  // take a claim with M-9, but takes one without a device.
  return unclear.find(
    (claim) => !unit || [unit, '', null, undefined].includes(claim[`${side}_oxygen_number`]),
  )
}

/** The latest oxygen order of a patient; undefined if several people are possible. */
function latestOrder(records: Records, usage: Usage): Row | undefined {
  const wanted = { kind: 'oxygen', deleted_at: null, is_canceled: 0 }
  const orders = ordersLike(records, { ...usage, digits: digitsOf(usage.number) }, wanted)
  const own = orders.filter((order) => isSamePerson(usage, order))
  const possible = orders.filter((order) => comparePeople(usage, order) !== 'different')
  // The number is padded because the comparison is textual: unpadded, order 10 would sort before
  // order 9 of the same day.
  const dayOf = ({ orderdate, num }: Row) => `${orderdate} ${String(num).padStart(12, '0')}`
  // Certain matches go first. Uncertain ones serve only if they can all be one person; otherwise
  // the claim gets no order.
  return (own.length ? own : areOnePerson(possible) ? possible : []).sort((one, other) =>
    dayOf(other).localeCompare(dayOf(one)),
  )[0]
}

/** Updates the claim of that month, or adds one to the latest oxygen order. */
function saveClaim({ records }: Scope, usage: Usage, status: string): void {
  const { name, number, side, unit, start, end, count } = usage
  const fields = {
    [`${side}_oxygen_number`]: unit,
    [`${side}_start_date`]: start,
    [`${side}_end_date`]: end,
    [`${side}_count`]: count,
  }
  const known = findClaim(records, usage)
  if (known) {
    // Empty values are left out so that a sparse list does not erase what the claim already holds.
    const given = Object.fromEntries(Object.entries(fields).filter(([, value]) => value))
    // A completed claim keeps its status even if the list still shows it as open.
    records.change('oxygen_claims', known.num, known.status === '청구완료' ? given : { ...given, status })
    return
  }
  const order = latestOrder(records, usage)
  records.add('oxygen_claims', {
    name,
    number: wholeNumber(number) || number,
    phone: order?.phone1 ?? '',
    order_id: order?.num ?? null,
    receipt_type: side === 'home' ? '가정용' : '휴대용',
    patient_type: '일반',
    status,
    ...fields,
  })
}

/**
 * `deviceUpdated` equals `deviceAssigned` plus the length of `deviceReassigned`. `autoReturned`
 * counts the reassignments whose old order was collected.
 */
interface DeviceReport {
  deviceUpdated: number
  deviceAssigned: number
  deviceReassigned: Row[]
  autoReturned: number
  deviceOverlaps: number
}

/** Everybody who used a device, the latest first, with the first day, the last day and the start of the last month. */
function holdersOf({ records }: Scope, number: string): Row[] {
  const people = peopleAmong<Row>([])
  const holders = new Set<Row>()
  for (const side of ['home', 'mobile']) {
    for (const claim of records.list('oxygen_claims', { [`${side}_oxygen_number`]: number })) {
      const [start, end] = [claim[`${side}_start_date`] ?? '', claim[`${side}_end_date`] ?? '']
      const { same, unclear } = people.find(claim)
      // A single uncertain match is taken as the same person here; with several, the claim starts
      // a holder of its own.
      const known = same ?? (unclear.length === 1 ? unclear[0] : undefined)
      // January 1 to 31 and February 1 to 28 merge into start January 1, end February 28 and
      // `lastStart` February 1. The merged holder must replace the old one in both `people` and
      // `holders`, or one person would be listed twice.
      const holder: Row = {
        ...(known ?? claim),
        order_id: known?.order_id ?? claim.order_id,
        start: known && known.start < start ? known.start : start,
        end: known && known.end > end ? known.end : end,
        lastStart: known && known.lastStart > start ? known.lastStart : start,
      }
      people.put(holder, known)
      if (known) holders.delete(known)
      holders.add(holder)
    }
  }
  return [...holders].sort((one, other) => (one.end > other.end ? -1 : 1))
}

/** Whether the device was returned since the patient's last month began. */
const cameBack = ({ records }: Scope, number: string, { lastStart }: Row): boolean =>
  records
    .list('oxygen_history', { oxy_number: number, history_type: ['회수', '교체', '해제'] })
    .some(({ created_at }) => String(created_at).slice(0, 10) >= lastStart)

/** Collects the device from the previous renter's order, or returns why the staff must do it. */
function takeBack(scope: Scope, unit: Row, before: Row | undefined, now: Row, actor: string): string {
  // The first reason that applies is returned, and nothing is changed then. Equal days overlap
  // too: a last day of March 5 clashes with a start on March 5.
  if (before && before.end >= now.start) return 'overlap'
  const order = scope.records.get('orders', unit.order_id)
  if (!order || order.deleted_at) return 'holder_order_missing'
  if (order.return_date) return 'already_returned'
  const lines = scope.records.list('order_lines', { order_id: order.num, quantity: { from: 1 } })
  const line = lines.find((line) => barcodesOf(line).includes(unit.oxy_number))
  if (!line) return 'no_product'
  // Another device still belongs to this order, so it is not closed automatically.
  if (scope.records.count('oxygen_devices', { order_id: order.num }) > 1) return 'sibling_device_active'
  const returnReason = `공단 이관: ${now.name}님에게 넘어간 기기`
  collect(scope, order, [line], { returnDate: now.start, returnReason, returnManager: actor })
  return ''
}

/** Assigns a device to the patient with the latest month and collects it from the previous renter. */
function settleUnit(scope: Scope, number: string, actor: string, report: DeviceReport): void {
  const { records } = scope
  const unit = unitOf(records, number)
  const [now, ...earlier] = holdersOf(scope, number)
  if (!unit || !now) return
  if (cameBack(scope, number, now)) return
  // Without an order, only the name on the device is left to compare.
  const holder: Row = records.get('orders', unit.order_id) ?? { name: unit.oxy_rental_name }
  // The insurer learns of a new renter only by the first claim.
  const isNewer = (unit.oxy_rental_start ?? '') > now.lastStart
  // A rented device moves only if its holder is certainly someone else. A rental from March 10
  // also outranks a last month that began on February 20.
  if (isRented(unit) && (isNewer || comparePeople(holder, now) !== 'different')) return
  // The patient returned the device long ago.
  if (monthsLater(now.end, 2) < dayText()) return
  if (isRented(unit)) {
    // `earlier` is sorted by last day, so this is the most recent month of the current renter.
    const before = earlier.find((person) => comparePeople(holder, person) !== 'different')
    const returnSkippedReason = takeBack(scope, unit, before, now, actor)
    if (returnSkippedReason === 'overlap') report.deviceOverlaps++
    if (!returnSkippedReason) report.autoReturned++
    // A refused collection does not stop the move: the device still goes to the new holder, and
    // the reason is reported.
    report.deviceReassigned.push({
      oxyNumber: number,
      fromName: unit.oxy_rental_name,
      fromOrderId: unit.order_id,
      toName: now.name,
      autoReturned: !returnSkippedReason,
      returnSkippedReason: returnSkippedReason || null,
    })
  } else report.deviceAssigned++
  const order = now.order_id && records.get('orders', now.order_id)
  const period = { rental_start: now.start, rental_end: now.end }
  const { name, number: person, phone } = now
  // Later entries win. The order's number and phone replace those of the claim, but the name and
  // the period come from the insurer's months.
  setUnitState(records, number, {
    number: person,
    phone1: phone,
    ...order,
    name,
    rental_type: 'o',
    ...period,
  })
  addHistory(scope, number, '대여', {
    customer: now.name,
    rental: order?.rental_id,
    notes: '공단 이관',
    day: now.start,
  })
  report.deviceUpdated++
}

/** Stores the insurer's past months as claims and updates who rents each concentrator. */
function save(call: Call): Row {
  const { data = [], actorName, saveStatus } = call.sent
  const usages = (data as Row[]).map(usageOf)
  const readable = usages.filter((usage) => usage !== undefined)
  // A posted `saveStatus` applies to all rows in place of their own stage.
  for (const usage of readable) saveClaim(call, usage, saveStatus ?? usage.stage)
  const report: DeviceReport = {
    deviceUpdated: 0,
    deviceAssigned: 0,
    autoReturned: 0,
    deviceOverlaps: 0,
    deviceReassigned: [],
  }
  // The set settles a device once, however many months name it.
  for (const number of new Set(readable.map(({ unit }) => unit).filter(Boolean))) {
    settleUnit(call, number, String(actorName ?? call.user.name), report)
  }
  const errors = usages.length - readable.length
  return {
    data: { saved: readable.length, errors, ...report },
    message: `${readable.length}건이 저장되었습니다.`,
  }
}

export const insurerHistoryRoutes: Route[] = [
  { on: 'POST /saveOxygenMigrationData', required: ['data[]'], run: save },
]
