import { storedStage, type AnyClaim, type SentState } from '@/claims'

export const isOpen = ({ status }: Pick<AnyClaim, 'status'>): boolean => storedStage(status) !== '청구완료'

/**
 * Claims whose outcome is unknown or that are being sent, then unsent, accepted and completed ones; the newest first among
 * equals. `claims` are sorted by age already.
 */
export function claimsByUrgency(
  claims: readonly AnyClaim[],
  sentOf: (claim: AnyClaim) => SentState | undefined,
): AnyClaim[] {
  const rank = (claim: AnyClaim) => {
    if (!isOpen(claim)) return 3
    const sent = sentOf(claim)
    return sent === 'accepted' ? 2 : sent ? 0 : 1
  }
  const ranks = new Map(claims.map((claim) => [claim, rank(claim)]))
  return claims.toSorted((one, other) => ranks.get(one)! - ranks.get(other)!)
}

/** The claim for a step: the first one at these stages, else the most urgent one. */
export const claimAt = (stages: readonly string[], byUrgency: readonly AnyClaim[]): AnyClaim | undefined =>
  byUrgency.find(({ status }) => stages.includes(storedStage(status))) ?? byUrgency[0]

export const MAYBE_SENT = '이미 공단에 보냈거나 보냈을 수 있는 청구'
