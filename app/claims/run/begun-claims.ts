import { onBeforeUnmount, onMounted, watch } from 'vue'
import { UNKNOWN_END, type ClaimResult, type FinishedCrawl } from '@bridge/index'
import { $notify, companyKey, desktop, emitPageEvent, session } from '@/core'
import { tellCutOff } from '../batch/cut-off'
import { tellLostReclaims } from '../history/reclaims-under-way'
import { LOOK_FIRST } from './claim-log'
import { claimRun, shareEnd, type RunningClaim } from './claim-run'
import { taskTypeOf } from './claim-task'
import { recordAccepted, recordWaiting } from './stored-results'

/** The host reports results from a page reload right after `getRunningCrawls`. */
const LATE_MS = 3000

/** The user may be away. */
const UNTIL_READ = { stays: true }

const whoseStep = ({ patient, orderId, step }: RunningClaim) =>
  `${patient || `주문 ${orderId} 고객`}님의 ${step}`

async function settle(claim: RunningClaim, result: ClaimResult) {
  const { kind, step, orderId, claimDataId, stage } = claim
  const whose = whoseStep(claim)
  await shareEnd(claim, result)
  if (result.outcome === 'done') {
    await recordAccepted({ orderId, claimDataId, claimType: kind, step, stage })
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
export function useBegunClaims(): void {
  const host = desktop()
  /** The host may report a result twice. */
  const ended = new Set<string>()
  const mine = () =>
    claimRun.begun().filter(({ id, companyKey: company }) => company === companyKey() && !ended.has(id))

  /** The next claim can start only after this result is recorded. */
  async function end(claim: RunningClaim, result: ClaimResult) {
    ended.add(claim.id)
    await settle(claim, result).finally(() => claimRun.forget(claim.id))
  }

  async function onFinished({ claimId, owned, result }: FinishedCrawl) {
    const claim = mine().find(({ id }) => id === claimId)
    if (!owned && claim) await end(claim, result as ClaimResult)
  }

  /** Reports claims that were interrupted by the end of the program or by a sign-out. */
  async function settleRest() {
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
        const text = `${whoseStep(claim)}이 끝나기 전에 프로그램이나 사용자가 바뀌어 공단에 접수되지 않았습니다.`
        $notify('info', `${claim.step} 중단`, text, UNTIL_READ)
        void shareEnd(claim, { outcome: 'not-sent' })
        claimRun.forget(claim.id)
        continue
      }
      await end(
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
    (now) => now || void settleRest(),
  )

  let stopListening: (() => void) | undefined
  let timer = 0
  onMounted(async () => {
    // A notification on the login page would be lost.
    if (!session.signedIn) return
    void recordWaiting()
    tellCutOff()
    void tellLostReclaims()
    if (!host || !mine().length) return
    stopListening = host.onCrawlingFinished((finished) => void onFinished(finished))
    const running = await host.getRunningCrawls()
    claimRun.running ??= mine().find(({ id }) => running.some(({ claimId }) => claimId === id)) ?? null
    timer = window.setTimeout(() => void settleRest(), LATE_MS)
  })
  onBeforeUnmount(() => {
    stopListening?.()
    clearTimeout(timer)
  })
}
