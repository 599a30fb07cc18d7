import { findDuplicateClaim, type HistoryEntry } from '../history'
import type { OxygenClaimForm } from '../record'
import { sidesOf } from '../sides'

/** Whether two claims cover the same day of the same kind of device. */
export const sharesDays = (one: OxygenClaimForm, other: OxygenClaimForm): boolean =>
  sidesOf(one.receiptType)
    .filter((side) => sidesOf(other.receiptType).includes(side))
    .some((side) => {
      const [start, end] = [one[`${side}StartDate`], one[`${side}EndDate`]]
      const [otherStart, otherEnd] = [other[`${side}StartDate`], other[`${side}EndDate`]]
      return Boolean(start && otherStart) && start <= otherEnd && otherStart <= end
    })

/** The first stored claim for the same cycle as `claim`. */
export function findSameCycle(
  claim: OxygenClaimForm,
  history: readonly HistoryEntry[],
  sourceId: number,
): HistoryEntry | undefined {
  const [first] = history
    .filter(({ id, claim: other }) => id !== sourceId && sharesDays(claim, other))
    .sort((one, other) => one.id - other.id)
  return first ?? findDuplicateClaim(claim, history, null)
}
