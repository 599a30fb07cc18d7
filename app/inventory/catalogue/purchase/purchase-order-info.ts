/** Customer and delivery of a purchase. */
export interface PurchaseOrderInfo {
  customerName?: string
  phone?: string
  email?: string
  zip?: string
  address?: string
  addressDetail?: string
  /** Initial text of the delivery request. */
  deliveryRequest?: string
  /** The shop's order number. */
  shopOrderNumber?: string
  logisticsOrderNumber?: string
}
