import { $format } from '@/core'
import { digitsOf } from '@/core/text/digits'

/** Adds hyphens only to complete phone numbers. */
export function shownPhone(phone: string): string {
  const digits = digitsOf(phone)
  return phone.includes('-') || !/^(02\d{7,8}|(?!02)\d{10,11})$/.test(digits) ? phone : $format.phone(digits)
}
