/*
 * Turns prescription data and order lines into one view object, from which warnings, purchase
 * guides, patient shares, the summary and quantity corrections are then derived. `supportView`
 * does the central calculation, and the functions after it work on its result. Nothing here keeps
 * state or changes a line, so a new view is needed after the inputs change. Supplies run through
 * `cap`, `items` and `totals`, the sensor line through `sensor`; the two results stay apart until
 * a function presents both.
 */
import { $format } from '@/core'
import { allowedQuantities, lacksPieces } from './quantities'
import {
  diabetesTotalsOf,
  notApplicableMessage,
  sensorDailyRate,
  sensorSupportOf,
  sumOf,
  supportCapOf,
} from '@/claims'
import { lineTotal, type OrderLine } from '@/core/order/line'
import { isDiabetesSupply, isSensor } from '@/core/order/line-kinds'
import { wholeNumber } from '@/core/order/order-record'
import type { DiabetesCalc } from './support'

/** Also the default if no age is entered. */
const ADULT = 19

const NOTHING = diabetesTotalsOf(0, 0)

/** The inputs that apply to the prescription. */
function questionsOf(calc: DiabetesCalc, age: number, hasSensorLine: boolean) {
  // A sensor counts only for type 1 with insulin use and a sensor line in the order. The injection
  // count is asked for type 1 at any age, but for type 2 only from 19. The pump question needs an
  // age below 19 and the sensor choice switched on.
  const injects = calc.insulinUsage === '투여'
  const mayUseSensors = calc.diabetesType === '제1형' && injects && hasSensorLine
  return {
    age: calc.diabetesType === '제1형' || calc.diabetesType === '제2형',
    insulinCount:
      injects && (calc.diabetesType === '제1형' || (calc.diabetesType === '제2형' && age >= ADULT)),
    sensors: mayUseSensors,
    insulinPump: mayUseSensors && calc.useCGM && age < ADULT,
  }
}

/**
 * Everything that the diabetes panel shows. Sensors and other supplies have separate claims, each with its own limit. In a stored
 * order, a daily count of 0 means that nothing is covered.
 */
export function supportView(calc: DiabetesCalc, lines: OrderLine[], isStored = false) {
  // An empty age becomes 19, so type 2 without an age follows the adult rules and is asked for the
  // injection count.
  const age = calc.patientAge === '' ? ADULT : wholeNumber(calc.patientAge)
  const days = wholeNumber(calc.totalPeriodDays)
  const injections = wholeNumber(calc.insulinCount)
  const { diabetesType: type, insulinUsage: insulin } = calc
  const sensorLine = lines.find(({ item }) => isSensor(item))
  const asks = questionsOf(calc, age, sensorLine !== undefined)
  /** After the sensor is removed from the order, the choice has no effect. */
  const usesSensors = calc.useCGM && asks.sensors

  // Without a cap, `items` stays empty and `totals` is `NOTHING`, while `supplies` still holds the
  // lines so that `quantityGuideOf` can say which inputs are needed.
  const cap = supportCapOf({ type, insulin, age, injections, days })
  const supplies = lines.filter(({ item }) => isDiabetesSupply(item) && !isSensor(item))
  const items = (cap ? supplies : []).map((line) => ({
    line,
    name: line.item.name,
    qtyDesc: `${line.quantity}${line.item.isBox ? '박스' : '개'} × ${$format.won(line.price)}`,
    itemTotal: lineTotal(line),
  }))
  // The cap limits the sum of the lines, not each line: 8 boxes at 20,000 make 160,000, which is
  // compared with a cap of 1,800 × 90 = 162,000.
  const totals =
    cap && items.length > 0
      ? diabetesTotalsOf(sumOf(items.map((item) => item.itemTotal)), cap.capTotal)
      : NOTHING

  const sensor =
    usesSensors && sensorLine
      ? sensorSupportOf({
          product: calc.cgmProduct,
          days,
          price: sensorLine.price,
          quantity: sensorLine.quantity,
          dailyRate: sensorDailyRate(age, calc.hasInsulinPump),
          insurerPercent: 70,
          rounding: 'down',
        })
      : null

  // An entry with `countMissing` has no usable limit yet. While an order is being entered, such
  // entries are left out of `judged`, and without a type nothing is judged. For a stored order
  // they all stay in, because a count of 0 is then final.
  const allowed = allowedQuantities(lines, { days, bloodTests: wholeNumber(calc.bloodTestCount), injections })
  /** Lines whose quantity can be checked. */
  const judged = isStored ? allowed : type ? allowed.filter(({ countMissing }) => !countMissing) : []
  const notApplicable = notApplicableMessage({ type, insulin, age })
  // Narrower than `asks.insulinCount`: for type 1 the count can be entered, but its absence is not
  // reported as missing.
  const asksInjections = type === '제2형' && age >= ADULT && insulin === '투여' && injections <= 0
  const missing = [
    !type && '당뇨 유형',
    type && !insulin && '인슐린 투여여부',
    days <= 0 && '총 처방일수',
    asksInjections && '인슐린주사 횟수',
  ].filter((label): label is string => Boolean(label))

  return {
    age,
    days,
    asks,
    usesSensors,
    onlySensors: usesSensors && !supplies.length,
    cap,
    items,
    totals,
    sensor,
    sensorLine,
    allowed,
    judged,
    isStored,
    notApplicable,
    missing,
    supplies,
  }
}
type SupportView = ReturnType<typeof supportView>

