import type { OxygenDevice } from '@bridge/server'
import { textOf } from './text/text'

type Fact<Field extends keyof OxygenDevice> = Pick<OxygenDevice, Field>

/** The renter's name of devices in stock. */
export const SHOP = '매장'

export const isOut = ({ oxy_status }: Fact<'oxy_status'>): boolean => textOf(oxy_status) === '1'

/** The renter's name; empty for a device in stock. */
export const renterOf = ({ oxy_rental_name }: Fact<'oxy_rental_name'>): string =>
  textOf(oxy_rental_name) === SHOP ? '' : textOf(oxy_rental_name)

export const isRentedOut = (device: Fact<'oxy_status' | 'oxy_rental_name'>): boolean =>
  isOut(device) && renterOf(device) !== ''

/** A device without a kind counts as 가정용 (home use). */
export const unitKind = ({ oxy_rental_type }: Fact<'oxy_rental_type'>): '가정용' | '휴대용' =>
  ['0', '휴대용'].includes(textOf(oxy_rental_type)) ? '휴대용' : '가정용'
