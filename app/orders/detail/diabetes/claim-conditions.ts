import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { DiabetesClaim, DiabetesClaimRecord } from '@bridge/server'
import { hasSeparateSensorClaim, isSensorClaim } from '@/claims'
import {
  $dialog,
  $toast,
  ask,
  isReported,
  mergeEdits,
  saveCompared,
  stableStringify,
  type Conflict,
  type EditRequest,
} from '@/core'
import { dayOf } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import { enteredClaim } from '@/claims'
import { blankCalc, claimTypeOf, conditionsOf, useSupport, type DiabetesCalc } from '../../diabetes/support'
import { sensorLineOf } from '../../diabetes/support-view'
import { plainPhone, wholeNumber } from '@/core/order/order-record'
import type { StoredOrderState } from '../record/stored-order'

const LABELS = {
  diabetesType: '당뇨 구분',
  insulinUsage: '인슐린 투여여부',
  bloodTestCount: '혈당검사횟수',
  insulinCount: '인슐린주사횟수',
  totalPeriodDays: '총 처방기간',
  useCGM: '연속혈당측정',
}

/** The prescription in the order's claim. It is edited in the diabetes panel and stored with the order. */
export function useClaimConditions(order: StoredOrderState) {
  const calc = reactive(blankCalc())
  /** One claim, or separate ones for sensors and supplies. */
  const claims = shallowRef<readonly DiabetesClaim[]>([])
  const support = useSupport({
    calc,
    isStored: true,
    isApart: () => hasSeparateSensorClaim(claims.value),
    lines: () => order.lines,
    residentNumber: () => order.fields.number,
    purchasedOn: () =>
      dayOf((claims.value.at(0) ?? enteredClaim(order.stored))?.purchase_date) ||
      dayOf(order.fields.orderdate),
  })

  const conditions = (of: DiabetesCalc) => ({
    diabetesType: of.diabetesType,
    insulinUsage: of.insulinUsage,
    bloodTestCount: wholeNumber(of.bloodTestCount),
    insulinCount: wholeNumber(of.insulinCount),
    totalPeriodDays: wholeNumber(of.totalPeriodDays),
    useCGM: of.useCGM,
  })
  const hadSensor = ref(false)
  watch(
    () => order.storedLines,
    (lines) => (hadSensor.value ||= !!sensorLineOf(lines)),
    { immediate: true, flush: 'sync' },
  )
  const isSensorGone = () => hadSensor.value && !support.view.sensorLine
  /**
   * If the sensor was removed from the order, a single claim becomes one for supplies. A separate sensor claim stays one,
   * because the supplies would be claimed twice.
   */
  const conditionsNow = () =>
    conditions({ ...calc, useCGM: calc.useCGM && (claims.value.length > 1 || !isSensorGone()) })
  type Conditions = ReturnType<typeof conditions>
  const recordOf = ({ diabetesType, insulinUsage, useCGM, ...counts }: Conditions): DiabetesClaimRecord => ({
    diabetesType: claimTypeOf(diabetesType),
    insulinType: insulinUsage,
    bloodSugarCount: counts.bloodTestCount,
    insulinInjectionCount: counts.insulinCount,
    paymentDays: counts.totalPeriodDays,
    continuousGlucose: useCGM ? 1 : 0,
  })
  const stored = ref(conditions(calc))
  const isChanged = computed(() => stableStringify(conditionsNow()) !== stableStringify(stored.value))

  /** Claim data from the order form that isn't shown here. It doesn't apply to another customer. */
  function enteredFacts(): DiabetesClaimRecord | undefined {
    const { diabetes_claim_info: info, name, number } = order.stored
    const isOtherCustomer = name !== order.fields.name && digitsOf(number) !== digitsOf(order.fields.number)
    if (!info || isOtherCustomer) return
    const { prescriptionDate, purchaseDate, useStartDate, diseaseCode, doctorLicense, specialistLicense } =
      info
    return { prescriptionDate, purchaseDate, useStartDate, diseaseCode, doctorLicense, specialistLicense }
  }

  /** Merges the stored prescription with the edits. Returns the order's claim, if any, and the conflicts. */
  async function read() {
    const { data } = await ask('GET /diabetesClaimData/:orderId', { orderId: order.id }, { silent: true })
    claims.value = data
    const claim = data.at(0)
    const current = claim ?? enteredClaim(order.stored)
    if (!current) return { claim, conflicts: [] as Conflict[] }
    const mine = conditionsNow()
    const useSensors = Boolean(current.continuous_glucose)
    const theirs = conditions({ ...calc, ...conditionsOf(current), useCGM: useSensors })
    const { merged, conflicts, base } = mergeEdits(stored.value, mine, theirs)
    const { useCGM, ...others } = merged
    Object.assign(calc, others)
    if (useCGM !== calc.useCGM) support.setSensors(useCGM)
    stored.value = base
    return {
      claim,
      conflicts: conflicts.map((name) => ({ label: LABELS[name], theirs: theirs[name], mine: mine[name] })),
    }
  }
  /** The patient's share is unknown until the prescription is loaded. */
  const reading = reactive({ phase: 'loading' as 'loading' | 'ready' | 'failed', load })
  async function load(): Promise<void> {
    reading.phase = 'loading'
    try {
      await read()
      reading.phase = 'ready'
    } catch (error) {
      console.error('당뇨 청구 정보 조회 중 오류:', (error as Error).message)
      reading.phase = 'failed'
    }
  }
  void load()

  async function store(claim: DiabetesClaim | undefined, request: EditRequest): Promise<void> {
    const sent = conditionsNow()
    if (!claim) {
      const { name, number, phone1 } = order.fields
      const patient = {
        name,
        residentNumber: number.replaceAll('-', '') || null,
        phone: plainPhone(phone1) || null,
      }
      const record = { orderId: order.id, ...patient, ...enteredFacts(), ...recordOf(sent) }
      await ask('POST /diabetesClaimData', record, { silent: true })
    } else if (isChanged.value) {
      const { num } = claim
      await ask('PUT /diabetesClaimData/:num', { num, ...recordOf(sent) }, request)
    }
    stored.value = sent
    if (!isSensorGone()) return
    hadSensor.value = false
    if (
      claims.value.length > 1 &&
      claims.value.some((one) => isSensorClaim(one) && one.status !== '청구완료')
    )
      await $dialog.alert(
        'warning',
        '센서 청구 이력이 남아 있습니다',
        '주문에서 연속혈당측정용 전극이 빠졌습니다.\n청구 정보에서 전극의 청구 이력을 확인해주세요.',
      )
  }

  order.trackChanges(() => isChanged.value)
  order.onSaved(async () => {
    try {
      // Another window may have created the claim since.
      const compare = async () => {
        const found = await read()
        reading.phase = 'ready'
        return { ...found, isNew: !found.claim }
      }
      const isStored = await saveCompared(compare, ({ claim }, request) => store(claim, request))
      if (isStored === false) $toast.warning('처방 정보는 저장하지 않았습니다', '주문은 저장되었습니다.')
    } catch (error) {
      if (isReported(error)) return
      console.error('당뇨 청구 정보 저장 중 오류:', (error as Error).message)
      $toast.error('처방 정보 저장 실패', '주문은 저장되었습니다. 처방 정보는 다시 저장해주세요.')
    }
  })

  return { support, reading }
}
