import { digitsOf, phoneNumbers } from '@bridge/imports/numbers'

export { digitsOf }

/** The digits of the first number in "010-1111-2222 / 02-333-4444". */
export const firstNumberOf = (phones: unknown): string =>
  phoneNumbers(phones).map(digitsOf).find(Boolean) ?? ''
