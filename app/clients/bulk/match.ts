import type { MatchedOrder } from '@bridge/server'
import { $format } from '@/core'
import { formatNumber, ORDINARY } from '../client'

/** Benefit clients ("급여") have a care certificate number instead of a resident number. */
export const kindOf = ({ number }: MatchedOrder) => (number?.startsWith('L') ? '급여' : '비급여')
export const categoryOf = ({ customer_type }: MatchedOrder): string => customer_type || ORDINARY

/** Sales in the shop ("매장") are stored without the customer's name. */
export const isAnonymous = ({ name }: MatchedOrder): boolean => !!name?.includes('매장')

export const shownNumber = (number: string | null | undefined): string => formatNumber(number) || '-'

export const shownPhone = (phone: string | null | undefined): string => $format.phone(phone) || '-'
