import { reactive, watch } from 'vue'
import { UNKNOWN_END } from '@bridge/index'
import type { AutomationFailure } from '@bridge/server'
import { $dialog, $globalState, ask, abortPrevious, showFailure, session } from '@/core'
import type { ClaimKind } from '../kinds'
import { taskTypeOf } from '../run/claim-task'
import type { BatchClaim } from './claim-batch'

/** A claim that did not get through; `local_only` while the server has not taken it. */
export type FailureEntry = AutomationFailure & { local_only?: true }

const noEntries = (): Record<ClaimKind, FailureEntry[]> => ({ oxygen: [], diabetes: [], assistance: [] })
const newest = { oxygen: abortPrevious(), diabetes: abortPrevious(), assistance: abortPrevious() }
/** Oxygen is what the server means without a word. */
const named = (kind: ClaimKind) => (kind === 'oxygen' ? {} : { claimType: kind })

/** What automatic runs could not claim, for all boards: each reads the list of its kind. */
export const automationFailures = reactive({
  of: noEntries(),
  load,
  remove,
  removeOfOrder,
  clear,
})
watch(
  () => session.number,
  () => (automationFailures.of = noEntries()),
  { flush: 'sync' },
)

async function load(kind: ClaimKind): Promise<void> {
  const signal = newest[kind]()
  try {
    const { data } = await ask('GET /automationFailure', named(kind), { silent: true, signal })
    automationFailures.of[kind] = data.failures ?? []
  } catch (error) {
    // What is known stays: the user would take an empty list for the end of the failures.
    if (!signal.aborted) console.error('실패 목록 로드 실패:', (error as Error).message)
  }
}

/** The board of diabetes knows its rows by their orders. */
const rowOf = ({ kind, id, orderId }: Pick<BatchClaim, 'kind' | 'id' | 'orderId'>) =>
  kind === 'diabetes' ? orderId : id

/** The failure of a claim of which nobody knows whether the insurer has it, whichever computer sent it. */
export const unknownEndOf = (claim: Pick<BatchClaim, 'kind' | 'id' | 'orderId' | 'step'>) =>
  automationFailures.of[claim.kind].find(
    ({ patient_id, failure_step, failure_reason }) =>
      patient_id === rowOf(claim) && failure_step === claim.step && failure_reason.includes(UNKNOWN_END),
  )

interface FailedRun {
  reason: string
  ms: number
  statusCode?: number
}

/** What helps to find the reason later. The record says whose claim it is; a log needs no copy of their numbers. */
const detailsOf = ({ kind, step, papers }: BatchClaim, run: FailedRun) => ({
  claimId: papers.id,
  taskType: taskTypeOf(kind, step),
  certificateName: $globalState.company_certificate_id || 'N/A',
  residentNumber: '******-*******',
  phone: '***-****-****',
  timestamp: new Date().toISOString(),
  type: 'crawling_error',
  message: run.reason,
  statusCode: run.statusCode,
  duration: (run.ms / 1000).toFixed(1),
})

/** Never fails: what the server does not take stands in the list until it is read anew. */
export async function saveFailure(claim: BatchClaim, run: FailedRun): Promise<void> {
  const { kind, step, name, orderId } = claim
  const user = session.number
  const errorDetails = detailsOf(claim, run)
  const entry: FailureEntry = {
    num: Date.now(),
    patient_id: rowOf(claim),
    patient_name: name,
    order_id: orderId,
    failure_step: step,
    failure_reason: run.reason,
    error_details: errorDetails,
    created_at: new Date().toISOString(),
  }
  try {
    const sent = {
      patientId: entry.patient_id,
      patientName: name,
      orderId,
      failureStep: step,
      failureReason: run.reason,
      errorDetails,
      ...named(kind),
    }
    const { data } = await ask('POST /automationFailure', sent, { silent: true })
    entry.num = data?.id ?? data?.insertId ?? entry.num
  } catch (error) {
    console.error('실패 목록 저장 실패:', (error as Error).message)
    entry.local_only = true
  }
  // It may be another user's list by now, or have been read anew with this failure in it.
  if (session.number !== user) return
  const others = automationFailures.of[kind].filter(({ num }) => num !== entry.num)
  automationFailures.of[kind] = [entry, ...others]
}

async function remove(kind: ClaimKind, entry: FailureEntry): Promise<void> {
  try {
    if (!entry.local_only) await ask('DELETE /automationFailure/:num', { num: entry.num }, { silent: true })
  } catch (error) {
    return void (await showFailure(error, '삭제 실패', '실패 목록 삭제에 실패했습니다.'))
  }
  automationFailures.of[kind] = automationFailures.of[kind].filter(({ num }) => num !== entry.num)
  await $dialog.alert('success', '삭제 완료', '실패 내역이 삭제되었습니다.', { brief: true })
}

/** Takes all entries of an order off; answers how many there were, and how many the server still has. */
async function removeOfOrder(kind: ClaimKind, orderId: number): Promise<{ total: number; failed: number }> {
  const entries = automationFailures.of[kind].filter(({ order_id }) => Number(order_id) === orderId)
  const gone = new Set<FailureEntry>()
  for (const entry of entries) {
    try {
      if (!entry.local_only) await ask('DELETE /automationFailure/:num', { num: entry.num }, { silent: true })
      gone.add(entry)
    } catch (error) {
      console.error('실패 기록 삭제 실패:', (error as Error).message)
    }
  }
  automationFailures.of[kind] = automationFailures.of[kind].filter((entry) => !gone.has(entry))
  return { total: entries.length, failed: entries.length - gone.size }
}

async function clear(kind: ClaimKind): Promise<void> {
  try {
    await ask('DELETE /automationFailure', named(kind), { silent: true })
  } catch (error) {
    return void (await showFailure(error, '삭제 실패', '전체 실패 목록 삭제에 실패했습니다.'))
  }
  automationFailures.of[kind] = []
  await $dialog.alert('success', '삭제 완료', '모든 실패 내역이 삭제되었습니다.')
}
