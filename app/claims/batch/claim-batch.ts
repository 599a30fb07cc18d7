import { computed, reactive, watch } from 'vue'
import { $notify, $toast, emitPageEvent, session, useUnsaved } from '@/core'
import type { ClaimKind } from '../kinds'
import { claimLog, isRefused, LOOK_FIRST } from '../run/claim-log'
import { claimRun, type ClaimEnd, type ClaimJob } from '../run/claim-run'
import type { ClaimRunStep } from '../run/claim-task'
import { keepWaiting } from './cut-off'
import { wordsOf } from './words'

/** One claim of a run of many. */
export interface BatchClaim {
  kind: ClaimKind
  step: ClaimRunStep
  /** The number of its record: in however many folders it lies, it goes out once. */
  id: number
  orderId: number
  name: string
  /** Its papers as the host keeps them, and the name of their folder. */
  papers: { id: string; paths: readonly string[] }
  /** Also where it may have gone out before: the user has been asked. */
  sendAgain?: boolean
  /** The stage that it has once the insurer has accepted it, where the server does not choose it. */
  stage?: string
  /** Reads the claim as it stands when its turn comes; a text says why it must not go any more. */
  read: ClaimJob['read']
  /** The insurer has accepted it, and our server knows. */
  onDone?(): void
}

export interface BatchPatient {
  id: number
  kind: ClaimKind
  name: string
  step: ClaimRunStep
  /** "skipped": it was not sent, because it must not be any more. */
  status: 'waiting' | 'processing' | 'success' | 'fail' | 'skipped'
  reason?: string
}

/** The insurer's portal gets a breath between two claims; a run may cost a second a patient beside its answers. */
const PAUSE_MS = 300
const DRAWN_MS = 30
const UNRECORDED =
  '공단 접수는 끝났고 청구 단계만 저장하지 못했습니다. 연결되면 자동으로 반영하니 다시 청구하지 마세요.'

const count = (...states: BatchPatient['status'][]) =>
  claimBatch.patients.filter(({ status }) => states.includes(status)).length

/** A run of many claims. There is one for the whole program, and it goes on when its page is left. */
export const claimBatch = reactive({
  /** From the first preparation to the end: no page can begin another run. */
  active: false,
  /** The panel with the patients stands until it has been seen. */
  visible: false,
  patients: [] as BatchPatient[],
  total: computed((): number => claimBatch.patients.length - count('skipped')),
  completed: computed((): number => count('success')),
  failed: computed((): number => count('fail')),
  hold,
  stop,
})
useUnsaved({ isSaving: () => claimBatch.active })

/** Each run has a mark of its own, so that one that was stopped changes nothing of the next. */
let current: symbol | null = null
/** The claim that is at the insurer's portal. */
let sending = ''

/** Takes the place for a run that is still being prepared; null when there is a run. */
function hold() {
  if (claimBatch.active) return null
  const mark = (current = Symbol('run'))
  const isMine = () => current === mark
  // While it is prepared there is nobody to show or to count.
  Object.assign(claimBatch, { active: true, visible: false, patients: [] })
  return {
    /** Does nothing when the run was stopped while it was prepared, or its user has gone. */
    start: (claims: readonly BatchClaim[]) => start(claims, isMine),
    /** Gives the place back, if it still is this run's. */
    release() {
      if (isMine()) [current, claimBatch.active] = [null, false]
    },
  }
}

/** Sends them one after the other, and answers when the last one has ended. */
async function start(claims: readonly BatchClaim[], isMine: () => boolean): Promise<void> {
  if (!isMine()) return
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
  for (const [index, claim] of chosen.entries()) {
    if (index && patients[index - 1].status !== 'skipped') await pause(PAUSE_MS)
    if (!isMine()) break
    const patient = patients[index]
    patient.status = 'processing'
    keepWaiting(chosen.length - index - 1)
    Object.assign(patient, await sendOne(claim, isMine))
  }
  emitPageEvent('refresh-oxygen-patients', {})
  if (chosen.some(({ kind, step }) => kind === 'oxygen' && step === '청구등록'))
    emitPageEvent('refresh-oxygen-history')
  if (!isMine()) return
  ;[current, claimBatch.active] = [null, false]
  const missed = patients.filter(({ status }) => status !== 'success')
  const lines = missed.slice(0, 5).map(({ name, reason }) => `${name}: ${reason?.split('\n')[0]}`)
  if (missed.length > 5) lines.push(`외 ${missed.length - 5}명`)
  if (missed.some(({ reason }) => reason?.includes(LOOK_FIRST))) lines.push(LOOK_FIRST)
  const kind = chosen[0]?.kind
  if (missed.length || kind === 'diabetes') lines.unshift(tally())
  $notify(missed.length ? 'warning' : 'success', wordsOf(kind).ended, lines.join('\n'))
}

