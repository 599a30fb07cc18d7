import type { Input } from '@bridge/server'
import { ask, emitPageEvent } from '@/core'
import type { ClaimKind } from '../kinds'
import { claimLog } from './claim-log'

const PATHS = {
  oxygen: 'PUT /oxygenClaimStatus/:num',
  diabetes: 'PUT /diabetesClaimStatus/:num',
  assistance: 'PUT /assistanceClaimStatus/:num',
} as const

/** Brings a stored claim to a stage. An order whose claims are complete with it shows that wherever it is listed. */
export async function storeStage(
  kind: ClaimKind,
  change: Input<(typeof PATHS)[ClaimKind]>,
  options?: Parameters<typeof ask>[2],
): Promise<void> {
  const { data } = await ask(PATHS[kind], change, options)
  if (change.status === '청구완료')
    void claimLog.clear({ kind, step: '청구등록', id: Number(change.num), orderId: 0 })
  if (data?.allCompleted && data.updatedOrderIds?.length)
    emitPageEvent('claim-display-status-completed', { orderIds: data.updatedOrderIds })
}
