import type { PurchaseOrderInfo } from '@/inventory'
import type { OrderDraft } from '../order-draft'

/** Who gets the goods, and when: what the shop is to be told of the order. */
export function purchaseOrderInfo({
  client_data_obj: client,
  postcode_obj: place,
}: OrderDraft): PurchaseOrderInfo {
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
