import { reactive, ref, type Ref } from 'vue'
import { abortPrevious, companyKey, isCanceled } from '@/core'
import type { DateSpan } from '@/core/text/date-text'
import { countOrders, countOrdersOf } from './order-requests'
import { Tab, type OrderTab } from './order-tabs'

const claimKinds = ['oxygen', 'diabetes', 'assistance'] as const

/** The numbers of orders on the tabs; null while unknown. */
export function useTabCounts(range: Ref<DateSpan>) {
  const typeCounts = reactive<Record<(typeof claimKinds)[number], number | null>>({
    oxygen: null,
    diabetes: null,
    assistance: null,
  })
  /** Orders of all kinds, from the last response that contained their number. */
  const orderCount = ref<number | null>(null)

  async function fetchStatusCounts() {
    orderCount.value = (await countOrders(range.value, { silent: true })) ?? orderCount.value
  }

  const startCounting = abortPrevious()
  async function fetchTypeCounts() {
    const options = { signal: startCounting(), silent: true }
    try {
      const counts = await Promise.all(claimKinds.map((kind) => countOrdersOf(kind, range.value, options)))
      claimKinds.forEach((kind, index) => (typeCounts[kind] = counts[index]))
    } catch (error) {
      if (!isCanceled(error)) claimKinds.forEach((kind) => (typeCounts[kind] = null))
      throw error
    }
  }

  /** Range and number of orders at the last count of the kinds. */
  let counted = ''

  /** Runs after the list has loaded. Lists of orders already contain the total. Failures are only logged. */
  async function refreshCounts(shown: OrderTab): Promise<void> {
    if (!companyKey()) return console.warn('회사 정보가 없어 주문 건수를 세지 않습니다.')
    try {
      if (shown === Tab.returns || shown === Tab.repairs) await fetchStatusCounts()
      const now = [range.value.start, range.value.end, orderCount.value].join(' ')
      if (now === counted) return
      counted = now
      await fetchTypeCounts()
    } catch (error) {
      if (isCanceled(error)) return
      counted = ''
      console.error('주문 탭의 건수를 불러오지 못했습니다:', (error as Error).message)
    }
  }

  return { typeCounts, orderCount, refreshCounts }
}
