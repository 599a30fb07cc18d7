/*
 * Turns stored claim rows into history entries, then labels, sorts and groups them. historyOf
 * makes the entries, and the other functions read them without changing them or the list.
 * groupHistory combines the rest: claimCycles numbers the prescriptions, claimOrder sorts the
 * claims, and the result is nested by receipt type, year and prescription. Days are compared as
 * text with an empty string for a missing one, so the date comparisons have to handle the empty
 * case themselves.
 */
import type { OxygenClaim } from '@bridge/server'
import { dayOf, daysBetween } from '@/core/text/days'
import { groupBy } from '@/core/group-by'
import { claimOfRow, type OxygenClaimForm } from './record'
import { countOf, sidesOf, type Side } from './sides'

/** A stored claim in the history of its order. */
export interface HistoryEntry {
  id: number
  claim: OxygenClaimForm
  createdOn: string
  /** A device of the claim was replaced. */
  isReplaced: boolean
  typeChangedOn: string
  /** The claim's own certificate for the insurer's portal. The next claim inherits it. */
  certificate?: { certificateName: string; certPassword: string }
}

/** The response can contain claims of other orders. */
export const historyOf = (rows: readonly OxygenClaim[], orderId: number): HistoryEntry[] =>
  rows
    .filter(({ order_id }) => !order_id || Number(order_id) === orderId)
    .map((row) => ({
      id: row.num,
      claim: claimOfRow(row),
      createdOn: dayOf(row.created_at),
      isReplaced: Boolean(row.device_replaced),
      typeChangedOn: dayOf(row.sub_type_changed_date),
      ...(row.certificate_id &&
        row.certificate_pw && {
          certificate: { certificateName: row.certificate_id, certPassword: row.certificate_pw },
        }),
    }))

/** "3차", or "3차 / 5차" for both devices. */
export function countLabel({ receiptType, homeCount, mobileCount }: OxygenClaimForm): string {
  // Both counts appear only if neither is 0. Otherwise the portable count is used for 휴대용 and the
  // home count for other types, with 1차 in place of 0.
  const [home, mobile] = [countOf(homeCount), countOf(mobileCount)]
  if (receiptType === '동시접수' && home && mobile) return `${home}차 / ${mobile}차`
  return `${(receiptType === '휴대용' ? mobile : home) || 1}차`
}

const isRenewal = ({ renewalHome, renewalMobile }: OxygenClaimForm) => renewalHome || renewalMobile
export const hasInvoice = ({ taxInvoice, taxInvoice2 }: OxygenClaimForm) => Boolean(taxInvoice || taxInvoice2)
export const hasReceipt = ({ cashReceipt, cashReceipt2 }: OxygenClaimForm) =>
  Boolean(cashReceipt || cashReceipt2)

/** The date by which claims are sorted. */
const usageDay = ({ receiptType, homeStartDate, mobileStartDate, startDate }: OxygenClaimForm) =>
  (receiptType === '휴대용' ? mobileStartDate || homeStartDate : homeStartDate || mobileStartDate) ||
  startDate

/**
 * Only the counts that belong to the receipt type matter: a 동시접수 claim with 3차 and 5차 sorts as 5,
 * a 가정용 claim by its home count alone.
 */
const highestCount = ({ receiptType, homeCount, mobileCount }: OxygenClaimForm): number => {
  const [home, mobile] = [countOf(homeCount), countOf(mobileCount)]
  return receiptType === '휴대용' ? mobile : receiptType === '동시접수' ? Math.max(home, mobile) : home
}

export const CLAIM_SORT_OPTIONS = [
  { value: 'default', label: '기본', title: '기본 (갱신 우선)' },
  { value: 'usageDesc', label: '최신순', title: '사용기간 최신순' },
  { value: 'usageAsc', label: '오래된순', title: '사용기간 오래된순' },
  { value: 'billingDesc', label: '차수순', title: '청구차수 높은순' },
  { value: 'createdDesc', label: '등록일순', title: '등록일 최신순' },
  { value: 'unissuedFirst', label: '미발행순', title: '미발행 우선' },
] as const
/**
 * Derived from the options above, so a new option is a valid key at once. Without its own entry in
 * claimOrder it sorts like the default.
 */
export type ClaimSortKey = (typeof CLAIM_SORT_OPTIONS)[number]['value']

/**
 * A result of 0 means undecided, which lets the next criterion decide.
 */
type Order = (one: HistoryEntry, other: HistoryEntry) => number
/** Missing dates come last in both directions. */
const byDay =
  (day: (entry: HistoryEntry) => string, direction: 1 | -1): Order =>
  (one, other) => {
    const [first, second] = [day(one), day(other)]
    // This does not use the direction, which is what keeps empty days last both ways. Two empty
    // days are equal.
    if (!first || !second) return Number(!first) - Number(!second)
    return first < second ? -direction : first > second ? direction : 0
  }