function tally(): string {
  const skipped = count('skipped')
  const text = `성공 ${claimBatch.completed}건 · 실패 ${claimBatch.failed}건`
  return skipped ? `${text} · 보내지 않음 ${skipped}건` : text
}

/** Ends the run: what is under way is broken off, and the rest stays as it is. */
async function stop(): Promise<void> {
  if (!claimBatch.active) return
  const left = count('waiting', 'processing')
  ;[current, claimBatch.active, claimBatch.visible] = [null, false, false]
  keepWaiting(0)
  const text = left ? `${tally()}\n${left}건 중지됨 (사용자 요청)` : ''
  $notify('warning', wordsOf(claimBatch.patients[0]?.kind).stopped, text)
  await claimRun.stop(sending)
}

// A run belongs to whoever began it: the next user neither sees it nor pays for it.
watch(
  () => session.number,
  () => {
    current = null
    Object.assign(claimBatch, { active: false, visible: false, patients: [] })
  },
  { flush: 'sync' },
)

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** While our server is away nobody is given up: a run of hours outlasts its restart. */
const PATIENCE_MS = [2000, 5000, 10_000, 20_000, 30_000]

/** A claim that somebody sends from its order meanwhile goes first. */
async function sendInTurn(job: ClaimJob, isMine: () => boolean): Promise<ClaimEnd> {
  const patience = [...PATIENCE_MS]
  for (;;) {
    while (claimRun.running && isMine()) await pause(PAUSE_MS)
    if (!isMine()) return { outcome: 'given-up' }
    const end = await claimRun.send(job)
    const isServerAway = end.outcome === 'not-sent' && end.fault && !isRefused(end.fault)
    const rest = isServerAway && patience.shift()
    if (!rest) return end
    await pause(rest)
  }
}

async function sendOne(
  claim: BatchClaim,
  isMine: () => boolean,
): Promise<Pick<BatchPatient, 'status' | 'reason'>> {
  const { kind, step, id, orderId, name, papers, stage, sendAgain = false } = claim
  const words = wordsOf(kind)
  const begun = Date.now()
  const user = session.number
  /** Whoever has signed in meanwhile hears nothing of it, and their company's log keeps no stranger's patient. */
  const isGone = () => session.number !== user
  const fail = async (reason: string, end?: ClaimEnd) => {
    if (isGone()) return { status: 'fail', reason } as const
    $notify('error', ...words.failed(claim, reason))
    const fault = end?.outcome === 'not-sent' ? end.fault : undefined
    const details = { ms: Date.now() - begun, statusCode: fault?.response?.status }
    // Of an unknown end the log knows already.
    if (end?.outcome !== 'unconfirmed') await claimLog.add(claim, reason, details)
    return { status: 'fail', reason } as const
  }
  let hasLeft = false
  const read = async () => {
    const content = await claim.read()
    hasLeft = isMine() && typeof content !== 'string'
    if (hasLeft) $toast.info(`${name}님의 ${step}이 시작되었습니다`)
    return content
  }
  sending = papers.id
  const unattended = { ...papers, stage }
  const end = await sendInTurn(
    { kind, step, id, orderId, name, read, sendAgain, files: [], unattended },
    isMine,
  )
  if (!isMine() && !hasLeft) return { status: 'waiting' }
  if (end.outcome === 'skipped') return { status: 'skipped', reason: end.error }
  // The board of diabetes claims lists failures as work to do; what the user stopped is none.
  if (end.outcome === 'stopped' && kind === 'diabetes' && !isMine()) return { status: 'waiting' }
  if (end.outcome !== 'done') return fail(reasonOf(end), end)
  if (!end.isRecorded) return fail(UNRECORDED)
  claim.onDone?.()
  // The page has drawn the change before it draws the notice: neither makes it stand still.
  await pause(DRAWN_MS)
  $notify('success', ...words.done(claim))
  return { status: 'success' }
}

function reasonOf(end: Exclude<ClaimEnd, { outcome: 'done' }>): string {
  if (end.outcome === 'not-registered') return '아직 환자 등록이 되지 않았습니다. 환자 등록이 필요합니다.'
  const reason = ('error' in end && end.error) || '크롤링 실패'
  return end.outcome === 'unconfirmed' ? `${reason}\n${LOOK_FIRST}` : reason
}
