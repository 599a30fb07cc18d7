/*
 * Builds a plain text summary of a rental from the fields and lines on the page, one "label:
 * value" per row, with memos joined into one row.
 */
import { deliveryMethodLabel, deliveryStatusLabel } from '@/core'
import { lineNames } from '@/orders'
import type { OrderEditor } from '@/orders/detail'

/** Text about a rental, for a message to colleagues. */
export function rentalText(
  { fields, lines }: Pick<OrderEditor, 'fields' | 'lines'>,
  memos: readonly string[],
): string {
  // The order of the keys is the order of the rows. Negative quantities count as 0, so 2 and -1
  // give 2.
  const facts = {
    주문일자: fields.orderdate,
    고객명: fields.name,
    고객번호: fields.number,
    품목명: lines.map((line) => lineNames(line).name).join(', '),
    수량: lines.reduce((sum, { quantity }) => sum + Math.max(0, quantity), 0),
    배송주소: [fields.addressnum, fields.address, fields.addressdetail].filter(Boolean).join(' '),
    보호자성함: fields.guardname,
    구분: lines.map(({ trade }) => trade).join(', '),
    연락처: fields.phone1,
    담당자: fields.manager,
    메모: memos.join(' | '),
    배송방법: deliveryMethodLabel(fields.delivery_method),
    배송상태: deliveryStatusLabel(fields.delivery_status),
  }
  // A missing address part is skipped, but an empty field still keeps its labelled row.
  return Object.entries(facts)
    .map(([label, value]) => `${label}: ${value}`)
    .join('\n')
}
