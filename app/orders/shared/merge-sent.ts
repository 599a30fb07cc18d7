import type { OrderChange, OrderRecord, StoredLine, StoredOrder } from '@bridge/server'
import { $format, mergeEdits, type Conflict } from '@/core'
import { itemNumberOf, lineFacts, linesText, UNIT_FACTS, type AnyLine } from '@/core/order/compare-lines'
import { lineOfStored } from '@/core/order/line-sources'
import { mergeFields } from './merge-fields'
import { fieldsOf, sentFields } from './order-fields'
import { toSentLines } from './sent-lines'

const LABELS = {
  rental_type: '주문 종류',
  comment: '메모',
  payment: '결제 수단',
  delivery_request: '배송 요청',
}
const formFacts = (order: OrderRecord | StoredOrder) =>
  Object.fromEntries(Object.keys(LABELS).map((name) => [name, order[name as keyof typeof LABELS] ?? '']))

/** Merges `mine` with an order that was stored as `base` and that colleagues may have changed since. */
export function mergeSent(
  base: OrderRecord,
  mine: OrderRecord,
  { order, products }: { order: StoredOrder; products: StoredLine[] },
): { merged: OrderChange; conflicts: Conflict[] } {
  const theirs = fieldsOf(order)
  const fields = mergeFields(fieldsOf(base), fieldsOf(mine), theirs)
  const [own, others] = [mine, order].map(formFacts)
  const facts = mergeEdits(formFacts(base), own, others)

  const [before, here, there] = [base.products, mine.products, products].map((lines) =>
    linesText(lines, UNIT_FACTS),
  )
  const isChangedThere = there !== before && there !== here
  const names = new Map(
    products.map((line) => [String(itemNumberOf(line)), line.name3 || line.name2 || line.name]),
  )
  const displayLines = (lines: readonly AnyLine[]) =>
    lines.map((line) => {
      const [quantity, sale, rent, ...units] = lineFacts(line, UNIT_FACTS)
      const name = line.catalogName || line.pname || names.get(String(itemNumberOf(line))) || '다른 품목'
      return [name, `${quantity}개`, $format.price(sale || rent), ...units].filter(Boolean).join(' ')
    })
  const lines = { label: '품목', theirs: displayLines(products), mine: displayLines(mine.products) }
  return {
    merged: {
      ...mine,
      ...sentFields(fields.merged, theirs),
      ...facts.merged,
      products:
        isChangedThere && here === before ? toSentLines(products.map(lineOfStored), 'stored') : mine.products,
    },
    conflicts: [
      ...fields.conflicts,
      ...facts.conflicts.map((name) => ({
        label: LABELS[name as keyof typeof LABELS],
        theirs: others[name],
        mine: own[name],
      })),
      ...(isChangedThere && here !== before ? [lines] : []),
    ],
  }
}
