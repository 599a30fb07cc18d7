import { ask, deliveryMethodLabel } from '@/core'
import { commaList } from '../shared/comma-list'
import type { StoredClaim } from '../shared/claim-copy'
import { numberOf, OWN_STOCK_MIN_ID, textOf, type OrderLineDraft } from '../shared/order-record'
import { dayOf } from '../shared/periods'
import { fromStoredLine, isCollected, type StoredLine } from '../shared/stored-line'
import type { OrderDraft, PaymentMethod } from './order-draft'

/** What the form is opened with: an order to copy, or a customer from a first consultation (without lines). */
export interface OrderCopyHandoff {
  order: Record<string, any>
  products?: StoredLine[]
  /** The oxygen claims of the copied order. */
  claimHistory?: StoredClaim[]
}

const COPIED_TEXTS = [
  ...(['name', 'name_tag', 'number', 'email', 'guardname', 'guardtarget'] as const),
  ...(['phone1', 'phone2', 'centername', 'delivery_request'] as const),
]
const COPIED_DAYS = [
  ...(['rental_start', 'rental_end', 'oxygen_first_start', 'oxygen_start', 'oxygen_end'] as const),
  ...(['diabetes_start', 'diabetes_end'] as const),
]

/** Fills a blank form from a stored order. Order date, delivery date and memo are the new order's own. */
export function copyOrderFields(draft: OrderDraft, order: OrderCopyHandoff['order']): void {
  const { client_data_obj: client, postcode_obj: addresses } = draft
  for (const field of COPIED_TEXTS) client[field] = textOf(order[field])
  for (const field of COPIED_DAYS) client[field] = dayOf(order[field]) || client[field]
  client.regident = textOf(order.resident)
  client.manager = textOf(order.manager) || client.manager
  client.deliveryMethod = deliveryMethodLabel(order.delivery_method)
  client.delivery_time = textOf(order.delivery_time) || '0'
  draft.storePaymentMethod = (textOf(order.payment) as PaymentMethod) || '현금'
  Object.assign(addresses, {
    postcode1: textOf(order.addressnum),
    address1: textOf(order.address),
    detailAddress1: textOf(order.addressdetail),
    postcode2: textOf(order.addressnum2),
    address2: textOf(order.address2),
    detailAddress2: textOf(order.address2detail),
  })
}

/** The lines of a stored order as lines of a new one; what was collected is history and stays behind. */
export const copyLines = (stored: unknown): OrderLineDraft[] =>
  (Array.isArray(stored) ? (stored as StoredLine[]) : [])
    .filter((line) => !isCollected(line))
    .map((line) => ({ ...fromStoredLine(line), colorOptions: [], sizeOptions: [] }))

/** Items of the insured list have their colours and sizes on the brand's site. Without an answer there is no choice. */
export async function fetchChoices(line: OrderLineDraft): Promise<void> {
  if (!line.code || line.product_set_id || line.isCatalogItem) return
  if (numberOf(line.b_product_id) >= OWN_STOCK_MIN_ID) return
  try {
    const request = { target: line.target, number: line.code }
    const { result } = await ask('POST /orderupproductload', request, { silent: true })
    const choices = result?.[0]
    line.colorOptions = commaList(choices?.color)
    line.sizeOptions = commaList(choices?.size)
  } catch (error) {
    console.error('색상·사이즈 조회 실패:', (error as Error).message)
  }
}