const unitOf = ({ isBox }: { isBox: boolean }) => (isBox ? '박스' : '개')
/**
 * With `most` 7 and `now` 5 the rest reads "2박스 더 구매 가능". A stored order puts the current quantity
 * in front, and from 7 on the text says that the limit is reached.
 */
const guide = (isStored: boolean, name: string, most: number, now: number, unit: string) => {
  const isFull = most <= now
  const more = isFull ? '한도 도달' : `${most - now}${unit} 더 구매 가능`
  const rest = isStored ? `현재 ${now}${unit}${isFull ? ' · ' : ', '}${more}` : more
  return `${name} 최대 ${most}${unit}까지 구매 가능 (${rest})`
}
/** How many sensors the prescribed days cover. */
const coveredSensors = ({ maxSupplyDays, usableDays }: NonNullable<SupportView['sensor']>) =>
  Math.floor(maxSupplyDays / usableDays)

export function warningsOf({ judged, sensor }: SupportView): string[] {
  const tooMany = judged.filter((entry) => entry.currentQty > entry.allowableQty)
  const warnings = tooMany.map((entry) => {
    const unit = unitOf(entry)
    return `${entry.productName} 수량 초과 (허용 ${entry.allowableQty}${unit} / 현재 ${entry.currentQty}${unit})`
  })
  // Sensors are judged by days instead of pieces: 7 sensors of 14 days last 98 days, which exceeds
  // 90.
  if (sensor && sensor.currentSupplyDays > sensor.maxSupplyDays) {
    warnings.push(`연속혈당측정 지급일수 초과 (${sensor.currentSupplyDays}일 / ${sensor.maxSupplyDays}일)`)
  }
  return warnings
}

/**
 * The conditions mirror those of `warningsOf`, so a judged line or a sensor gets either a warning
 * or a guide, never both. Change the comparisons together.
 */
export function purchaseGuidesOf({ judged, sensor, isStored }: SupportView): string[] {
  const guides = judged
    .filter((entry) => entry.currentQty <= entry.allowableQty)
    .map((entry) => guide(isStored, entry.productName, entry.allowableQty, entry.currentQty, unitOf(entry)))
  if (sensor && sensor.currentSupplyDays <= sensor.maxSupplyDays)
    guides.push(guide(isStored, sensor.productName, coveredSensors(sensor), sensor.neededQuantity, '개'))
  return guides
}

