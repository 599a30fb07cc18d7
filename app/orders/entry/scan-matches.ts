import { textOf } from '../shared/order-record'

/** A product that the server knows a scanned code to stand for. */
export type BarcodeMatch = Record<string, any>

export const nameOfMatch = ({ name, name2, name3 }: BarcodeMatch): string => textOf(name3 || name2 || name)

/** What a reply holds: several products, one, or none. */
export const matchesOf = (data: any): BarcodeMatch[] =>
  Array.isArray(data?.products) ? data.products : data ? [data] : []
