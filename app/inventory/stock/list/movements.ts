/*
 * Turns an entry of the stock log into the texts shown for it: direction, signed quantity, reason
 * and age. The caller passes `now`, so entries converted together can be measured from one moment.
 */
import type { StockLogEntry } from '@bridge/server'

/** A stock movement as shown in the panel. */
export interface StockMovement {
  type: 'in' | 'out' | 'adjust'
  product: string
  reason: string
  /** The customer's name, unless `reason` contains it. */
  person: string
  /** `reason` or `person` contains a customer's name. */
  isPersonal: boolean
  qtyDisplay: string
  time: string
}

/**
 * Change types not listed here count as incoming.
 */
const TYPES: Record<string, StockMovement['type']> = { stock_out: 'out', stock_adjustment: 'adjust' }

function relativeTimeText(createdAt: string | undefined, now: Date): string {
  const minutes = Math.trunc((now.getTime() - new Date(createdAt ?? now).getTime()) / 60_000)
  // The negated test also catches NaN from an unreadable date, as well as times in the future.
  // Further down, fractions are dropped: 150 minutes give 2시간 전.
  if (!(minutes >= 1)) return '방금'
  if (minutes < 60) return `${minutes}분 전`
  return minutes < 1440 ? `${Math.trunc(minutes / 60)}시간 전` : `${Math.trunc(minutes / 1440)}일 전`
}

export function stockMovementOf(entry: StockLogEntry, now: Date): StockMovement {
  const { changeType = '', changeReason, customerName = '', createdAt, productName = '' } = entry
  const type = TYPES[changeType] ?? 'in'
  const quantity = Number(entry.quantityChange) || 0
  // Outgoing entries get a minus whatever the sign of their quantity: 5 and -5 both show as -5. An
  // adjustment follows its own sign.
  const sign = type === 'out' || (type === 'adjust' && quantity < 0) ? '-' : '+'
  const reason = changeReason || customerName || ''
  return {
    type,
    product: productName,
    reason,
    isPersonal: Boolean(customerName),
    person: customerName && !reason.includes(customerName) ? customerName : '',
    qtyDisplay: `${sign}${Math.abs(quantity).toLocaleString('ko-KR')}`,
    time: relativeTimeText(createdAt, now),
  }
}
