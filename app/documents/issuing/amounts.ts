import { percentOf } from '@/core'
import { daysBetween } from '@/core/text/days'

/** Amounts of documents in whole won. */
export interface Amounts {
  supply: number
  tax: number
  total: number
}

/** Tax invoices and statements know the first two, cash receipts the last. */
export const isTaxFree = (taxType: string): boolean => ['영세', '면세', '비과세'].includes(taxType)

/** What of a total is tax. */
export function splitTax(total: number, taxType = '과세'): Amounts {
  const supply = isTaxFree(taxType) ? total : Math.round(total / 1.1)
  return { supply, tax: total - supply, total }
}

/** One of them was typed, and the others follow. What is free of tax has none, whatever is typed. */
export function enterAmount(amounts: Amounts, what: keyof Amounts, typed: number, taxType: string): void {
  const isFree = isTaxFree(taxType)
  if (what === 'total' || (isFree && what === 'supply')) Object.assign(amounts, splitTax(typed, taxType))
  else if (!isFree) {
    amounts[what] = typed
    amounts.total = amounts.supply + amounts.tax
  }
}

export function sumOf(amounts: readonly { supply: number; tax: number }[]): Amounts {
  const supply = amounts.reduce((sum, one) => sum + one.supply, 0)
  const tax = amounts.reduce((sum, one) => sum + one.tax, 0)
  return { supply, tax, total: supply + tax }
}

/** A typed total over lines, by what they cost; the last one takes the rest, so that they add up to it. */
export function distribute(total: number, weights: readonly number[]): number[] {
  const sum = weights.reduce((all, weight) => all + weight, 0)
  let left = total
  return weights.map((weight, at) => {
    const share = Math.round(sum ? (total * weight) / sum : total / weights.length)
    const amount = at === weights.length - 1 ? left : share
    left -= amount
    return amount
  })
}

/** A month's rent of an oxygen device. */
export const OXYGEN_DEFAULT_RENT = { home: 120_000, mobile: 200_000 }
export type OxygenKind = keyof typeof OXYGEN_DEFAULT_RENT

/** A portable device that is used for a journey only costs half. Days are "YYYY-MM-DD". */
const SHORT_USE_RENT = 100_000
const SHORT_USE_DAYS = 14
export const isShortUse = (start: string, end: string): boolean => daysBetween(start, end) <= SHORT_USE_DAYS

/** Patients who pay no share: their invoice is over the whole rent. */
export const paysNoShare = (patientType: string): boolean =>
  ['차상위', '기초', '의료급여'].includes(patientType.trim())

export const oxygenRent = (kind: OxygenKind, isShort = false): number =>
  kind === 'mobile' && isShort ? SHORT_USE_RENT : OXYGEN_DEFAULT_RENT[kind]

/** What the tax invoice of a month is over: the insurer's share, or all. */
export const invoiceTariff = (kind: OxygenKind, patientType: string, isShort = false): number =>
  percentOf(oxygenRent(kind, isShort), paysNoShare(patientType) ? 100 : 90)

/** What the patient pays, and the cash receipt is over. */
export const receiptTariff = (kind: OxygenKind, isShort = false): number =>
  percentOf(oxygenRent(kind, isShort), 10)
