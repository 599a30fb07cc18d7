/*
 * Works out how the cost of diabetes supplies is divided between insurer and patient. For
 * consumables, `dailyCapOf` turns the prescription into won per day, `supportCapOf` multiplies
 * that by the days, and `spreadCap` or `diabetesTotalsOf` divides a purchase under the resulting
 * cap. Sensors take a separate path through `sensorSupportOf`, whose cap depends on how long one
 * sensor is worn. The functions share no state, and a null result means that nothing is paid or
 * data is missing, which callers must keep apart from an amount of zero.
 */
import { digitsOf } from '@/core/text/digits'
import { todayInKorea } from '@/core/text/format'
import { percentOf, proportionOf } from '@/core/text/money'
import { textOf } from '@/core/order/order-record'
import { sensorDaysOf } from '@/core/order/sensor-products'

export type DiabetesType = '' | '제1형' | '제2형' | '임신중'
export type InsulinUsage = '' | '투여' | '미투여'

export const DIABETES_TYPES = [
  { value: '제1형', label: '제1형 당뇨병' },
  { value: '제2형', label: '제2형 당뇨병' },
  { value: '임신중', label: '임신 중 당뇨병' },
] as const
export const INSULIN_USES = [
  { key: '투여', label: '투여' },
  { key: '미투여', label: '미투여' },
] as const

/** Age in full years. Null for a care certificate number, which begins with a letter. */
export function ageFromResidentNumber(value: unknown, today = todayInKorea()): number | null {
  const text = textOf(value)
  const digits = digitsOf(text)
  // Seven digits are the least that will do: six for the birth date and one for the century. The
  // letter is tested as well, because the digits after it could pass for a birth date.
  if (/^[A-Za-z]/.test(text) || digits.length < 7) return null
  // The seventh digit selects the century. In 0503154 it is 4, so the year 05 means 2005.
  const century = '1256'.includes(digits[6]) ? 1900 : '3478'.includes(digits[6]) ? 2000 : 1800
  const [year, month, day] = [0, 2, 4].map((at) => Number(digits.slice(at, at + 2)))
  if (month < 1 || month > 12 || day < 1 || day > 31) return null
  const [thisYear, thisMonth, thisDay] = today.split('-').map(Number)
  // The birthday itself already counts as a full year.
  const hadBirthday = thisMonth > month || (thisMonth === month && thisDay >= day)
  const age = thisYear - (century + year) - (hadBirthday ? 0 : 1)
  // A birth date after `today` gives null, not a negative age.
  return age < 0 ? null : age
}

interface Prescription {
  type: DiabetesType
  insulin: InsulinUsage
  /** Null if unknown. A screen that assumes an adult passes 19. */
  age: number | null
  /** Injections a day. */
  injections: number
  days: number
}

/** Won per day; null if nothing is paid or data is missing. */
export function dailyCapOf({ type, insulin, age, injections }: Omit<Prescription, 'days'>): number | null {
  if (!type || !insulin) return null
  const injects = insulin === '투여'
  // Must come before the age test, because the amount in pregnancy does not depend on age and has
  // to work without one.
  if (type === '임신중') return injects ? 2500 : 1300
  if (age === null) return null
  const isChild = age < 19
  if (type === '제1형') return injects ? (isChild ? 4500 : 2500) : null
  // Children with the second type are paid even without insulin, and their injections are not
  // looked at.
  if (isChild) return injects ? 2500 : 1300
  // From here on the patient is an adult with the second type, for whom the number of injections
  // sets the amount.
  if (!injects || injections < 1) return null
  return injections >= 3 ? 2500 : injections === 2 ? 1800 : 900
}

interface SupportCap {
  dailyCap: number
  totalDays: number
  capTotal: number
}

export function supportCapOf(prescription: Prescription): SupportCap | null {
  // Without days there is no cap. A daily 2,500 for 90 days gives 225,000.
  const dailyCap = prescription.days > 0 ? dailyCapOf(prescription) : null
  return dailyCap === null
    ? null
    : { dailyCap, totalDays: prescription.days, capTotal: dailyCap * prescription.days }
}

export function notApplicableMessage({
  type,
  insulin,
  age,
}: Pick<Prescription, 'type' | 'insulin' | 'age'>): string {
  if (insulin !== '미투여') return ''
  if (type === '제1형') return '제1형 당뇨병환자 인슐린 미투여자는 해당사항 없습니다.'
  // An unknown age gives no message, since the patient could be a child, for whom this case is
  // paid.
  if (type === '제2형' && age !== null && age >= 19) {
    return '제2형 당뇨병환자 만 19세 이상 인슐린 미투여자는 해당사항 없습니다.'
  }
  return ''
}

export interface Shares {
  itemTotal: number
  inCapAllocated: number
  insurer: number
  patientInCap: number
  overCap: number
  patientTotal: number
}

/**
 * All patient shares are derived here from the insurer's share. As long as the allocated part does
 * not exceed the item, `insurer` and `patientTotal` add up to `itemTotal`.
 */
const sharesOf = (itemTotal: number, inCapAllocated: number, insurer: number): Shares => {
  const patientInCap = inCapAllocated - insurer
  const overCap = Math.max(0, itemTotal - inCapAllocated)
  return { itemTotal, inCapAllocated, insurer, patientInCap, overCap, patientTotal: patientInCap + overCap }
}

