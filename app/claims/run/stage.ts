import type { Input } from '@bridge/server'
import { ask, emitPageEvent } from '@/core'
import type { ClaimKind } from '../kinds'
import { claimLog, type ClaimRef } from './claim-log'
import type { ClaimRunStep } from './claim-task'
import { assertNotInProgress } from './assert-not-in-progress'

const PATHS = {
  oxygen: 'PUT /oxygenClaimStatus/:num',
  diabetes: 'PUT /diabetesClaimStatus/:num',
  assistance: 'PUT /assistanceClaimStatus/:num',
} as const

/** Steps that the insurer has accepted when a claim is at a stage. */
const STEPS_TAKEN: Record<string, ClaimRunStep[]> = {
  청구등록: ['위임내역등록'],
  청구완료: ['위임내역등록', '청구등록'],
}
export const stepsTaken = (claim: Omit<ClaimRef, 'step'>, stage: string): ClaimRef[] =>
  (STEPS_TAKEN[stage] ?? []).map((step) => ({ ...claim, step }))

/** Sets the stage of a stored claim. If this completes the claims of its order, all lists show that. */
export async function storeStage(
  kind: ClaimKind,
  change: Input<(typeof PATHS)[ClaimKind]>,
  options?: Parameters<typeof ask>[2],
): Promise<void> {
  const id = Number(change.num)
  await assertNotInProgress(kind, id)
  const { data } = await ask(PATHS[kind], change, options)
  void claimLog.clear(...stepsTaken({ kind, id, orderId: 0 }, change.status))
  if (data?.allCompleted && data.updatedOrderIds?.length)
    emitPageEvent('claim-display-status-completed', { orderIds: data.updatedOrderIds })
}
