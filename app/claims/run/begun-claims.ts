import { onBeforeUnmount, onMounted, watch } from 'vue'
import { UNKNOWN_END, type ClaimResult, type FinishedCrawl } from '@bridge/index'
import { $notify, companyKey, desktop, emitPageEvent, session } from '@/core'
import { tellCutOff } from '../batch/cut-off'
import { tellLostReclaims } from '../history/reclaims-under-way'
import { LOOK_FIRST } from './claim-log'
import { claimRun, shareEnd, type RunningClaim } from './claim-run'
import { taskTypeOf } from './claim-task'
import { recordAccepted, recordWaiting } from './stored-results'

/** Results that ended while the page was away are told right after it has asked for what is running. */
const LATE_MS = 3000

/** Nobody may be at the screen. */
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
 * Claims go on when the page is loaded anew, and end with the program. What became of those that an earlier page had
 * begun is recorded here, for whoever is signed in to their company.
 */
export function useBegunClaims(): void {
  const host = desktop()
  /** The host may tell of one end twice. */
  const ended = new Set<string>()
  const mine = () =>
    claimRun.begun().filter(({ id, companyKey: company }) => company === companyKey() && !ended.has(id))

  /** Whoever waits for the end of this claim to send the next one finds it recorded. */
  async function end(claim: RunningClaim, result: ClaimResult) {
    ended.add(claim.id)
    await settle(claim, result).finally(() => claimRun.forget(claim.id))
  }

  async function onFinished({ claimId, owned, result }: FinishedCrawl) {
    const claim = mine().find(({ id }) => id === claimId)
    if (!owned && claim) await end(claim, result as ClaimResult)
  }

  /** The program was closed, or fell, while these were under way, or whoever had begun them signed out. */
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

  // Of one whose user has signed out nobody else tells.
  watch(
    () => claimRun.running,
    (now) => now || void settleRest(),
  )

  let stopListening: (() => void) | undefined
  let timer = 0
  onMounted(async () => {
    // On the way to the login page there is nobody to tell, and the next user would not hear it.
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
