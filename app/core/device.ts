import type { OxygenDevice } from '@bridge/server'
import { textOf } from './text'

/** What the server's record of a concentrator says, as every list shows it. */
type Fact<Field extends keyof OxygenDevice> = Pick<OxygenDevice, Field>

/** The shop itself stands as renter of what is shown there. */
export const SHOP = '매장'

export const isOut = ({ oxy_status }: Fact<'oxy_status'>): boolean => textOf(oxy_status) === '1'

/** Who has the device; empty when it stands in the shop. */
export const renterOf = ({ oxy_rental_name }: Fact<'oxy_rental_name'>): string =>
  textOf(oxy_rental_name) === SHOP ? '' : textOf(oxy_rental_name)

export const isRentedOut = (device: Fact<'oxy_status' | 'oxy_rental_name'>): boolean =>
  isOut(device) && renterOf(device) !== ''

/** A device without a kind counts as one at home, in every list. */
export const unitKind = ({ oxy_rental_type }: Fact<'oxy_rental_type'>): '가정용' | '휴대용' =>
  ['0', '휴대용'].includes(textOf(oxy_rental_type)) ? '휴대용' : '가정용'
