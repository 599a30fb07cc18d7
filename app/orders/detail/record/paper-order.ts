import type { StoredOrderState } from './stored-order'

/** What the screens are given that make papers of the order; a finished one is filed with its documents. */
export const paperOrder = (order: StoredOrderState) => ({
  orderId: order.id,
  kind: order.kind,
  customer: { ...order.fields },
  lines: order.lines,
  onRegisterPdf: order.filePaper,
})