/**
 * Past and future days count alike. Infinity puts claims without an issue date behind the dated
 * ones.
 */
const distance = ({ claim }: HistoryEntry, today: string) =>
  claim.oxygenDate ? Math.abs(daysBetween(claim.oxygenDate, today)) : Infinity

/** Renewals first, then the prescription issued nearest to today, then the newest record. */
const baseOrder =
  (today: string): Order =>
  (one, other) => {
    const renewal = Number(isRenewal(other.claim)) - Number(isRenewal(one.claim))
    const [first, second] = [distance(one, today), distance(other, today)]
    // Equal distances are tested before subtracting because Infinity - Infinity is NaN, which
    // would skip the creation date for two claims without an issue date.
    return renewal || (first === second ? byDay((entry) => entry.createdOn, -1)(one, other) : first - second)
  }

/**
 * The chosen criterion decides first and the base order breaks its ties. The default key has no
 * entry in the table, so it goes straight to the base order.
 */
export function claimOrder(key: ClaimSortKey, today: string): Order {
  const base = baseOrder(today)
  const first: Partial<Record<ClaimSortKey, Order>> = {
    usageDesc: byDay(({ claim }) => usageDay(claim), -1),
    usageAsc: byDay(({ claim }) => usageDay(claim), 1),
    billingDesc: (one, other) => highestCount(other.claim) - highestCount(one.claim),
    createdDesc: byDay(({ createdOn }) => createdOn, -1),
    // A claim with only an invoice or only a receipt still counts as unissued and comes first.
    unissuedFirst: (one, other) => Number(isIssued(one.claim)) - Number(isIssued(other.claim)),
  }
  return (one, other) => first[key]?.(one, other) || base(one, other)
}
const isIssued = (claim: OxygenClaimForm) => hasInvoice(claim) && hasReceipt(claim)

/** The prescription of a claim: the first one, or its n-th renewal. */
interface ClaimCycle {
  /**
   * Equal for claims of the same prescription. It joins the index of each side, as in "1-0", or is
   * "none" if an index is unknown.
   */
  key: string
  /** Negative if unknown. */
  order: number
  label: string
  tone: 'initial' | 'renewal' | 'unknown'
}

const RENEWED = { home: 'renewalHome', mobile: 'renewalMobile' } as const

/**
 * Collects the renewals of each side once, oldest first, and returns a function that places a
 * claim among them. Pass the whole history, because the numbering depends on every renewal in it.
 */
export function claimCycles(history: readonly HistoryEntry[]) {
  const renewals = (side: Side) =>
    history
      .filter(({ claim }) => claim[RENEWED[side]])
      .sort((one, other) => byDay(({ claim }) => claim.oxygenDate, 1)(one, other) || one.id - other.id)
  const known = { home: renewals('home'), mobile: renewals('mobile') }

  function indexOf({ id, claim }: HistoryEntry, side: Side): number | null {
    // A renewal takes its own position, counted from 1, even without an issue date; undated
    // renewals are numbered last.
    if (claim[RENEWED[side]]) return known[side].findIndex((entry) => entry.id === id) + 1
    if (!claim.oxygenDate) return null
    const issued = known[side].map((entry) => entry.claim.oxygenDate)
    // Other claims belong to the latest renewal issued by their own day. With renewals on
    // 2024-03-01 and 2025-03-01, a claim issued on 2024-06-10 gets 1 and one of 2023-12-01 gets 0.
    // The check for an empty day is needed because "" sorts before any date.
    return issued.filter((day) => day && day <= claim.oxygenDate).length
  }
  // A number is shown only if the side has at least two renewals.
  const labelOf = (index: number, side: Side) =>
    index === 0 ? '최초 처방' : known[side].length < 2 ? '갱신' : `${index}차 갱신`

  return (entry: HistoryEntry, receiptType = entry.claim.receiptType): ClaimCycle => {
    const sides: Side[] = sidesOf(receiptType).length ? sidesOf(receiptType) : ['home']
    const indexes = sides.map((side) => indexOf(entry, side))
    // One unknown side makes the whole claim unknown, since a partial key could match a different
    // prescription.
    if (indexes.includes(null)) return { key: 'none', order: -1, label: '발행일 미입력', tone: 'unknown' }
    // Hides the outer `known` in this function only; labelOf still reads the renewals.
    const known = indexes as number[]
    const labels = known.map((index, at) => labelOf(index, sides[at]))
    const isFirst = known.every((index) => index === 0)
    // With a single side, `home` holds the label of that side, even if it is the portable one.
    const [home, mobile] = labels
    const label =
      isFirst || labels.length === 1
        ? home
        : home === mobile
          ? `가정용·휴대용 ${home}`
          : `가정용 ${home} · 휴대용 ${mobile}`
    return {
      key: known.join('-'),
      order: known.reduce((sum, index) => sum + index, 0),
      label,
      tone: isFirst ? 'initial' : 'renewal',
    }
  }
}

