/*
 * Checks after a save whether edited values have gone back to what they were before it, and offers
 * to store them again. The edited names are fixed at the time of the save. Each check reads the
 * order anew and compares it with both versions, and storing again reads it once more, so that
 * only values still lost are put over the current ones.
 */
import type { StoredLine, StoredOrder } from '@bridge/server'
import {
  $format,
  ask,
  dialogParagraph,
  endEditCheck,
  isAlike,
  listConflicts,
  restoreLostEdits,
  saveCompared,
  type EditRequest,
} from '@/core'
import type { OrderLine } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { conflictOf } from '../../shared/merge-fields'
import { fieldsOf, type OrderFields } from '../../shared/order-fields'
import { toSentLines, type SentLine } from '../../shared/sent-lines'

/** An order as it would be sent, for comparing two versions. */
export type OrderContent = OrderFields & { lines: SentLine[] }
/**
 * Lines are converted to the form in which they are sent, so that the lines of two versions can be
 * compared like any other field.
 */
export const contentOf = (fields: OrderFields, lines: readonly OrderLine[]): OrderContent => ({
  ...fields,
  lines: toSentLines(lines, 'stored'),
})

const lineTexts = (lines: readonly OrderLine[]) =>
  lines.map(({ item, quantity, price }) => `${item.name} ${quantity}개 ${$format.won(price)}`)

interface Saved {
  id: number
  /** On the server before the save. */
  before: OrderContent
  content: OrderContent
  lines: readonly OrderLine[]
  /**
   * Gets the full content to store, the order as just read, and the content that was read with it
   * as the new `before`.
   */
  send: (
    edited: OrderContent,
    now: StoredOrder,
    before: OrderContent,
    request: EditRequest,
  ) => Promise<unknown>
  onRestored: () => void
}

/**
 * Starting and ending a check must use the same key, or `endOrderCheck` wouldn't find the check of
 * its order.
 */
const recordOf = (id: number) => `order ${id}`
export const endOrderCheck = (id: number): void => endEditCheck(recordOf(id))

/** Later, a split or an undone extension may have removed the edits on purpose. */
const CHECKS_AFTER_MS = [3000, 15_000]

/** Offers to save edits once more if the order has its earlier values again after a save. */
export function restoreLostOrderEdits({ id, before, content, lines, send, onRestored }: Saved): void {
  // Turned into text at once, because the checks run seconds later and the lines may be edited
  // further until then.
  const savedLines = lineTexts(lines)
  const edited = (Object.keys(content) as (keyof OrderContent)[]).filter(
    (name) => !isAlike(content[name], before[name]),
  )
  if (!edited.length) return

  async function read() {
    const reply: { order: StoredOrder; products: StoredLine[] } = await ask(
      'GET /orderDetail/:id',
      { id },
      { silent: true },
    )
    const storedLines = reply.products.map(lineOfStored)
    const now = contentOf(fieldsOf(reply.order), storedLines)
    // A phone number changed from A to B is lost if it is A again. If it is C by now, somebody has
    // chosen another value, and it is left alone.
    const lost = edited.filter((name) => isAlike(now[name], before[name]))
    return { order: reply.order, storedLines, now, lost, conflicts: [] }
  }
  async function findLost() {
    // Null means that there is nothing to ask.
    const { now, storedLines, lost } = await read()
    if (!lost.length) return null
    const values = lost.map((name) =>
      name === 'lines'
        ? { label: '품목', theirs: lineTexts(storedLines), mine: savedLines }
        : conflictOf(name, now, content),
    )
    const text = `주문번호 ${id}: 다른 곳에서 저장한 내용이 덮어써서 아래 항목이 수정 전으로 돌아갔습니다.`
    return {
      title: '수정한 내용이 남아 있지 않습니다',
      html: dialogParagraph(text) + listConflicts(values, ['항목', '현재 내용', '수정한 내용']),
      width: '560px',
    }
  }
  const storeAgain = () =>
    saveCompared(read, async ({ order, now, lost }, request) => {
      // Only the lost values are taken from the save. Everything else keeps its current value,
      // including what colleagues have stored since.
      const mine = Object.fromEntries(lost.map((name) => [name, content[name]]))
      // If nothing is lost any more, nothing is sent, but `onRestored` still runs.
      if (lost.length) await send({ ...now, ...mine }, order, now, request)
      onRestored()
    })
  restoreLostEdits(recordOf(id), CHECKS_AFTER_MS, findLost, storeAgain)
}
