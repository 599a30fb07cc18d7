import type { ListedItem } from '@bridge/server'
import { computed, reactive, shallowRef } from 'vue'
import { ask } from '@/core'
import { useQuery } from '@/shell/ui'
import { barcodeOf, itemNameOf } from '../../catalogue/stock-item'

const silent = { silent: true }
const compact = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value !== undefined && value !== null),
  ) as Partial<Fields>

/** The item as it is stored. Orders and colleagues change it, too. */
export function useItem(given: ListedItem, emit: (item: ListedItem & { imageUpdateTime?: number }) => void) {
  const record = shallowRef(given)

  async function find(search: string): Promise<ListedItem | undefined> {
    const { contentsList } = await ask('POST /getProducts', { page: 0, search }, silent)
    return contentsList.find(({ num }) => num === given.num)
  }

  /** Reads the item again. Call this before each change, so that other fields keep their stored values. */
  async function readStored(): Promise<ListedItem> {
    const known = record.value
    const [listed, details] = await Promise.all([
      // A colleague may have renamed it.
      find(barcodeOf(known) || itemNameOf(known)).then((item) => item ?? find('')),
      ask('POST /getProductsDetail', { b_item_id: given.num }, silent),
    ])
    const { productCondition: product_condition, safety, piece_quantity, hashtags } = details
    const filled = compact({ product_condition, safety, piece_quantity, hashtags }) as Partial<ListedItem>
    return { ...known, ...listed, ...filled }
  }

  const reading = useQuery(async ({ signal }) => {
    const stored = await readStored()
    if (!signal.aborted) record.value = stored
    return stored
  }, '품목의 상세 정보를 불러오지 못했습니다.')

  return reactive({
    num: given.num,
    record,
    /** The item must be read completely before it can be saved. */
    isReady: computed(() => !reading.state),
    reading,
    load: reading.reload,
    readStored,
    /** Call this after storing the item: it updates the dialog and the list. */
    put(item: ListedItem, imageUpdateTime?: number) {
      record.value = item
      emit({ ...item, ...(imageUpdateTime && { imageUpdateTime }) })
    },
  })
}
export type StoredItem = ReturnType<typeof useItem>
