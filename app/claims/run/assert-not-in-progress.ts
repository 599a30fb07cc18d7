import { RefusedPayload } from '@/core'
import type { ClaimKind } from '../kinds'
import { claimLog } from './claim-log'
import { claimRun } from './claim-run'

/**
 * Throws while this or another computer sends the claim. A record deleted now would be missing for an accepted claim, and a
 * stage set now would be wrong for a refused one.
 */
export async function assertNotInProgress(kind: ClaimKind, id: number): Promise<void> {
  const { running } = claimRun
  const isOwn = running?.kind === kind && running.claimDataId === id
  if (!isOwn) await claimLog.load(kind)
  if (isOwn || claimLog.claimIds(kind, 'sending').includes(id))
    throw new RefusedPayload('공단에 청구하는 중인 건입니다. 청구가 끝난 뒤 다시 시도해주세요.')
}
