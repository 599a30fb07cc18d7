import type { OxygenClaim } from '@bridge/server'
import { storedStage, type AnyClaim, type SentState } from '@/claims'
import { todayInKorea } from '@/core'
import { dayOf } from '@/core/text/days'

export const isOpen = ({ status }: Pick<AnyClaim, 'status'>): boolean => storedStage(status) !== '청구완료'

/** An oxygen claim that was created before its month of use has ended. */
const isEarly = (claim: AnyClaim, today: string) => {
  const { home_end_date, mobile_end_date } = claim as OxygenClaim
  return [home_end_date, mobile_end_date].some((end) => dayOf(end) >= today)
}

/**
 * Claims whose outcome is unknown or that are being sent, then unsent ones whose use is over, other unsent, accepted and completed
 * ones; the newest first among equals. `claims` are sorted by age already.
 */
export function claimsByUrgency(
  claims: readonly AnyClaim[],
  sentOf: (claim: AnyClaim) => SentState | undefined,
): AnyClaim[] {
  const today = todayInKorea()
  const rank = (claim: AnyClaim) => {
    if (!isOpen(claim)) return 4
    const sent = sentOf(claim)
    return sent === 'accepted' ? 3 : sent ? 0 : isEarly(claim, today) ? 2 : 1
  }
  const ranks = new Map(claims.map((claim) => [claim, rank(claim)]))
  return claims.toSorted((one, other) => ranks.get(one)! - ranks.get(other)!)
}

/** The claim for a step: the first one at these stages, else the most urgent one. */
export const claimAt = (stages: readonly string[], byUrgency: readonly AnyClaim[]): AnyClaim | undefined =>
  byUrgency.find(({ status }) => stages.includes(storedStage(status))) ?? byUrgency[0]

export const MAYBE_SENT = '이미 공단에 보냈거나 보냈을 수 있는 청구'
