import { $format } from '@/core'

/** Adds hyphens only to complete phone numbers. A text with a remark stays unchanged, since order forms store it. */
export const shownPhone = (phone: string): string =>
  /^(02\d{7,8}|(?!02)\d{10,11})$/.test(phone.replace(/[\s.]/g, '')) ? $format.phone(phone) : phone
