import { defineComponent, onBeforeUnmount, onMounted, watch } from 'vue'
import { UNKNOWN_END, type ClaimResult, type FinishedCrawl } from '@bridge/index'
import { $notify, companyKey, desktop, emitPageEvent, session } from '@/core'
import { reportInterruptedRuns } from '../batch/interrupted-runs'
import { reportLostReclaims } from '../history/pending-reclaims'
import { LOOK_FIRST } from './claim-log'
import { claimRun, shareOutcome, type RunningClaim } from './claim-run'
import { taskTypeOf } from './claim-task'
import { recordAccepted, retryRecording } from './accepted-claims'

/** The host reports results from a page reload right after `getRunningCrawls`. */
const LATE_MS = 3000

/** The user may be away. */
const UNTIL_READ = { stays: true }

const describeStep = ({ patient, orderId, step }: RunningClaim) =>
  `${patient || `주문 ${orderId} 고객`}님의 ${step}`

async function recordResult(claim: RunningClaim, result: ClaimResult) {
  const { kind, step, orderId, claimDataId, others, stage } = claim
  const whose = describeStep(claim)
  await shareOutcome(claim, result)
  if (result.outcome === 'done') {
    await recordAccepted({ orderId, claimDataId, claimType: kind, step, stage }, others)
    emitPageEvent('refresh-oxygen-patients', {})
    $notify('success', `${step} 완료`, `${whose}이 완료되었습니다.`)
  } else if (result.outcome === 'unconfirmed') {
    $notify('warning', `${step} 실패`, `${whose}: ${result.error}\n${LOOK_FIRST}`, UNTIL_READ)
  } else $notify('error', `${step} 실패`, result.error || `${whose}이 끝나지 못했습니다.`)
}

/**
 * Claims continue during a page reload and end with the program. This records the results of claims that an earlier page
 * started, once a user of their company is signed in.
 */
export function usePendingClaims(): void {
  const host = desktop()
  /** The host may report a result twice. */
  const ended = new Set<string>()
  const mine = () =>
    claimRun.pending().filter(({ id, companyKey: company }) => company === companyKey() && !ended.has(id))

  /** The next claim can start only after this result is recorded. */
  async function finish(claim: RunningClaim, result: ClaimResult) {
    ended.add(claim.id)
    await recordResult(claim, result).finally(() => claimRun.removePending(claim.id))
  }

  async function onFinished({ claimId, owned, result }: FinishedCrawl) {
    const claim = mine().find(({ id }) => id === claimId)
    if (!owned && claim) await finish(claim, result as ClaimResult)
  }

  /** Reports claims that were interrupted by the end of the program or by a sign-out. */
  async function reportInterrupted() {
    if (!host || !mine().length) return
    const [running, sent] = await Promise.all([host.getRunningCrawls(), host.getSentClaims(companyKey())])
    const lost = mine().filter(({ id }) => !running.some(({ claimId }) => claimId === id))
    for (const claim of lost.filter(({ id }) => id !== claimRun.running?.id)) {
      const type = taskTypeOf(claim.kind, claim.step)
      const found = sent.find(
        ({ type: sentType, claimDataId, sentAt }) =>
          sentType === type && claimDataId === String(claim.claimDataId) && sentAt >= claim.begunAt,
      )
      if (!found) {
        const text = `${describeStep(claim)}이 끝나기 전에 프로그램이나 사용자가 바뀌어 공단에 접수되지 않았습니다.`
        $notify('info', `${claim.step} 중단`, text, UNTIL_READ)
        void shareOutcome(claim, { outcome: 'not-sent' })
        claimRun.removePending(claim.id)
        continue
      }
      await finish(
        claim,
        found.confirmed
          ? { success: true, outcome: 'done' }
          : { success: false, outcome: 'unconfirmed', error: UNKNOWN_END },
      )
    }
  }

  // Nothing else reports a claim whose user has signed out.
  watch(
    () => claimRun.running,
    (now) => now || void reportInterrupted(),
  )

  let stopListening: (() => void) | undefined
  let timer = 0
  onMounted(async () => {
    // A notification on the login page would be lost.
    if (!session.signedIn) return
    void retryRecording()
    reportInterruptedRuns()
    void reportLostReclaims()
    if (!host || !mine().length) return
    stopListening = host.onCrawlingFinished((finished) => void onFinished(finished))
    const running = await host.getRunningCrawls()
    claimRun.running ??= mine().find(({ id }) => running.some(({ claimId }) => claimId === id)) ?? null
    timer = window.setTimeout(() => void reportInterrupted(), LATE_MS)
  })
  onBeforeUnmount(() => {
    stopListening?.()
    clearTimeout(timer)
  })
}

/** Renders nothing. Mounted for every signed-in user. */
export default defineComponent({
  setup() {
    usePendingClaims()
    return () => null
  },
})