/** Names the missing inputs for the allowed quantities. */
export function quantityGuideOf(
  calc: DiabetesCalc,
  { allowed, days, supplies, isStored }: SupportView,
): string {
  // Comes before the other hints, since no prescription input can replace the number of pieces in
  // a box.
  const boxes = supplies.filter(lacksPieces).map(({ item }) => item.name)
  if (boxes.length)
    return `박스당 개수가 없어 구매 가능 수량을 계산할 수 없습니다: ${boxes.join(', ')}. 재고 관리에서 박스당 개수를 입력해주세요.`
  if (isStored || supplies.length === 0) return ''
  // Type and days are requested first; the daily counts are mentioned only once both are there.
  const first = [!calc.diabetesType && '당뇨 유형', days <= 0 && '총 처방일수'].filter(Boolean)
  if (first.length > 0) {
    return `가져온 당뇨 품목의 구매 가능 수량을 계산하려면 먼저 ${first.join(', ')}을(를) 입력하세요. 수량은 1개로 채워져 있으니 실제 처방 수량으로 조정하세요.`
  }
  const lacks = (type: 'blood' | 'insulin') =>
    allowed.some((entry) => entry.countMissing && entry.countType === type)
  const counts = [lacks('blood') && '혈당검사 횟수', lacks('insulin') && '인슐린주사 횟수'].filter(Boolean)
  return counts.length > 0 ? `${counts.join(', ')}을(를) 입력하면 품목별 구매 가능 수량을 안내합니다.` : ''
}

/** What the patient pays for each line. The last line gets the rounding difference. */
export function patientSharesOf({ items, sensor, sensorLine, totals }: SupportView): Map<OrderLine, number> {
  const shares = new Map<OrderLine, number>()
  if (sensor && sensorLine) shares.set(sensorLine, sensor.patientTotal)
  // Also prevents a division by zero below.
  if (totals.totalPurchase <= 0) return shares
  let left = totals.totalPatient
  items.forEach(({ line, itemTotal }, at) => {
    // Shares are proportional and rounded, so they may not add up. Three lines of 100 with 100 to
    // pay get 33 and 33, and the last takes the remaining 34. `left` must be reduced after it is
    // read, otherwise the last line would lose its own share.
    const share = Math.round((itemTotal * totals.totalPatient) / totals.totalPurchase)
    shares.set(line, at === items.length - 1 ? left : share)
    left -= share
  })
  return shares
}

/** The text of the collapsed panel. */
export function summaryOf(calc: DiabetesCalc, { days, items, sensor, totals }: SupportView) {
  const condition = [
    calc.diabetesType,
    calc.insulinUsage && `인슐린 ${calc.insulinUsage}`,
    days > 0 && `${days}일 처방`,
  ]
    .filter(Boolean)
    .join(' · ')
  // The order purchase, insurer, patient must match `labels` and the index 2 below. With nothing
  // supported the list is empty, so no metrics appear instead of three zeros.
  const amounts =
    sensor || items.length > 0
      ? [
          totals.totalPurchase + (sensor?.totalPurchase ?? 0),
          totals.totalInsurer + (sensor?.insurer ?? 0),
          totals.totalPatient + (sensor?.patientTotal ?? 0),
        ]
      : []
  const labels = ['실구입가', '공단부담', '본인부담']
  const metrics = amounts.map((value, index) => ({ label: labels[index], value, isPatient: index === 2 }))
  return { condition, metrics }
}

/** Lines whose quantity differs from the allowed quantity, with the allowed quantity. */
export function quantityCorrections(view: SupportView): [line: OrderLine, quantity: number][] {
  const { allowed, sensor, sensorLine } = view
  const covered = allowed
    .filter(({ countMissing }) => !countMissing)
    .map(({ line, allowableQty }): [OrderLine, number] => [line, allowableQty])
  if (sensor && sensorLine) covered.push([sensorLine, coveredSensors(sensor)])
  // An allowed quantity of 0 is skipped, so a correction never empties a line. The pairs hold the
  // line objects of the order itself, which lets the caller set the quantity directly.
  return covered.filter(([line, quantity]) => quantity > 0 && line.quantity !== quantity)
}
