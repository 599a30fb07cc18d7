import { computed, reactive, watch } from 'vue'
import type { DiabetesClaim } from '@bridge/server'
import type { OrderLine } from '@/core/order/line'
import { wordsOf } from '@/core/order/line-kinds'
import { ageFromResidentNumber, claimedLines, type DiabetesType, type InsulinUsage } from '@/claims'
import { matchSensorProduct, sensorProductIn } from '@/core/order/sensor-products'
import { purchaseGuidesOf, quantityGuideOf, summaryOf, supportView, warningsOf } from './support-view'

/** Prescription data, as entered. */
export interface DiabetesCalc {
  diabetesType: DiabetesType
  patientAge: string
  insulinUsage: InsulinUsage
  totalPeriodDays: number | string
  bloodTestCount: number | string
  insulinCount: number | string
  useCGM: boolean
  cgmProduct: string
  hasInsulinPump: boolean
}

const WITHOUT_SENSORS = { useCGM: false, cgmProduct: '', hasInsulinPump: false }

export const blankCalc = (): DiabetesCalc => ({
  diabetesType: '',
  patientAge: '',
  insulinUsage: '',
  totalPeriodDays: 90,
  bloodTestCount: 0,
  insulinCount: 0,
  ...WITHOUT_SENSORS,
})

/** Insurance support for the lines of an order under a prescription. It is updated with both. */
export function useSupport(order: {
  calc: DiabetesCalc
  lines: () => OrderLine[]
  residentNumber: () => string
  /** "YYYY-MM-DD" or "". The patient's age on this day applies. */
  purchasedOn: () => string
  isStored?: boolean
}) {
  const { calc, isStored } = order
  const residentAge = computed(() =>
    ageFromResidentNumber(order.residentNumber(), order.purchasedOn() || undefined),
  )
  const knownAge = () => (residentAge.value === null ? '' : String(residentAge.value))
  watch([order.residentNumber, order.purchasedOn], () => (calc.patientAge = knownAge() || calc.patientAge), {
    immediate: true,
    flush: 'sync',
  })
  const view = computed(() => supportView(calc, order.lines(), isStored))

  const sensorProductOf = ({ item }: OrderLine) =>
    sensorProductIn(wordsOf(item)) ?? matchSensorProduct(item.name, item.model)
  const chooseSensorFor = (line: OrderLine | undefined) =>
    (calc.cgmProduct = (line && sensorProductOf(line)) || calc.cgmProduct)

  return reactive({
    calc,
    view,
    warnings: computed(() => warningsOf(view.value)),
    purchaseGuides: computed(() => purchaseGuidesOf(view.value)),
    quantityGuide: computed(() => quantityGuideOf(calc, view.value)),
    summary: computed(() => summaryOf(calc, view.value)),
    /** Clears the inputs for the previous type, except a known age. */
    handleDiabetesTypeChange(type: DiabetesType) {
      const unanswered = { insulinUsage: '', patientAge: knownAge(), insulinCount: 0 } as const
      Object.assign(calc, unanswered, WITHOUT_SENSORS, { diabetesType: type })
    },
    chooseSensorFor,
    setSensors(use: boolean) {
      if (!use) return Object.assign(calc, WITHOUT_SENSORS)
      calc.useCGM = true
      if (!calc.cgmProduct) chooseSensorFor(view.value.sensorLine)
    },
  })
}
export type DiabetesSupport = ReturnType<typeof useSupport>

/**
 * The claims that an order needs: true for sensors, false for other supplies. They are claimed separately. An order without sensors
 * and supplies needs one, too.
 */
export function neededClaims(lines: readonly OrderLine[], usesSensors: boolean): boolean[] {
  const has = (continuous_glucose: boolean) =>
    claimedLines('diabetes', { continuous_glucose }, lines).length > 0
  if (!has(false) && has(true)) return [true]
  return usesSensors && has(true) ? [false, true] : [false]
}

/** Names of the types in the calculation and in claims. */
const CLAIM_TYPES = { 제1형: '제1형당뇨', 제2형: '제2형당뇨', 임신중: '임신성당뇨' } as const
export type ClaimType = (typeof CLAIM_TYPES)[keyof typeof CLAIM_TYPES] | ''

export const claimTypeOf = (type: string): ClaimType => CLAIM_TYPES[type as keyof typeof CLAIM_TYPES] ?? ''

export const calcTypeOf = (claimType: string): DiabetesType =>
  (Object.entries(CLAIM_TYPES).find(([, name]) => name === claimType)?.[0] ?? '') as DiabetesType

/** Prescription data from a stored claim, without missing values. */
export function conditionsOf(claim: Partial<DiabetesClaim>): Partial<DiabetesCalc> {
  const conditions: Partial<DiabetesCalc> = {}
  if (claim.diabetes_type) conditions.diabetesType = calcTypeOf(claim.diabetes_type)
  if (claim.insulin_type) conditions.insulinUsage = claim.insulin_type
  if (claim.payment_days != null) conditions.totalPeriodDays = claim.payment_days
  if (claim.blood_count != null) conditions.bloodTestCount = claim.blood_count
  if (claim.insulin_count != null) conditions.insulinCount = claim.insulin_count
  return conditions
}
