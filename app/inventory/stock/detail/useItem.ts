import type { ListedItem } from '@bridge/server'
import { computed, reactive, shallowRef } from 'vue'
import { ask } from '@/core'
import { useQuery } from '@/shell/ui'
import { barcodeOf, itemNameOf } from '../../catalogue/stock-item'

const silent = { silent: true }
const without = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value !== undefined && value !== null),
  ) as Partial<Fields>

/** The item that the dialog shows, as it is stored: orders and colleagues change it, too. */
export function useItem(given: ListedItem, tell: (item: ListedItem & { imageUpdateTime?: number }) => void) {
  const record = shallowRef(given)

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

  const reading = useQuery(async ({ signal }) => {
    const stored = await readStored()
    if (!signal.aborted) record.value = stored
    return stored
  }, '품목의 상세 정보를 불러오지 못했습니다.')

  return reactive({
    num: given.num,
    record,
    /** Nothing can be saved before the whole item is known. */
    isReady: computed(() => !reading.state),
    reading,
    load: reading.reload,
    readStored,
    /** It is stored like this now. */
    put(item: ListedItem, imageUpdateTime?: number) {
      record.value = item
      tell({ ...item, ...(imageUpdateTime && { imageUpdateTime }) })
    },
  })
}
export type StoredItem = ReturnType<typeof useItem>
