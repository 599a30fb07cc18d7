/*
 * Turns an order draft and its lines into the plain data that a purchase from a shop needs. One
 * function flattens client and address into a recipient; the other maps lines to rows, in which
 * catalogue number and shop price are null unless the item comes from a shop.
 */
import type { PurchaseOrderInfo } from '@/inventory'
import type { OrderLine } from '@/core/order/line'
import type { OrderDraft } from '../order-draft'

/** Recipient and delivery time, for the shop. */
export function purchaseOrderInfo({
  client_data_obj: client,
  postcode_obj: place,
}: OrderDraft): PurchaseOrderInfo {
  // Any value other than '1', an empty one included, means the morning. It is used only together
  // with a date: '2026-03-05' and '1' give '2026-03-05 오후'.
  const half = client.delivery_time === '1' ? '오후' : '오전'
  return {
    customerName: client.name,
    phone: client.phone1,
    email: client.email,
    zip: place.postcode1,
    address: place.address1,
    addressDetail: place.detailAddress1,
    deliveryRequest: client.delivery_date ? `${client.delivery_date} ${half}` : '',
  }
}

/** The lines as the purchase dialog lists them. */
export const purchaseLines = (lines: readonly OrderLine[]) =>
  lines.map(({ item, price, quantity, units, option }) => ({
    code: item.code,
    bcode: item.barcode,
    num: item.num,
    name: item.name,
    company: item.company,
    catalogNum: item.from === 'shop' ? item.num : null,
    quantity,
    unitprice: price,
    shopPrice: item.from === 'shop' ? item.listPrice : null,
    option,
    notes: units.map(({ note }) => note),
    isCatalogItem: item.from === 'shop',
    source: item.shop?.key,
    source_url: item.shop?.page,
  }))
