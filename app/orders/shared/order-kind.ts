import type { OrderFlags } from '@bridge/server'

export type OrderKind = 'oxygen' | 'diabetes' | 'assistance' | 'rental' | 'normal'

export const ORDER_KIND_LABELS: Record<OrderKind, string> = {
  oxygen: '산소',
  diabetes: '당뇨',
  assistance: '보장구',
  rental: '대여',
  normal: '구입',
}

/** An order that holds several things goes by the first of them. */
export function orderKind(order: OrderFlags): OrderKind {
  if (order.hasOxygenGenerator) return 'oxygen'
  if (order.hasDiabetesProduct) return 'diabetes'
  if (order.hasAssistanceProduct) return 'assistance'
  return order.hasRentalProduct ? 'rental' : 'normal'
}

/** Kinds of which the insurer pays a share. */
export const isClaimKind = (kind: OrderKind): boolean =>
  kind === 'oxygen' || kind === 'diabetes' || kind === 'assistance'
