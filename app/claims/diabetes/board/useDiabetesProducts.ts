/*
 * Reads the company's diabetes items, gives each its kind, and derives the tabs, the visible list
 * and the figures from that one array. `load` runs on each activation and can be called again by
 * hand; a later call aborts the earlier one.
 */
import type { ListedItem } from '@bridge/server'
import { computed, onActivated, reactive, ref, shallowRef } from 'vue'
import { abortPrevious, failureReason, retryTogether } from '@/core'
import { readOwnItems } from '../../board/own-items'
import { DIABETES_PRODUCT_KINDS, kindOfProduct, matchesProduct, type ProductKind } from './products'

interface DiabetesProduct extends ListedItem {
  kind: ProductKind
}

/** The company's own consumables. */
export function useDiabetesProducts(begun: () => Promise<void>) {
  // Shallow, so only replacing the whole array updates the computed values; changing an item in
  // place would not.
  const all = shallowRef<readonly DiabetesProduct[]>([])
  const isLoading = ref(true)
  const error = ref<string | null>(null)
  const choice = reactive({ kind: '' as ProductKind | '', search: '' })
  const begin = abortPrevious()
  const reportRead = retryTogether(load)

  async function load() {
    const signal = begin()
    // Items from an earlier read stay on screen during a reload and after a failed one, so loading
    // is only shown while there are none.
    isLoading.value = !all.value.length
    try {
      const items = await readOwnItems('당뇨용품', signal)
      all.value = items.map((item) => ({ ...item, kind: kindOfProduct(item) }))
      error.value = null
      reportRead(true)
    } catch (failure) {
      // The newer call that aborted this one now owns `isLoading` and `error`, so neither is
      // touched here.
      if (signal.aborted) return
      console.error('당뇨 품목 조회 실패:', (failure as Error).message)
      error.value = failureReason(failure, '잠시 후 다시 시도해주세요.')
      reportRead(false)
    }
    isLoading.value = false
  }
  onActivated(() => void begun().then(load))

  const countOf = (key: ProductKind) => all.value.filter((item) => item.kind === key).length
  const tabs = computed(() => [
    { key: '' as const, label: '전체', count: all.value.length },
    ...DIABETES_PRODUCT_KINDS.map(({ key, short, label }) => ({
      key,
      label: short,
      title: label,
      count: countOf(key),
    })),
    ...(countOf('etc') ? [{ key: 'etc' as const, label: '기타', count: countOf('etc') }] : []),
  ])
  const shown = computed(() =>
    all.value.filter(
      (item) => (!choice.kind || item.kind === choice.kind) && matchesProduct(item, choice.search),
    ),
  )
  // `noPrice` counts an empty, zero or non-numeric price, since `Number` gives 0 or NaN for these.
  const counts = computed(() => ({
    total: all.value.length,
    noPrice: all.value.filter(({ price }) => !Number(price)).length,
    unclassified: countOf('etc'),
  }))
  return reactive({ all, isLoading, error, choice, tabs, shown, counts, load })
}
export type DiabetesProducts = ReturnType<typeof useDiabetesProducts>
