import { amountOf } from '@bridge/imports/numbers'
import type { Category } from '@bridge/imports/paper-numbers'

interface Tariff {
  subType: string
  category: Category
}

/** Monthly rents. The second portable rent is for short use, see `isShortUse` of the documents. */
const RENTS = {
  일반: { 가정용: 108_000, 휴대용: [180_000, 90_000] },
  /** Also applies to 기초 and 의료급여. */
  차상위: { 가정용: 120_000, 휴대용: [200_000, 100_000] },
} as const

/** Eligibility and device by the amount of an oxygen tax invoice. */
export const OXYGEN_TAX_INVOICE_TARIFF: ReadonlyMap<number, Tariff> = new Map(
  Object.entries(RENTS).flatMap(([subType, { 가정용: home, 휴대용: portable }]) => [
    [home, { subType, category: '가정용' }],
    ...portable.flatMap((rent): [number, Tariff][] => [
      [rent, { subType, category: '휴대용' }],
      [home + rent, { subType, category: '동시접수' }],
    ]),
  ]) as [number, Tariff][],
)

/** Device by the patient's share of a month. */
export const CASH_RECEIPT_TARIFF: ReadonlyMap<number, { status: string; category: Category }> = new Map([
  [12_000, { status: '일반', category: '가정용' }],
  [20_000, { status: '일반', category: '휴대용' }],
  [10_000, { status: '일반', category: '휴대용' }],
  [22_000, { status: '일반', category: '동시접수' }],
  [32_000, { status: '일반', category: '동시접수' }],
])

/** The amount of a cell, or the whole number at its start; 0 without one. */
export const wonOf = (text = ''): number =>
  amountOf(text) ?? (Number.parseInt(text.replaceAll(',', ''), 10) || 0)
