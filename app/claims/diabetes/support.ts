import type { DiabetesClaim } from '@bridge/server'
import { paysNoShare } from '@/core/order/insured-share'
import { dayOf } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import { percentOf } from '@/core/text/money'
import {
  ageFromResidentNumber,
  dailyCapOf,
  notApplicableMessage,
  sumOf,
  type DiabetesType,
  type InsulinUsage,
} from './amounts'
import { sensorProductIn, sensorDaysOf } from '@/core/order/sensor-products'
import { isSensorClaim } from './record'

/** The insurer's table of daily amounts. Each row ends with an example from which its amount is calculated. */
const CAP_ROWS = [
  ['t1-child', '제1형', '만 19세 미만', '투여', ['제1형', 10, '투여', 1]],
  ['t1-adult', '제1형', '만 19세 이상', '투여', ['제1형', 30, '투여', 1]],
  ['t2-child-ins', '제2형', '만 19세 미만', '투여', ['제2형', 10, '투여', 1]],
  ['t2-child-no', '제2형', '만 19세 미만', '미투여', ['제2형', 10, '미투여', 0]],
  ['t2-adult-1', '제2형', '만 19세 이상', '하루 1회', ['제2형', 30, '투여', 1]],
  ['t2-adult-2', '제2형', '만 19세 이상', '하루 2회', ['제2형', 30, '투여', 2]],
  ['t2-adult-3', '제2형', '만 19세 이상', '하루 3회 이상', ['제2형', 30, '투여', 3]],
  ['gdm-ins', '임신성', '나이 무관', '투여', ['임신중', null, '투여', 1]],
  ['gdm-no', '임신성', '나이 무관', '미투여', ['임신중', null, '미투여', 0]],
] as const

export const DIABETES_CAP_TABLE = CAP_ROWS.map(
  ([key, type, ages, uses, [kind, age, insulin, injections]]) => ({
    key,
    type,
    age: ages,
    insulin: uses,
    amount: dailyCapOf({ type: kind, age, insulin, injections }) ?? 0,
  }),
)

/** "하루 2회" → 2 */
export const countOfDigits = (value: unknown): number => Number(digitsOf(value))

function diabetesTypeOf(stored: string | null | undefined): DiabetesType {
  const text = stored ?? ''
  return text.includes('1형')
    ? '제1형'
    : text.includes('2형')
      ? '제2형'
      : text.includes('임신')
        ? '임신중'
        : ''
}

interface Case {
  type: DiabetesType
  insulin: InsulinUsage
  age: number | null
  injections: number
}

/** Key of the table row that applies to a patient; "" for none. */
function capRowOf({ type, insulin, age, injections }: Case): string {
  const injects = insulin === '투여'
  if (type === '임신중') return injects ? 'gdm-ins' : 'gdm-no'
  if (!type || age === null) return ''
  const isChild = age < 19
  if (type === '제1형') return injects ? (isChild ? 't1-child' : 't1-adult') : ''
  if (isChild) return injects ? 't2-child-ins' : 't2-child-no'
  return injects && injections > 0 ? `t2-adult-${Math.min(injections, 3)}` : ''
}

/** Why the amount cannot be calculated yet. */
function capMissingReason({ type, insulin, age, injections }: Case): string {
  if (type && type !== '임신중' && age === null)
    return '주민번호로 나이를 알 수 없어 기준금액을 정할 수 없습니다. 수급자 주민번호를 확인하세요.'
  if (type === '제2형' && age !== null && age >= 19 && insulin === '투여' && !injections)
    return '만 19세 이상 제2형은 하루 인슐린 투여 횟수로 기준금액이 정해집니다. 투여 횟수를 입력하세요.'
  return ''
}

/** The insurer's share of the capped amount. */
const insurerPercentOf = (patientType: string): number => (paysNoShare(patientType) ? 100 : 90)

const totalsOf = (claim: DiabetesClaim) => {
  const days = countOfDigits(claim.payment_days)
  const tests = countOfDigits(claim.blood_count)
  const injections = countOfDigits(claim.insulin_count)
  // The prescription's counts are stored with its sensor claim, too.
  const [blood, insulin] = isSensorClaim(claim) ? [0, 0] : [days * tests, days * injections]
  return { days, tests, injections, blood, insulin }
}

interface OrderFacts {
  /** All claims of the order. */
  claims?: readonly DiabetesClaim[]
  patientType?: string
  /** Names of the order's products. */
  products?: string
  /** "YYYY-MM-DD". Replaces a missing purchase date of the claim. */
  orderedOn?: string
}

/**
 * The insurer's support for a claim, and the quantities that the prescription covers. Null if data is missing. For sensors
 * only `sensors` applies, not the amounts.
 */
export function claimSupport(
  claim: DiabetesClaim,
  { claims = [], patientType = '', products = '', orderedOn = '' }: OrderFacts,
) {
  const type = diabetesTypeOf(claim.diabetes_type)
  const insulin = claim.insulin_type ?? ''
  const { days, tests, injections, blood, insulin: needles } = totalsOf(claim)
  if (!type || !insulin || !days) return null

  // The age at the purchase counts.
  const age = ageFromResidentNumber(claim.number, dayOf(claim.purchase_date) || orderedOn || undefined)
  const patient = { type, insulin, age, injections }
  const notSupported = notApplicableMessage(patient)
  const dailyCap = dailyCapOf(patient)
  const capTotal = (dailyCap ?? 0) * days
  const insurerPercent = insurerPercentOf(patientType)
  const insurer = percentOf(capTotal, insurerPercent)
  const isOther = (other: DiabetesClaim) =>
    other.num !== claim.num && isSensorClaim(other) === isSensorClaim(claim)
  const others = claims.filter(isOther).map(totalsOf)
  const sensor = products.split(',').map(sensorProductIn).find(Boolean)
  const wearing = sensorDaysOf(sensor ?? '')
  return {
    /** What the amount depends on. */
    terms: [
      type === '임신중' ? '임신성 당뇨' : `${type} 당뇨`,
      age === null ? '나이 알 수 없음' : `만 ${age}세`,
      insulin === '투여' && injections ? `인슐린 투여 하루 ${injections}회` : `인슐린 ${insulin}`,
      `자격 ${patientType || '일반'}`,
    ],
    notSupported,
    capRow: notSupported ? '' : capRowOf(patient),
    capMissing: notSupported || dailyCap !== null ? '' : capMissingReason(patient),
    dailyCap,
    days,
    capTotal,
    insurerPercent,
    insurer,
    patient: capTotal - insurer,
    blood: { total: blood, formula: blood ? `하루 ${tests}회 × ${days}일 =` : '' },
    insulin: { total: needles, formula: needles ? `하루 ${injections}회 × ${days}일 =` : '' },
    /** The count is rounded up, unlike in the order form. */
    sensors: isSensorClaim(claim)
      ? {
          days: wearing,
          count: wearing ? Math.ceil(days / wearing) : 0,
          formula: wearing ? `${days}일 ÷ 센서 ${wearing}일` : '',
        }
      : null,
    earlier: {
      count: others.length,
      blood: sumOf(others.map((other) => other.blood)),
      insulin: sumOf(others.map((other) => other.insulin)),
    },
  }
}
export type ClaimSupport = NonNullable<ReturnType<typeof claimSupport>>
