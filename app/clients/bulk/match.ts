import type { MatchedOrder } from '@bridge/server'

/** 급여 clients are known by a recognition number in place of a resident number. */
export const kindOf = ({ number }: MatchedOrder) => (number?.startsWith('L') ? '급여' : '비급여')
export const categoryOf = ({ customer_type }: MatchedOrder): string => customer_type || '일반'

/** Sales in the shop are written under its name: nobody knows whose they are. */
export const isAnonymous = ({ name }: MatchedOrder): boolean => !!name?.includes('매장')

/** 13 digits in two groups; any other number as it is. */
export const shownNumber = (number: string | null | undefined): string =>
  (number || '-').replace(/^(.{6})(.{7})$/, '$1-$2')

/** Grouped where it is a telephone number; anything else as it was entered. */
export function shownPhone(phone: string | null | undefined): string {
  const compact = (phone ?? '').replace(/[\s-]/g, '')
  const groups = /^(02)(\d{3,4})(\d{4})$/.exec(compact) ?? /^(?!02)(\d{3})(\d{3,4})(\d{4})$/.exec(compact)
  return groups ? groups.slice(1).join('-') : phone || '-'
}
