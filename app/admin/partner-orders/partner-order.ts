/*
 * Turns an order's raw values into the texts of its row, with a dash wherever a value is missing.
 */
import type { PartnerOrder } from '@bridge/server'
import { $format, deliveryStatusLabel, joinAddress } from '@/core'
import { dayOf, sameDay } from '@/core/text/days'
import type { DateSpan } from '@/core/text/date-text'

/** The month up to today. */
export const lastMonthUntil = (today: string): DateSpan => ({ start: sameDay(today, -1), end: today })

export const statusLabel = ({ is_canceled, delivery_status }: PartnerOrder): string =>
  is_canceled ? '취소' : deliveryStatusLabel(delivery_status) || '-'

/**
 * Compares the label, so the flag and a canceled delivery status both count.
 */
export const isCanceled = (order: PartnerOrder): boolean => statusLabel(order) === '취소'

export const dayText = (value: string | null | undefined): string =>
  dayOf(value) || (value ?? '').slice(0, 10) || '-'

export const addressText = ({ address, addressdetail }: PartnerOrder): string =>
  joinAddress(address, addressdetail) || '-'

/**
 * Null and empty text are caught first because `Number` turns both into 0, which would read "0원".
 */
export const amountText = (won: unknown): string =>
  won === null || won === undefined || won === '' || Number.isNaN(Number(won))
    ? '-'
    : $format.won(Number(won))
