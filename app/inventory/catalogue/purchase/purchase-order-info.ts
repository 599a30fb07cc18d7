/** For whom and where to the lines of an order are bought. All of it may be missing. */
export interface PurchaseOrderInfo {
  customerName?: string
  phone?: string
  email?: string
  zip?: string
  address?: string
  addressDetail?: string
  /** What the delivery request begins with. */
  deliveryRequest?: string
  /** The order's number at the shop. */
  shopOrderNumber?: string
  logisticsOrderNumber?: string
}
