import { computed, reactive, watch } from 'vue'
import { $globalState, $notify, $toast, emitPageEvent, pause, session, useUnsaved } from '@/core'
import type { ClaimKind } from '../kinds'
import { claimLog, LOOK_FIRST } from '../run/claim-log'
import { claimRun, type ClaimEnd, type ClaimJob } from '../run/claim-run'
import type { ClaimRunStep } from '../run/claim-task'
import { storeUnsentCount } from './interrupted-runs'
import { repeatWhileAway } from './repeat-while-away'
import { CERTIFICATE_REFUSED, describeMissed, messagesOf, type Advice } from './run-messages'

/** One claim of a run of many. */
export interface BatchClaim {
  kind: ClaimKind
  step: ClaimRunStep
  /** `num` of the claim's record. A claim chosen twice is sent once. */
  id: number
  orderId: number
  name: string
  /** Paths of its documents on the host, and the id of their folder. */
  papers: { id: string; paths: readonly string[] }
  /** The user has confirmed sending it again. */
  sendAgain?: boolean
  /** Stage after acceptance; chosen by the server by default. */
  stage?: string
  /** Reads the current claim when its turn comes. A string is the reason not to send it. */
  read: ClaimJob['read']
  /** Called once our server has recorded the accepted claim. */
  onDone?(): void
}

export interface BatchPatient {
  id: number
  kind: ClaimKind
  name: string
  step: ClaimRunStep
  /** "skipped": not sent, because it must no longer be sent. */
  status: 'waiting' | 'processing' | 'success' | 'fail' | 'skipped'
  reason?: string
  /** What the user should do about a claim that was not sent or has failed. */
  advice?: Advice
}

/** Rest for the insurer's portal between two patients. */
const PAUSE_MS = 2000
const POLL_MS = 300
const DRAWN_MS = 30
const UNRECORDED =
  '공단 접수는 끝났고 청구 단계만 저장하지 못했습니다. 연결되면 자동으로 반영하니 다시 청구하지 마세요.'

const count = (...states: BatchPatient['status'][]) =>
  claimBatch.patients.filter(({ status }) => states.includes(status)).length

/** A run of many claims. The program has only one at a time. It continues when its page is left. */
export const claimBatch = reactive({
  /** From preparation to end. No other run can start. */
  active: false,
  /** The progress panel is shown until the user has seen the result. */
  visible: false,
  patients: [] as BatchPatient[],
  total: computed((): number => claimBatch.patients.length - count('skipped')),
  completed: computed((): number => count('success')),
  failed: computed((): number => count('fail')),
  hold,
  stop,
})
useUnsaved({ isSaving: () => claimBatch.active })

/** Identifies the current run, so that a stopped one cannot change the next. */
let current: symbol | null = null
/** Id of the claim that is being sent. */
let sendingId = ''

/** Reserves the run while it is being prepared; null if there is one already. */
function hold() {
  if (claimBatch.active) return null
  const mark = (current = Symbol('run'))
  const isCurrent = () => current === mark
  // Until the run starts, show no patients of the last one.
  Object.assign(claimBatch, { active: true, visible: false, patients: [] })
  return {
    /** Does nothing if the run was stopped during preparation or its user has signed out. */
    start: (claims: readonly BatchClaim[]) => start(claims, isCurrent),
    /** Ends the reservation, unless another run has replaced it. */
    release() {
      if (isCurrent()) [current, claimBatch.active] = [null, false]
    },
  }
}

/** Sends the claims one after the other; resolves after the last one. */
async function start(claims: readonly BatchClaim[], isCurrent: () => boolean): Promise<void> {
  if (!isCurrent()) return
  const chosen = [...new Map(claims.map((claim) => [`${claim.kind} ${claim.id}`, claim])).values()]
  claimBatch.patients = chosen.map(({ id, kind, name, step }) => ({
    id,
    kind,
    name,
    step,
    status: 'waiting',
  }))
  claimBatch.visible = true
  const patients = claimBatch.patients
  /** Names of certificates that the insurer has refused. */
  const refused = new Set<string>()
  for (const [index, claim] of chosen.entries()) {
    if (index && patients[index - 1].status !== 'skipped') await pause(PAUSE_MS)
    if (!isCurrent()) break
    const patient = patients[index]
    patient.status = 'processing'
    storeUnsentCount(chosen.length - index - 1)
    Object.assign(patient, await sendOne(claim, isCurrent, refused))
  }
  emitPageEvent('refresh-oxygen-patients', {})
  if (chosen.some(({ kind, step }) => kind === 'oxygen' && step === '청구등록'))
    emitPageEvent('refresh-oxygen-history')
  if (!isCurrent()) return
  ;[current, claimBatch.active] = [null, false]
  const missed = patients.filter(({ status }) => status !== 'success')
  const kind = chosen[0]?.kind
  const lines = describeMissed(missed)
  if (missed.length || kind === 'diabetes') lines.unshift(countsText())
  $notify(missed.length ? 'warning' : 'success', messagesOf(kind).ended, lines.join('\n'), {
    stays: missed.length > 0,
  })
}

