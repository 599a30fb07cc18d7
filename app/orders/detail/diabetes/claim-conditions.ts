import { computed, reactive, ref } from 'vue'
import type { DiabetesClaimRecord } from '@bridge/server'
import { $toast, ask, isReported } from '@/core'
import { blankCalc, claimTypeOf, conditionsOf, useSupport } from '../../diabetes/support'
import { plainPhone, wholeNumber } from '../../shared/order-record'
import type { StoredOrderState } from '../record/stored-order'

/** The prescription that the order's claim holds: read with the page, changed in its panel, stored with the order. */
export function useClaimConditions(order: StoredOrderState) {
  const calc = reactive(blankCalc())
  const support = useSupport({
    calc,
    isStored: true,
    lines: () => order.lines,
    residentNumber: () => order.fields.number,
  })

  const recordOf = (): DiabetesClaimRecord => ({
    diabetesType: claimTypeOf(calc.diabetesType),
    insulinType: calc.insulinUsage,
    bloodSugarCount: wholeNumber(calc.bloodTestCount),
    insulinInjectionCount: wholeNumber(calc.insulinCount),
    paymentDays: wholeNumber(calc.totalPeriodDays),
    continuousGlucose: calc.useCGM ? 1 : 0,
  })
  const stored = ref(JSON.stringify(recordOf()))
  const isChanged = computed(() => JSON.stringify(recordOf()) !== stored.value)

  /** The number of the order's claim, null while it has none. What was typed meanwhile stays. */
  async function read(): Promise<number | null> {
    const { data } = await ask('GET /diabetesClaimData/:orderId', { orderId: order.id }, { silent: true })
    if (data[0] && !isChanged.value) {
      Object.assign(calc, conditionsOf(data[0]))
      if (data[0].continuous_glucose) support.setSensors(true)
      stored.value = JSON.stringify(recordOf())
    }
    return data[0]?.num ?? null
  }
  read().catch((error: Error) => console.error('당뇨 청구 정보 조회 중 오류:', error.message))

  order.alsoChanged(() => isChanged.value)
  order.onSaved(async () => {
    try {
      // Another window may have begun the claim since: it is never begun twice.
      const num = await read()
      const record = recordOf()
      if (num !== null) {
        if (isChanged.value) await ask('PUT /diabetesClaimData/:num', { num, ...record }, { silent: true })
      } else {
        const { name, number, phone1 } = order.fields
        const patient = {
          name,
          residentNumber: number.replaceAll('-', '') || null,
          phone: plainPhone(phone1) || null,
        }
        const claim = { orderId: order.id, ...patient, ...record }
        await ask('POST /diabetesClaimData', claim, { silent: true })
      }
      stored.value = JSON.stringify(record)
    } catch (error) {
      if (isReported(error)) return
      console.error('당뇨 청구 정보 저장 중 오류:', (error as Error).message)
      $toast.error('처방 정보 저장 실패', '주문은 저장되었습니다. 처방 정보는 다시 저장해주세요.')
    }
  })

  return support
}