const short = (day: string) => day.slice(2).replaceAll('-', '. ')

/** "25. 03. 02 ~ 26. 03. 01" */
function claimCyclePeriod(entries: readonly HistoryEntry[]): string {
  const dated = entries.filter(({ claim }) => claim.startDate && claim.endDate)
  // A renewal's period is preferred over that of the first dated claim, so the result can depend
  // on the order of the entries.
  const shown = dated.find(({ claim }) => isRenewal(claim)) ?? dated[0]
  return shown ? `${short(shown.claim.startDate)} ~ ${short(shown.claim.endDate)}` : ''
}

interface CycleSection extends ClaimCycle {
  /** False for a single cycle. */
  hasHead: boolean
  /** The cycle began in an earlier year. */
  isContinued: boolean
  period: string
  entries: HistoryEntry[]
}
interface HistoryGroup {
  receiptType: string
  years: { year: string; sections: CycleSection[] }[]
}

/** Groups the history by receipt type, year and prescription. */
export function groupHistory(
  history: readonly HistoryEntry[],
  key: ClaimSortKey,
  today: string,
): HistoryGroup[] {
  // Built from the whole history, so a renewal in a 동시접수 claim also moves the numbering of 가정용
  // claims.
  const cycleOf = claimCycles(history)
  // Applies to years and prescriptions alike; only usageAsc puts the oldest first.
  const direction = key === 'usageAsc' ? 1 : -1
  const groups = [...groupBy(history, ({ claim }) => claim.receiptType)].map(([receiptType, entries]) => {
    const cycles = new Map(entries.map((entry) => [entry, cycleOf(entry, receiptType)]))
    const sorted = [...entries].sort(claimOrder(key, today))
    // Decided for the whole receipt type, so a year with a single prescription still gets a
    // heading if another year has a different one.
    const isSplit = new Set([...cycles.values()].map((cycle) => cycle.key)).size > 1
    // Falls back to the creation day, and to "0" if that is missing too.
    const yearOf = (entry: HistoryEntry) => (usageDay(entry.claim) || entry.createdOn).slice(0, 4) || '0'
    // The earliest year of each prescription. A section in a later year is marked as continued.
    const firstYear = new Map<string, string>()
    for (const [entry, cycle] of cycles) {
      const known = firstYear.get(cycle.key)
      if (!known || yearOf(entry) < known) firstYear.set(cycle.key, yearOf(entry))
    }
    const years = [...groupBy(sorted, yearOf)]
      .sort(([one], [other]) => (Number(one) - Number(other)) * direction)
      .map(([year, ofYear]) => ({
        year,
        sections: [...groupBy(ofYear, (entry) => (isSplit ? cycles.get(entry)!.key : 'all'))]
          .map(([section, ofSection]) => ({
            ...cycles.get(ofSection[0])!,
            key: section,
            hasHead: isSplit,
            isContinued: isSplit && firstYear.get(section)! < year,
            period: claimCyclePeriod(ofSection),
            entries: ofSection,
          }))
          .sort(
            (one, other) =>
              Number(one.order < 0) - Number(other.order < 0) || (one.order - other.order) * direction,
          ),
      }))
    return { receiptType, years, sorted }
  })
  // Receipt types with a renewal come first, then the one whose first sorted claim was issued
  // nearest to today. The final 0 replaces the NaN that two undated claims produce.
  return groups
    .sort(
      (one, other) =>
        Number(other.sorted.some(({ claim }) => isRenewal(claim))) -
          Number(one.sorted.some(({ claim }) => isRenewal(claim))) ||
        distance(one.sorted[0], today) - distance(other.sorted[0], today) ||
        0,
    )
    .map(({ receiptType, years }) => ({ receiptType, years }))
}

/** A stored claim for the same device, count and period. */
export function findDuplicateClaim(
  claim: OxygenClaimForm,
  history: readonly HistoryEntry[],
  editedId: number | null,
): HistoryEntry | undefined {
  const own = sidesOf(claim.receiptType)
  const sides: Side[] = own.length ? own : ['home']
  // The receipt type is part of the key, so the sides taken from `claim` also fit any entry that
  // matches. Counts are compared as numbers, and empty dates equal each other.
  const keyOf = (of: OxygenClaimForm) =>
    JSON.stringify([
      of.receiptType,
      ...sides.map((side) => [countOf(of[`${side}Count`]), of[`${side}StartDate`], of[`${side}EndDate`]]),
    ])
  // The edited claim would otherwise match itself. With null, no entry is left out.
  return history.find((entry) => entry.id !== editedId && keyOf(entry.claim) === keyOf(claim))
}