function countsText(): string {
  const skipped = count('skipped')
  const text = `성공 ${claimBatch.completed}건 · 실패 ${claimBatch.failed}건`
  return skipped ? `${text} · 보내지 않음 ${skipped}건` : text
}

/** Stops the claim in progress and sends no more. */
async function stop(): Promise<void> {
  if (!claimBatch.active) return
  const left = count('waiting', 'processing')
  ;[current, claimBatch.active, claimBatch.visible] = [null, false, false]
  storeUnsentCount(0)
  const text = left ? `${countsText()}\n${left}건 중지됨 (사용자 요청)` : ''
  $notify('warning', messagesOf(claimBatch.patients[0]?.kind).stopped, text)
  await claimRun.stop(sendingId)
}

// A run ends with its session: the next user must not see its patients.
watch(
  () => session.number,
  () => {
    current = null
    Object.assign(claimBatch, { active: false, visible: false, patients: [] })
  },
  { flush: 'sync' },
)

/** Claims that are sent from their orders meanwhile go first. */
const sendInTurn = (job: ClaimJob, isCurrent: () => boolean): Promise<ClaimEnd> =>
  repeatWhileAway(
    async () => {
      while (claimRun.running && isCurrent()) await pause(POLL_MS)
      return isCurrent() ? claimRun.send(job) : { outcome: 'given-up' }
    },
    (end) => end.outcome === 'not-sent' && end.fault,
  )

async function sendOne(
  claim: BatchClaim,
  isCurrent: () => boolean,
  refused: Set<string>,
): Promise<Pick<BatchPatient, 'status' | 'reason' | 'advice'>> {
  const { kind, step, id, orderId, name, papers, stage, sendAgain = false } = claim
  const messages = messagesOf(kind)
  const startedAt = Date.now()
  const user = session.number
  /** The next user must not see the result, and their company's log must not get another company's patient. */
  const hasSignedOut = () => session.number !== user
  const fail = async (reason: string, advice?: Advice, end?: ClaimEnd) => {
    if (hasSignedOut()) return { status: 'fail', reason } as const
    $notify('error', ...messages.failed(claim, reason))
    const fault = end?.outcome === 'not-sent' ? end.fault : undefined
    const details = { ms: Date.now() - startedAt, statusCode: fault?.response?.status }
    // `claimRun` has logged an unknown outcome already.
    if (end?.outcome !== 'unconfirmed') await claimLog.add(claim, reason, details)
    return { status: 'fail', reason, advice } as const
  }
  let hasLeft = false
  let certificate = ''
  const read = async () => {
    const content = await claim.read()
    if (typeof content === 'string') return content
    certificate = content.certificate?.name ?? $globalState.company_certificate_id
    if (refused.has(certificate)) return CERTIFICATE_REFUSED
    hasLeft = isCurrent()
    if (hasLeft) $toast.info(`${name}님의 ${step}이 시작되었습니다`)
    return content
  }
  sendingId = papers.id
  const unattended = { ...papers, stage }
  const end = await sendInTurn(
    { kind, step, id, orderId, name, read, sendAgain, files: [], unattended },
    isCurrent,
  )
  if (!isCurrent() && !hasLeft) return { status: 'waiting' }
  if (end.outcome === 'skipped') {
    const advice = end.error === CERTIFICATE_REFUSED ? 'certificate' : 'skipped'
    return { status: 'skipped', reason: end.error, advice }
  }
  // The diabetes board lists failures as work to do. A claim stopped by the user is none.
  if (end.outcome === 'stopped' && kind === 'diabetes' && !isCurrent()) return { status: 'waiting' }
  if (end.outcome !== 'done') {
    const isRefused = 'isCertificateRefused' in end && end.isCertificateRefused
    if (isRefused) refused.add(certificate)
    const advice = isRefused ? 'certificate' : end.outcome === 'unconfirmed' ? 'look' : 'correct'
    return fail(reasonOf(end), advice, end)
  }
  if (!end.isRecorded) return fail(UNRECORDED)
  claim.onDone?.()
  // Render the change before the notification, so that the page never freezes.
  await pause(DRAWN_MS)
  $notify('success', ...messages.done(claim))
  return { status: 'success' }
}

function reasonOf(end: Exclude<ClaimEnd, { outcome: 'done' }>): string {
  if (end.outcome === 'not-registered') return '아직 환자 등록이 되지 않았습니다. 환자 등록이 필요합니다.'
  const reason = ('error' in end && end.error) || '크롤링 실패'
  return end.outcome === 'unconfirmed' ? `${reason}\n${LOOK_FIRST}` : reason
}
