import type { StoredLine, StoredOrder } from '@bridge/server'
import { $format, ask, deliveryMethodLabel } from '@/core'
import { addressesOf } from '../shared/addresses'
import { commaList } from '@/core/order/comma-list'
import type { StoredClaim } from '../shared/claim-copy'
import type { OrderLine } from '@/core/order/line'
import { textOf, type PaymentMethod } from '@/core/order/order-record'
import { dayOf } from '../shared/periods'
import type { OrderDraft } from './order-draft'
import { matchesOf } from './scan-matches'

/** What the form is opened with: an order to copy, or a customer from a first consultation (without lines). */
export interface OrderCopyHandoff {
  order: Partial<StoredOrder>
  /** Set for a customer from a consultation. */
  eligibility?: string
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

/** Fills a blank form from a stored order. Order date, delivery date and memo are not copied. */
export function copyOrderFields(draft: OrderDraft, order: OrderCopyHandoff['order']): void {
  const { client_data_obj: client } = draft
  for (const field of COPIED_TEXTS) client[field] = textOf(order[field])
  for (const field of COPIED_DAYS) client[field] = dayOf(order[field]) || client[field]
  client.regident = textOf(order.resident)
  client.phone1 = $format.phone(client.phone1)
  client.phone2 = $format.phone(client.phone2)
  client.manager = textOf(order.manager) || client.manager
  client.deliveryMethod = deliveryMethodLabel(order.delivery_method)
  client.delivery_time = textOf(order.delivery_time) || '0'
  draft.storePaymentMethod = (textOf(order.payment) as PaymentMethod) || '현금'
  Object.assign(draft.postcode_obj, addressesOf(order))
}

/**
 * Loads the colours and sizes of the item, which stored lines lack. If the request fails, there is nothing to choose
 * from.
 */
export async function fetchChoices({ item }: OrderLine): Promise<void> {
  const { from, num, target, code: number, barcode: bcode } = item
  const silent = { silent: true }
  try {
    let choices: { color?: unknown; size?: unknown } | undefined
    if (from === 'insured' && number) {
      choices = (await ask('POST /orderupproductload', { target, number }, silent)).result?.[0]
    } else if (from === 'stock' && bcode) {
      const { data } = await ask('POST /ProductCodeMapping', { bcode }, silent)
      choices = matchesOf(data).find((match) => match.num === num)
    }
    if (choices) Object.assign(item, { colors: commaList(choices.color), sizes: commaList(choices.size) })
  } catch (error) {
    console.error('색상·사이즈 조회 실패:', (error as Error).message)
  }
}