export const sumOf = (amounts: number[]): number => amounts.reduce((sum, amount) => sum + amount, 0)

/** The insurer's share of consumables within the cap. */
const INSURER_PERCENT = 90

/** Spreads the cap over the items of a purchase. The last item takes the rounding differences, so that the columns add up. */
export function spreadCap(itemTotals: number[], capTotal: number): Shares[] {
  const purchase = sumOf(itemTotals)
  const inCap = Math.min(capTotal, purchase)
  // An empty or free purchase and a cap of zero give an empty list, so callers cannot expect one
  // entry per item. It also keeps the division below from having a purchase of zero.
  if (inCap <= 0) return []
  const last = itemTotals.length - 1
  // Replaces the last amount by the total less all the others.
  const takeRest = (amounts: number[], total: number) =>
    amounts.map((amount, index) => (index === last ? total - sumOf(amounts.slice(0, last)) : amount))

  const allocated = takeRest(
    itemTotals.map((amount) => proportionOf(amount, inCap, purchase)),
    inCap,
  )
  // The total is taken from the whole covered sum, not from rounded parts, so it agrees with
  // `totalInsurer` of `diabetesTotalsOf`.
  const insurer = takeRest(
    allocated.map((amount) => percentOf(amount, INSURER_PERCENT)),
    percentOf(inCap, INSURER_PERCENT),
  )
  // The rest for the last item can leave its range. Twelve items of 5 won round to 5 each, while
  // the total is 54, so the last would get 54 - 55 = -1; the limits make that 0.
  return itemTotals.map((amount, index) =>
    sharesOf(amount, allocated[index], Math.min(Math.max(insurer[index], 0), allocated[index])),
  )
}

interface DiabetesTotals {
  totalPurchase: number
  inCapTotal: number
  totalInsurer: number
  totalPatientInCap: number
  totalOverCap: number
  totalPatient: number
}

/** The shares of a whole purchase. */
export function diabetesTotalsOf(
  totalPurchase: number,
  capTotal: number,
  insurerPercent = INSURER_PERCENT,
): DiabetesTotals {
  const inCapTotal = Math.min(capTotal, totalPurchase)
  // Only this amount is rounded. The patient's share is the difference, so the two always add up
  // to the covered sum.
  const totalInsurer = percentOf(inCapTotal, insurerPercent)
  const totalPatientInCap = inCapTotal - totalInsurer
  const totalOverCap = Math.max(0, totalPurchase - inCapTotal)
  const totalPatient = totalPatientInCap + totalOverCap
  return { totalPurchase, inCapTotal, totalInsurer, totalPatientInCap, totalOverCap, totalPatient }
}

/** Won per sensor day. */
export const sensorDailyRate = (age: number | null, hasInsulinPump: boolean): number =>
  (age ?? 0) < 19 && hasInsulinPump ? 11_000 : 10_000

interface SensorPurchase {
  product: string
  /** Prescribed days. */
  days: number
  price: number
  quantity: number
  dailyRate: number
  insurerPercent: number
  /** Whether a last, partly needed sensor is paid (the calculator) or not (the order form). */
  rounding: 'up' | 'down'
  /** Whether sensors beyond the allowed quantity can use the rest of the cap (the calculator). */
  pooled?: boolean
}

export function sensorSupportOf(purchase: SensorPurchase) {
  const { days, price, quantity, dailyRate, insurerPercent } = purchase
  const usableDays = sensorDaysOf(purchase.product)
  // Also ends here for a product to which `sensorDaysOf` assigns no days, which would otherwise be
  // a divisor of zero.
  if (days <= 0 || usableDays <= 0 || price <= 0 || quantity <= 0) return null

  // For 90 days and a sensor worn for 14, the quotient of 6.43 becomes 6 or 7.
  const allowedQuantity = Math[purchase.rounding === 'up' ? 'ceil' : 'floor'](days / usableDays)
  const standardPerUnit = dailyRate * usableDays
  // Depends on the allowed quantity, not on the purchased one: 10,000 × 14 × 6 = 840,000, even if
  // only two are bought.
  const capTotal = standardPerUnit * allowedQuantity
  // With 7 allowed and 8 bought at 100,000, pooling counts 800,000 towards the cap, otherwise
  // 700,000.
  const inCapQty = purchase.pooled ? quantity : Math.min(quantity, allowedQuantity)
  const totalPurchase = price * quantity
  const inCapAllocated = Math.min(capTotal, price * inCapQty)
  const insurer = percentOf(inCapAllocated, insurerPercent)
  // Takes the full purchase, so that sensors which do not count towards the cap end up in
  // `overCap`.
  const { patientInCap, overCap, patientTotal } = sharesOf(totalPurchase, inCapAllocated, insurer)
  return {
    productName: purchase.product,
    usableDays,
    dailyRate,
    standardPerUnit,
    neededQuantity: quantity,
    currentSupplyDays: usableDays * quantity,
    maxSupplyDays: days,
    capTotal,
    allowedQuantity,
    inCapQty,
    excessQty: Math.max(0, quantity - allowedQuantity),
    purchasePrice: price,
    totalPurchase,
    inCapAllocated,
    insurerPercent,
    insurer,
    patientInCap,
    overCap,
    patientTotal,
  }
}
