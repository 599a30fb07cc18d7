/*
 * Turns the typed prescription of the diabetes tab into amounts for insurer and patient. The
 * predicates build on each other: the insulin pump is offered only where sensors are in use, and
 * sensors only where type and insulin usage allow them. The calculations go through these
 * predicates, so leftover ticks in the input do not change the result. Consumables share one cap,
 * while sensors are computed separately from the first sensor line. No function changes its input;
 * changeType and detectSensors return the prescription to use next.
 */
import { $format } from '@/core'
import {
  sensorDailyRate,
  sensorSupportOf,
  spreadCap,
  supportCapOf,
  type DiabetesType,
  type InsulinUsage,
  type Shares,
} from '@/claims'
import { matchSensorProduct } from '@/core/order/sensor-products'
import { wholeNumber } from '@/core/order/order-record'
import { purchaseTotal, type CalculatorLine } from './calculator-lines'

/** Input of the diabetes tab. Numbers are typed digits. */
interface PrescriptionInput {
  diabetesType: DiabetesType
  patientAge: string
  insulinUsage: InsulinUsage
  totalPeriodDays: string
  bloodTestCount: string
  insulinCount: string
  useCGM: boolean
  cgmProduct: string
  hasInsulinPump: boolean
}

export const emptyPrescription = (): PrescriptionInput => ({
  diabetesType: '',
  patientAge: '',
  insulinUsage: '',
  totalPeriodDays: '',
  bloodTestCount: '',
  insulinCount: '',
  useCGM: false,
  cgmProduct: '',
  hasInsulinPump: false,
})

/**
 * Type 2 never qualifies, and the other two types qualify only while insulin is given.
 */
export const offersSensors = ({ diabetesType, insulinUsage }: PrescriptionInput): boolean =>
  (diabetesType === '제1형' || diabetesType === '임신중') && insulinUsage === '투여'

/** Sensors count only where they are offered; a tick left over from another type has no effect. */
export const usesSensors = (input: PrescriptionInput): boolean => input.useCGM && offersSensors(input)

export const offersInsulinPump = (input: PrescriptionInput): boolean =>
  usesSensors(input) && input.diabetesType === '제1형' && wholeNumber(input.patientAge) < 19

/**
 * A pump tick left from a younger age is ignored: at 19 or above the pump is no longer offered, so
 * the rate is the one without it.
 */
export const sensorRate = (input: PrescriptionInput): number =>
  sensorDailyRate(wholeNumber(input.patientAge), offersInsulinPump(input) && input.hasInsulinPump)

/**
 * A blank age is passed as null, so that it is not taken for a typed number.
 */
export const capOf = (input: PrescriptionInput) =>
  supportCapOf({
    type: input.diabetesType,
    insulin: input.insulinUsage,
    age: input.patientAge === '' ? null : wholeNumber(input.patientAge),
    injections: wholeNumber(input.insulinCount),
    days: wholeNumber(input.totalPeriodDays),
  })

export interface SharesRow extends Shares {
  name: string
  qtyDesc: string
}

/**
 * For example, 3 boxes at 20,000 become "3박스 × 20,000원".
 */
const priced = (quantity: number, unit: string, price: number) => `${quantity}${unit} × ${$format.won(price)}`

export function consumableShares(lines: CalculatorLine[], capTotal: number): SharesRow[] {
  // The shares are matched to their lines by index below, so both lists must keep the same order
  // and length.
  const shares = spreadCap(lines.map(purchaseTotal), capTotal)
  return shares.map((share, index) => {
    const line = lines[index]
    return {
      name: line.name,
      qtyDesc: priced(line.quantity, line.isBox ? '박스' : '개', line.price),
      ...share,
    }
  })
}

const findSensorLine = (lines: CalculatorLine[]): CalculatorLine | undefined =>
  lines.find((line) => line.category.includes('연속혈당측정용'))

/** Shares of the first sensor line. A quantity of 0 counts as 1. */
export function sensorShares(input: PrescriptionInput, lines: CalculatorLine[]) {
  if (!usesSensors(input)) return null
  const line = findSensorLine(lines)
  // Type 1 under 19 gets 90%, everyone else 70%. The pump has no part in this; it only affects the
  // daily rate.
  const isChild = input.diabetesType === '제1형' && wholeNumber(input.patientAge) < 19
  const support = sensorSupportOf({
    product: input.cgmProduct,
    days: wholeNumber(input.totalPeriodDays),
    price: line?.price ?? 0,
    quantity: line?.quantity || 1,
    dailyRate: sensorRate(input),
    insurerPercent: isChild ? 90 : 70,
    rounding: 'up',
    pooled: true,
  })
  // Without a support result there is no row to show, the same answer as when sensors are not in
  // use.
  if (!support) return null
  const row: SharesRow = {
    name: support.productName,
    qtyDesc: priced(support.neededQuantity, '개', support.purchasePrice),
    itemTotal: support.totalPurchase,
    inCapAllocated: support.inCapAllocated,
    insurer: support.insurer,
    patientInCap: support.patientInCap,
    overCap: support.overCap,
    patientTotal: support.patientTotal,
  }
  return { insurerPercent: support.insurerPercent, row }
}

/** Also clears the input that depends on the old type. */
export function changeType(input: PrescriptionInput, type: DiabetesType): PrescriptionInput {
  // The injection count is cleared on every change, even if the same type is chosen again.
  const next = { ...input, diabetesType: type, insulinCount: '' }
  if (type === '제1형') return { ...next, insulinUsage: '투여' }
  // The sensor tick survives here, but it has no effect until insulin usage is chosen again,
  // because usesSensors requires it.
  if (type === '임신중') return { ...next, insulinUsage: '', hasInsulinPump: false }
  return { ...next, insulinUsage: '', useCGM: false, cgmProduct: '', hasInsulinPump: false }
}

/** If a line is a sensor, selects a sensor claim and fills in the missing conditions. */
export function detectSensors(input: PrescriptionInput, lines: CalculatorLine[]): PrescriptionInput {
  const line = findSensorLine(lines)
  // An existing tick is left alone, so calling this again does not overwrite what the user has
  // chosen since.
  if (!line || input.useCGM) return input
  // A blank type becomes type 1 with insulin given. For pregnancy only a blank usage is filled in.
  // Type 2 with a blank usage stays blank, so the tick set here does not lead to a sensor claim.
  return {
    ...input,
    diabetesType: input.diabetesType || '제1형',
    insulinUsage:
      input.diabetesType === ''
        ? '투여'
        : input.insulinUsage || (input.diabetesType === '임신중' ? '투여' : ''),
    useCGM: true,
    cgmProduct: matchSensorProduct(line.name, line.model) ?? input.cgmProduct,
  }
}
