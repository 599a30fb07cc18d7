/*
 * Prepares the request that ends the electricity discount once a device is returned, from the
 * customer of the order and the company in `$globalState`.
 */
import { $globalState, formatPhoneNumber, joinAddress, todayInKorea } from '@/core'
import { digitsOf } from '@/core/text/digits'
import type { PaperOrder } from '../screens'

export const TITLE = '생명유지장치할인 해지 신청서'

/** `returned`: day and reason of the device's return. Default: today. */
export function createCancellation(
  { customer }: Pick<PaperOrder, 'customer'>,
  returned?: { day: string; reason: string },
) {
  // Hyphens are removed first, so '500101-2000001' and '5001012000001' both split into '500101'
  // and '2000001'.
  const number = digitsOf(customer.number)
  // `Number` drops leading zeros: '2026-03-07' is printed as 3/7.
  const [, month, date] = (returned?.day || todayInKorea()).split('-').map(Number)
  return {
    name: customer.name,
    front: number.slice(0, 6),
    back: number.slice(6),
    customerNumber: '',
    address: joinAddress(customer.address, customer.addressdetail),
    returnedOn: `${month}/${date}`,
    reason: returned?.reason || '반납',
    company: $globalState.company,
    companyPhone: formatPhoneNumber($globalState.company_phone),
    date: todayInKorea(),
  }
}
export type Cancellation = ReturnType<typeof createCancellation>

/** "2027년  3월  7일" */
export const longDate = (day: string) => {
  // Browsers collapse ordinary spaces; the non-breaking ones keep the gap double.
  const [year, month, date] = day.split('-').map(Number)
  return `${year}년\u00a0\u00a0${month}월\u00a0\u00a0${date}일`
}
