import { computed, reactive, ref, watch } from 'vue'
import type { DiabetesClaimRecord } from '@bridge/server'
import {
  $dialog,
  $toast,
  ask,
  askAboutClashes,
  contentOf,
  isReported,
  mergeEdits,
  storeCompared,
  type Clash,
} from '@/core'
import { blankCalc, claimTypeOf, conditionsOf, useSupport, type DiabetesCalc } from '../../diabetes/support'
import { sensorLineOf } from '../../diabetes/support-view'
import { plainPhone, wholeNumber } from '../../shared/order-record'
import type { StoredOrderState } from '../record/stored-order'

const LABELS = {
  diabetesType: '당뇨 구분',
  insulinUsage: '인슐린 투여여부',
  bloodTestCount: '혈당검사횟수',
  insulinCount: '인슐린주사횟수',
  totalPeriodDays: '총 처방기간',
  useCGM: '연속혈당측정',
}

/** The prescription that the order's claim holds: read with the page, changed in its panel, stored with the order. */
export function useClaimConditions(order: StoredOrderState) {
  const calc = reactive(blankCalc())
  const support = useSupport({
    calc,
    isStored: true,
    lines: () => order.lines,
    residentNumber: () => order.fields.number,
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
    (lines) => (hadSensor.value ||= !!sensorLineOf(lines, true)),
    { immediate: true, flush: 'sync' },
  )
  const isSensorGone = () => hadSensor.value && !support.view.sensorLine
  /** Such as one for the sensors and one for the supplies. */
  const hasSeveralClaims = ref(false)
  /** A sensor that was taken out of the order is claimed no longer; but the supplies are never claimed twice. */
  const conditionsNow = () =>
    conditions({ ...calc, useCGM: calc.useCGM && (hasSeveralClaims.value || !isSensorGone()) })
  const recordOf = (): DiabetesClaimRecord => {
    const { diabetesType, insulinUsage, useCGM, ...counts } = conditionsNow()
    return {
      diabetesType: claimTypeOf(diabetesType),
      insulinType: insulinUsage,
      bloodSugarCount: counts.bloodTestCount,
      insulinInjectionCount: counts.insulinCount,
      paymentDays: counts.totalPeriodDays,
      continuousGlucose: useCGM ? 1 : 0,
    }
  }
  const stored = ref(conditions(calc))
  const isChanged = computed(() => contentOf(conditionsNow()) !== contentOf(stored.value))

  /** Takes over what was left alone here. `num` is the order's claim, null while it has none. */
  async function read(): Promise<{ num: number | null; clashes: Clash[]; hasSensorClaim?: boolean }> {
    const { data } = await ask('GET /diabetesClaimData/:orderId', { orderId: order.id }, { silent: true })
    hasSeveralClaims.value = data.length > 1
    if (!data[0]) return { num: null, clashes: [] }
    const mine = conditionsNow()
    const useSensors = Boolean(data[0].continuous_glucose)
    const theirs = conditions({ ...calc, ...conditionsOf(data[0]), useCGM: useSensors })
    const { merged, clashes, base } = mergeEdits(stored.value, mine, theirs)
    const { useCGM, ...others } = merged
    Object.assign(calc, others)
    if (useCGM !== calc.useCGM) support.setSensors(useCGM)
    stored.value = base
    return {
      num: data[0].num,
      hasSensorClaim: data.some((claim) => claim.continuous_glucose && claim.status !== '청구완료'),
      clashes: clashes.map((name) => ({ label: LABELS[name], theirs: theirs[name], mine: mine[name] })),
    }
  }
  read().catch((error: Error) => console.error('당뇨 청구 정보 조회 중 오류:', error.message))

  async function store(): Promise<void> {
    // Another window may have begun the claim since: it is never begun twice.
    const { num, clashes, hasSensorClaim } = await read()
    const sent = conditionsNow()
    if (num === null) {
      const { name, number, phone1 } = order.fields
      const patient = {
        name,
        residentNumber: number.replaceAll('-', '') || null,
        phone: plainPhone(phone1) || null,
      }
      await ask('POST /diabetesClaimData', { orderId: order.id, ...patient, ...recordOf() }, { silent: true })
    } else if (isChanged.value) {
      if (clashes.length && !(await askAboutClashes(clashes)))
        return void $toast.warning('처방 정보는 저장하지 않았습니다', '주문은 저장되었습니다.')
      await ask('PUT /diabetesClaimData/:num', { num, ...recordOf() }, { silent: true })
    }
    stored.value = sent
    if (!isSensorGone()) return
    hadSensor.value = false
    if (hasSeveralClaims.value && hasSensorClaim)
      await $dialog.alert(
        'warning',
        '센서 청구 이력이 남아 있습니다',
        '주문에서 연속혈당측정용 전극이 빠졌습니다.\n청구 정보에서 전극의 청구 이력을 확인해주세요.',
      )
  }

  order.alsoChanged(() => isChanged.value)
  order.onSaved(async () => {
    try {
      await storeCompared(store)
    } catch (error) {
      if (isReported(error)) return
      console.error('당뇨 청구 정보 저장 중 오류:', (error as Error).message)
      $toast.error('처방 정보 저장 실패', '주문은 저장되었습니다. 처방 정보는 다시 저장해주세요.')
    }
  })

  return support
}
