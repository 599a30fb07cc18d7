import type { MatchedOrder } from '@bridge/server'
import { formatNumber, formatPhone, ORDINARY } from '../client'

/** 급여 clients are known by a recognition number in place of a resident number. */
export const kindOf = ({ number }: MatchedOrder) => (number?.startsWith('L') ? '급여' : '비급여')
export const categoryOf = ({ customer_type }: MatchedOrder): string => customer_type || ORDINARY

/** Sales in the shop are written under its name: nobody knows whose they are. */
export const isAnonymous = ({ name }: MatchedOrder): boolean => !!name?.includes('매장')

export const shownNumber = (number: string | null | undefined): string => formatNumber(number) || '-'

/** Grouped where it is a telephone number; anything else as it was entered. */
export function shownPhone(phone: string | null | undefined): string {
  const grouped = formatPhone(phone)
  return grouped.includes('-') ? grouped : phone || '-'
}
