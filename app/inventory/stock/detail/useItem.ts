import type { ListedItem } from '@bridge/server'
import { computed, reactive, ref, shallowRef } from 'vue'
import { ask, failureReason } from '@/core'
import { barcodeOf, itemNameOf } from '../../catalogue/stock-item'

const silent = { silent: true }
const without = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value !== undefined && value !== null),
  ) as Partial<Fields>

/** The item that the dialog shows, as it is stored: orders and colleagues change it, too. */
export function useItem(given: ListedItem, tell: (item: ListedItem & { imageUpdateTime?: number }) => void) {
  const record = shallowRef(given)
  const reading = ref<'loading' | 'ready' | 'error'>('loading')
  const reason = ref('')

  async function find(search: string): Promise<ListedItem | undefined> {
    const { contentsList } = await ask('POST /getProducts', { page: 0, search }, silent)
    return contentsList.find(({ num }) => num === given.num)
  }

  /** As it is now. Whoever changes a part of it begins with this, so that the rest stays. */
  async function readStored(): Promise<ListedItem> {
    const known = record.value
    const [listed, details] = await Promise.all([
      // A colleague may have given it another name meanwhile.
      find(barcodeOf(known) || itemNameOf(known)).then((item) => item ?? find('')),
      ask('POST /getProductsDetail', { b_item_id: given.num }, silent),
    ])
    const { productCondition: product_condition, safety, piece_quantity, hashtags } = details
    const told = without({ product_condition, safety, piece_quantity, hashtags }) as Partial<ListedItem>
    return { ...known, ...listed, ...told }
  }

  async function load() {
    if (reading.value !== 'ready') reading.value = 'loading'
    try {
      record.value = await readStored()
      reading.value = 'ready'
    } catch (error) {
      console.error('품목 상세 불러오기 실패:', (error as Error).message)
      if (reading.value === 'ready') return
      reading.value = 'error'
      reason.value = failureReason(error, '')
    }
  }
  void load()

  return reactive({
    num: given.num,
    record,
    /** Nothing can be saved before the whole item is known. */
    isReady: computed(() => reading.value === 'ready'),
    hasFailed: computed(() => reading.value === 'error'),
    reason,
    load,
    readStored,
    /** It is stored like this now. */
    put(item: ListedItem, imageUpdateTime?: number) {
      record.value = item
      tell({ ...item, ...(imageUpdateTime && { imageUpdateTime }) })
    },
  })
}
export type StoredItem = ReturnType<typeof useItem>
