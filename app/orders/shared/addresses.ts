import type { Ref } from 'vue'
import { textOf } from '@/core/order/order-record'

/** Addresses of a customer. Address 1 is the delivery address. */
export interface Addresses {
  postcode1: string
  address1: string
  detailAddress1: string
  postcode2: string
  address2: string
  detailAddress2: string
}

/** The first of the fields that the record has, even if it is empty. */
const either = (record: object, ...names: string[]) =>
  textOf(
    names
      .map((name) => (record as Record<string, unknown>)[name])
      .find((value) => value !== undefined && value !== null),
  )

/** Both addresses of an order, client or institution, whose field names differ. */
export const addressesOf = (record: object): Addresses => ({
  postcode1: either(record, 'addressnum', 'address_num'),
  address1: either(record, 'address'),
  detailAddress1: either(record, 'addressdetail', 'address_detail'),
  postcode2: either(record, 'addressnum2', 'address_num2'),
  address2: either(record, 'address2'),
  detailAddress2: either(
    record,
    ...['address2detail', 'addressdetail2', 'address_detail2', 'address2Detail'],
  ),
})

/**
 * Handlers for the fields of one address. Typing another address clears the postcode, unless that was typed right before: then it
 * belongs to the new address.
 */
export function clearStalePostcode(postcode: Ref<string>) {
  let typed = ''
  return {
    postcodeChanged: ({ target }: Event) => void (typed = (target as HTMLInputElement).value),
    addressChanged() {
      if (postcode.value !== typed) postcode.value = ''
      typed = ''
    },
    /** For `focusout` of the element around the fields. */
    focusLeft({ target, currentTarget, relatedTarget }: FocusEvent) {
      // The field stays active while another window has the focus, such as the one the address is copied from.
      const isInside = (currentTarget as Element).contains(relatedTarget as Node | null)
      if (!isInside && target !== document.activeElement) typed = ''
    },
  }
}
