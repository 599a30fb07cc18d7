/*
 * Edits the prices of one stock item, each in a field that is opened on its own. `open` puts the
 * stored price into both `opened` and `typed`, and from then on the presence of a key in `typed`
 * marks its field as open. `updateProduct` reads the stored item again, compares it with both
 * copies, posts three prices together, then closes the sent fields and puts the result into the
 * item. Call `open` before `type`, because the comparison needs the price kept in `opened`.
 */
import type { ListedItem } from '@bridge/server'
import { computed, reactive, ref } from 'vue'
import { $dialog, ask, compareEdits, saveCompared, showFailure, useUnsaved } from '@/core'
import { parseWon, PRICES } from '../../catalogue/stock-item'
import type { StoredItem } from './useItem'

type PriceKey = (typeof PRICES)[number]['key']
const eachPrice = <Value>(valueOf: (price: (typeof PRICES)[number]) => Value) =>
  Object.fromEntries(PRICES.map((price) => [price.key, valueOf(price)])) as Record<PriceKey, Value>
const LABELS = eachPrice(({ label }) => label)

/** Each price has its own field. Saving sends the open ones; the others keep their stored value. */
export function usePrices(item: StoredItem) {
  /** The input of the open fields. */
  const typed = reactive<Partial<Record<PriceKey, number | null>>>({})
  /** The stored prices at the time their fields were opened. */
  const opened: Partial<Record<PriceKey, number>> = {}
  const isSaving = ref(false)
  const isOpen = (key: PriceKey) => key in typed
  const isChanged = computed(() =>
    PRICES.some(({ key }) => isOpen(key) && (typed[key] ?? 0) !== parseWon(item.record[key])),
  )

  async function updateProduct() {
    // The copy fixes the keys and prices of this save, even if fields are typed in or cancelled
    // while the requests run.
    const sent = { ...typed }
    if (isSaving.value || !Object.keys(sent).length) return
    isSaving.value = true
    try {
      const isSaved = await saveCompared(
        async () => {
          const stored = await item.readStored()
          const theirs = eachPrice(({ key }) => parseWon(stored[key]))
          const base = eachPrice(({ key }) => (key in sent ? opened[key]! : theirs[key]))
          // A closed field has the same value in all three records, so it can't count as an edit.
          // If a price was 1,500 when opened, 1,700 is typed and 1,600 is stored by now, base,
          // mine and theirs are 1500, 1700 and 1600. A cleared field is sent as 0.
          const mine = eachPrice(({ key }) => (key in sent ? (sent[key] ?? 0) : theirs[key]))
          return { stored, ...compareEdits(LABELS, base, mine, theirs) }
        },
        async ({ stored, merged }, request) => {
          const { price: buyprice, price2: rentprice, price3: supplyprice } = merged
          const wanted = { b_product_id: item.num, buyprice, rentprice, supplyprice }
          await ask('POST /productPriceUpdate', wanted, request)
          for (const key of Object.keys(sent) as PriceKey[]) delete typed[key]
          item.put({ ...stored, ...merged } satisfies ListedItem)
          return true
        },
      )
      if (!isSaved) return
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
    open(key: PriceKey) {
      opened[key] = parseWon(item.record[key])
      // A stored 0 opens as an empty field. Since null is compared as 0, opening it is not yet a
      // change.
      typed[key] = opened[key] || null
    },
    type: (key: PriceKey, price: number | null) => void (typed[key] = price),
    cancel: (key: PriceKey) => delete typed[key],
    updateProduct,
    unsaved: useUnsaved({ isChanged: () => isChanged.value, isSaving: () => isSaving.value }),
  })
}
export type Prices = ReturnType<typeof usePrices>
