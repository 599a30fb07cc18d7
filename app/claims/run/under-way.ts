import type { ClaimKind } from '../kinds'
import { claimLog } from './claim-log'
import { claimRun } from './claim-run'

export const UNDER_WAY = '공단에 청구하는 중인 건입니다. 청구가 끝난 뒤 다시 시도해주세요.'

/**
 * Whether this or another computer sends the claim. If its record were deleted now, the insurer would have a claim that is
 * not stored.
 */
export async function isUnderWay(kind: ClaimKind, id: number): Promise<boolean> {
  if (claimRun.running?.kind === kind && claimRun.running.claimDataId === id) return true
  await claimLog.load(kind)
  return claimLog.recordsOf(kind, 'sending').includes(id)
}
