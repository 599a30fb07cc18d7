import { daysBetween } from '../text/days'
import { percentOf } from '../text/money'

/** These patients pay no share: the insurer pays the whole amount. */
export const paysNoShare = (patientType: string): boolean =>
  ['차상위', '기초', '의료급여'].includes(patientType.trim())

/** Monthly rent of an oxygen device in won. */
export const OXYGEN_DEFAULT_RENT = { home: 120_000, mobile: 200_000 }
export type OxygenKind = keyof typeof OXYGEN_DEFAULT_RENT

/** Monthly rent of a portable device that is used only for a journey. Dates are "YYYY-MM-DD". */
const SHORT_USE_RENT = 100_000
const SHORT_USE_DAYS = 14
export const isShortUse = (start: string, end: string): boolean => daysBetween(start, end) <= SHORT_USE_DAYS

export const oxygenRent = (kind: OxygenKind, isShort = false): number =>
  kind === 'mobile' && isShort ? SHORT_USE_RENT : OXYGEN_DEFAULT_RENT[kind]

/** A month's tax invoice: the insurer's share, or the whole rent. */
export const invoiceTariff = (kind: OxygenKind, patientType: string, isShort = false): number =>
  percentOf(oxygenRent(kind, isShort), paysNoShare(patientType) ? 100 : 90)

/** A month's cash receipt: the patient's share. */
export const receiptTariff = (kind: OxygenKind, isShort = false): number =>
  percentOf(oxygenRent(kind, isShort), 10)
