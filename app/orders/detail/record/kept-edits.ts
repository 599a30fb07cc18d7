import { onScopeDispose, watch, type ShallowRef } from 'vue'
import { $globalState, $toast, companyKey, openScreen, readKept, useKeptText } from '@/core'
import type { OrderLine } from '@/core/order/line'
import { lineOfKept } from '@/core/order/line-sources'
import type { OrderFields } from '../../shared/order-fields'

/** Unsaved edits of a stored order. They are kept for the user when the session or the program ends. */
interface Edits<Base> {
  base: Base
  fields: OrderFields
  lines: OrderLine[]
  memo: string
}
type Page = 'order-detail' | 'rental-detail'

const WHAT = '주문서 수정'
const ownKeys = () => `orderEdits_${$globalState.id}@${companyKey()}_`
/** Storage keys of the orders that are open now. */
const open = new Set<string>()

export function keepEdits<Base>(
  order: { id: number; phase: string; isChanged: boolean } & Omit<Edits<Base>, 'base'>,
  base: ShallowRef<Base>,
  page: Page,
) {
  const own = ownKeys()
  let kept: ReturnType<typeof useKeptText> | undefined
  const current = (): Edits<Base> => {
    const { fields, lines, memo } = order
    return { base: base.value, fields, lines, memo }
  }

  /** Must run before the server's version is merged, so that the merge includes these edits. */
  async function restore(id: number) {
    if (kept) return
    const key = `${own}${page}_${id}`
    kept = useKeptText(key, WHAT, () => JSON.stringify(current()))
    open.add(key)
    const edits = await readKept(key, WHAT, (text) => JSON.parse(text) as Edits<Base>)
    if (!edits) return
    const { base: before, lines, ...typed } = edits
    Object.assign(order, typed, { lines: lines.map(lineOfKept) })
    base.value = before
    $toast.info('저장하지 않은 수정 내용을 불러왔습니다')
  }
  watch(
    () => order.phase === 'ready' && JSON.stringify(order.isChanged && current()),
    (edits) => edits && (edits === 'false' ? kept?.clear() : kept?.saveSoon()),
  )
  onScopeDispose(() => {
    kept?.flush()
    for (const key of open) if (key.endsWith(`_${order.id}`)) open.delete(key)
  }, true)
  return { restore, clear: () => kept?.clear() }
}

/** Reopens the orders with kept edits, one after the other. */
export async function reopenEdited(): Promise<void> {
  const own = ownKeys()
  for (const key of Object.keys(localStorage)) {
    if (!key.startsWith(own) || open.has(key)) continue
    const [page, orderId] = key.slice(own.length).split('_')
    await openScreen(page as Page, { orderId: Number(orderId) })
  }
}
