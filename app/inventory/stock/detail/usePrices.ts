import type { ListedItem } from '@bridge/server'
import { computed, reactive, ref } from 'vue'
import { $dialog, ask, showFailure, useUnsaved } from '@/core'
import { PRICES, wonOf } from '../../catalogue/stock-item'
import type { StoredItem } from './useItem'

type PriceKey = (typeof PRICES)[number]['key']

/** Each price has a field of its own; one save sends those that are open, the others stay as they are stored. */
export function usePrices(item: StoredItem) {
  /** What stands in the open fields. */
  const typed = reactive<Partial<Record<PriceKey, number | null>>>({})
  const isSaving = ref(false)
  const isOpen = (key: PriceKey) => key in typed
  const isChanged = computed(() =>
    PRICES.some(({ key }) => isOpen(key) && (typed[key] ?? 0) !== wonOf(item.record[key])),
  )

  async function updateProduct() {
    const sent = { ...typed }
    if (isSaving.value || !Object.keys(sent).length) return
    isSaving.value = true
    try {
      const stored = await item.readStored()
      const priceOf = (key: PriceKey) => (key in sent ? (sent[key] ?? 0) : wonOf(stored[key]))
      const prices = { price: priceOf('price'), price2: priceOf('price2'), price3: priceOf('price3') }
      const { price: buyprice, price2: rentprice, price3: supplyprice } = prices
      const wanted = { b_product_id: item.num, buyprice, rentprice, supplyprice }
      await ask('POST /productPriceUpdate', wanted, { silent: true })
      for (const key of Object.keys(sent) as PriceKey[]) delete typed[key]
      item.put({ ...stored, ...prices } satisfies ListedItem)
    } catch (error) {
      return await showFailure(error, '오류', '가격 업데이트 중 오류가 발생했습니다.')
    } finally {
      isSaving.value = false
    }
    await $dialog.alert('success', '성공', '가격이 성공적으로 업데이트되었습니다.')
  }

  return reactive({
    typed,
    isSaving,
    isOpen,
    open: (key: PriceKey) => (typed[key] = wonOf(item.record[key]) || null),
    type: (key: PriceKey, price: number | null) => void (typed[key] = price),
    cancel: (key: PriceKey) => delete typed[key],
    updateProduct,
    unsaved: useUnsaved({ isChanged: () => isChanged.value, isSaving: () => isSaving.value }),
  })
}
export type Prices = ReturnType<typeof usePrices>
