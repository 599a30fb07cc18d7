/*
 * Holds the state of the dialog that offers a client's earlier diabetes orders. Opening searches
 * by name, keeps the client's own orders and selects the newest, which starts loading its preview.
 * The preview decides which options are enabled, and these together with the user's choice decide
 * what is copied. Previews are cached by order number until another client's orders are opened.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { $toast, ask } from '@/core'
import type { PickedClient, PreviousOrderParts, PreviousOrderPick } from '../picked'
import { clientKey, withoutRepeatedPhone } from './client-record'
import {
  earlierOrdersOf,
  isIdentified,
  loadableItems,
  optionsOf,
  orderContent,
  type OrderContent,
  type PreviousOrderEntry,
} from './earlier-orders'

interface PreviousOrderPreview {
  loading: boolean
  error: string
  content: OrderContent | null
}

/**
 * A function, because the choice is changed in place and each opening needs a fresh object with
 * everything on.
 */
const allParts = (): PreviousOrderParts => ({ items: true, calc: true, doctor: true })

async function findOrders(client: PickedClient): Promise<PreviousOrderEntry[]> {
  if (!isIdentified(client)) return []
  try {
    // More rows are requested than are shown, since namesakes, canceled orders and orders without
    // diabetes products are removed afterwards.
    const wanted = { search: client.name.trim(), page: 1, contentsSize: 50 }
    return earlierOrdersOf(client, (await ask('GET /orders', wanted, { silent: true })).orders)
  } catch {
    // A failure looks like an empty history to open, so the caller can go on with the client
    // alone.
    $toast.warning('지난 주문서를 불러오지 못했습니다.', '고객 정보만 불러옵니다.')
    return []
  }
}

/** The earlier diabetes orders of a client, and the parts to copy from one of them. */
export function useEarlierOrders() {
  // Null means closed. Only this field is reset on closing; the rest stays until the next
  // successful opening.
  const historyClient = shallowRef<PickedClient | null>(null)
  const historyOrders = shallowRef<PreviousOrderEntry[]>([])
  // Key of the client whose orders are being searched, so that a list can mark the row concerned.
  const historyLoadingKey = ref<string | null>(null)
  const selectedHistoryNum = ref<number | null>(null)
  const historyParts = ref(allParts())
  const previews = reactive(new Map<number, PreviousOrderPreview>())

  const selected = computed(() => historyOrders.value.find(({ num }) => num === selectedHistoryNum.value))
  const preview = computed(() => selected.value && previews.get(selected.value.num))
  const options = computed(() => (preview.value?.content ? optionsOf(preview.value.content) : []))
  /** The parts that will be copied. */
  const chosen = computed(() =>
    options.value.filter(({ key, enabled }) => enabled && historyParts.value[key]),
  )

  async function loadPreview(num: number) {
    // Must be reactive before it is filled, or the later assignments would not update the screen.
    // Each load writes to its own entry, so a late reply cannot appear under another selected
    // order.
    const shown = reactive<PreviousOrderPreview>({ loading: true, error: '', content: null })
    previews.set(num, shown)
    try {
      // If either request fails, the whole preview fails; an order whose claim could not be read
      // must not look like one without a claim.
      const [{ products }, claims] = await Promise.all([
        ask('GET /orderDetail/:id', { id: num }, { silent: true }),
        ask('GET /diabetesClaimData/:orderId', { orderId: num }, { silent: true }),
      ])
      shown.content = orderContent(products, claims.data)
    } catch {
      shown.error = '주문서 내용을 불러오지 못했습니다.'
    } finally {
      shown.loading = false
    }
  }

  function select(num: number) {
    selectedHistoryNum.value = num
    const known = previews.get(num)
    // An entry that is still loading has no error yet, so selecting it again sends no second
    // request.
    if (!known || known.error) void loadPreview(num)
  }

  /** Shows the client's earlier orders; false if there are none. */
  async function open(client: PickedClient): Promise<boolean> {
    historyLoadingKey.value = clientKey(client)
    const orders = await findOrders(client)
    historyLoadingKey.value = null
    // Returns before anything is replaced, so a client without earlier orders leaves the previous
    // state as it was.
    if (!orders.length) return false
    // Has to come before select, which would otherwise find an old entry and skip loading.
    previews.clear()
    historyParts.value = allParts()
    historyOrders.value = orders
    historyClient.value = client
    select(orders[0].num)
    return true
  }

  /** The client with the chosen parts of the selected order; null if there is nothing to copy. */
  function pick(): PreviousOrderPick | null {
    const content = preview.value?.content
    // Content is missing while the preview loads and after it fails, so nothing can be picked
    // then.
    if (!historyClient.value || !selected.value || !content || !chosen.value.length) return null
    // Copied, so that later ticks do not alter a result already handed over. The claim is passed
    // on even if its parts are unticked; the receiver has to consult these flags.
    const parts = { ...historyParts.value }
    return {
      client: withoutRepeatedPhone(historyClient.value),
      order: { num: selected.value.num, orderdate: selected.value.orderdate },
      products: parts.items
        ? loadableItems(content).map(({ source, quantity }) => ({ ...source, quantity }))
        : [],
      claim: content.claim?.raw ?? null,
      parts,
    }
  }

  return {
    historyClient,
    historyOrders,
    historyLoadingKey,
    selectedHistoryNum,
    historyParts,
    preview,
    options,
    chosen,
    open,
    select,
    pick,
    close: () => (historyClient.value = null),
  }
}
