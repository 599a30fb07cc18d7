import { reactive, toRaw } from 'vue'
import { UNKNOWN_END, type ClaimResult, type CrawlClientInfo, type CrawlProduct } from '@bridge/index'
import {
  $globalState,
  companyKey,
  desktop,
  emitPageEvent,
  failureReason,
  secretStorage,
  session,
  useUnsaved,
  type HttpError,
} from '@/core'
import type { ClaimKind } from '../kinds'
import { confirmCrawlingFiles, prepareCrawlingFiles, type ClaimFile } from './claim-files'
import { claimLog, type ClaimRef } from './claim-log'
import { taskTypeOf, type ClaimRunStep } from './claim-task'
import { recordAccepted } from './accepted-claims'

/** The content of a claim for the insurer's portal. */
export interface ClaimContent {
  info: CrawlClientInfo
  products: CrawlProduct[]
  /** The claim's own certificate; the company's by default. */
  certificate?: { name: string; password: string }
}

/** A claim to send to the insurer. */
export interface ClaimJob extends ClaimRef {
  files: readonly ClaimFile[]
  /** Other claims of the order that the same delegation covers. */
  others?: readonly number[]
  /** See `ClaimTask`. */
  sendAgain?: boolean
  /** Called once no other computer can send the claim. A string is the reason not to send it. */
  read(): Promise<ClaimContent | string>
  /** Part of a run of many claims: its documents are ready, and no dialog is shown. */
  unattended?: {
    /** Id of the run and of the folder with its documents. */
    id: string
    paths: readonly string[]
    /** Stage after acceptance; chosen by the server by default. */
    stage?: string
  }
}

export type ClaimEnd =
  /** `isRecorded` false: the result is sent to our server later. */
  | { outcome: 'done'; isRecorded: boolean; result: ClaimResult }
  /** The insurer does not know the patient yet. */
  | { outcome: 'not-registered' }
  /**
   * `error` is for the user; after `unconfirmed`, add `LOOK_FIRST`. `skipped`: another computer sends or has sent the
   * claim, or it has changed meanwhile.
   */
  | {
      outcome: 'refused' | 'unconfirmed' | 'stopped' | 'not-sent' | 'skipped'
      error: string
      /** The user has closed the portal's window. */
      isBrowserClosed?: boolean
      /** The form is open in the portal's window, where the user finishes it. */
      isFormOpen?: boolean
      isCertificateRefused?: boolean
      /** A request to our server failed, so nothing was sent. */
      fault?: HttpError
    }
  /** The user cancelled or signed out. After a sign-out, `usePendingClaims` reports the result to the company's next user. */
  | { outcome: 'given-up' }

export interface RunningClaim {
  id: string
  /** Identifies this attempt in the claim log. */
  entry: string
  kind: ClaimKind
  step: ClaimRunStep
  orderId: number
  claimDataId: number
  /** Empty after a logout. */
  patient: string
  companyKey: string | number
  /** Epoch milliseconds. */
  begunAt: number
  /** See `ClaimJob`. */
  others?: readonly number[]
  /** See `unattended`. */
  stage?: string
  /** The user has stopped it. */
  isStopped?: boolean
}

const PENDING = 'claimsBegun'
/** The patients' names by claim: encrypted, and deleted at a logout. */
const PATIENTS = 'claimPatients'

/** Claims started on this computer whose result no page has processed yet. */
function pending(): RunningClaim[] {
  try {
    const kept: unknown = JSON.parse(localStorage.getItem(PENDING) ?? '[]')
    const patients = JSON.parse(secretStorage.getItem(PATIENTS) ?? '{}')
    return Array.isArray(kept) ? kept.map((claim) => ({ ...claim, patient: patients[claim.id] ?? '' })) : []
  } catch {
    return []
  }
}
function savePending(claims: RunningClaim[]) {
  localStorage.setItem(PENDING, JSON.stringify(claims.map((claim) => ({ ...claim, patient: undefined }))))
  secretStorage.setItem(
    PATIENTS,
    JSON.stringify(Object.fromEntries(claims.map((claim) => [claim.id, claim.patient]))),
  )
}
function removePending(id: string) {
  savePending(pending().filter((claim) => claim.id !== id))
  if (claimRun.running?.id === id) claimRun.running = null
}

/** All pages share the insurer's portal: one claim runs at a time, and continues when its page is left. */
export const claimRun = reactive({
  running: null as RunningClaim | null,
  prewarm,
  send: sendClaim,
  stop,
  pending,
  removePending,
})
useUnsaved({ isSaving: () => claimRun.running !== null })

/** Signs in to the insurer's portal while a claim is being prepared. Sending the claim reports any failure. */
function prewarm(kind: 'diabetes' | 'assistance') {
  const { company_certificate_id: certificateName, company_certificate_pw: cert_password } = $globalState
  if (!certificateName || !cert_password) return
  const request = { type: taskTypeOf(kind, '청구등록'), certificateName, cert_password }
  desktop()
    ?.prewarmNhis(request)
    .catch(() => {})
}

async function sendClaim(job: ClaimJob): Promise<ClaimEnd> {
  const host = desktop()
  if (!host) return { outcome: 'not-sent', error: '공단 청구는 데스크톱 프로그램에서만 진행할 수 있습니다.' }
  if (claimRun.running) {
    const { patient, step, companyKey: company } = claimRun.running
    // The user who started it may have been of another company.
    const whose = company === companyKey() ? `${patient}님의 ${step}` : '다른 업체의 청구'
    return { outcome: 'not-sent', error: `${whose}이(가) 아직 진행 중입니다.` }
  }
  const { kind, step, orderId, unattended } = job
  const id = unattended?.id ?? crypto.randomUUID()
  const of = { kind, step, orderId, claimDataId: job.id, patient: job.name ?? '', companyKey: companyKey() }
  const entry = crypto.randomUUID().slice(0, 8)
  const { others } = job
  const run: RunningClaim = { id, entry, ...of, others, begunAt: Date.now(), stage: unattended?.stage }
  const user = session.number
  claimRun.running = run
  // If the program ends from here on, its next start deletes the log entry or records the result.
  savePending([...pending(), run])
  try {
    const task = await prepare(job, run)
    if ('outcome' in task) {
      await shareOutcome(run, task)
      removePending(id)
      return task
    }
    const result = await deliver(task)
    await shareOutcome(run, result)
    const end = await endOf(result, job, run.companyKey)
    return session.number === user ? end : { outcome: 'given-up' }
  } finally {
    if (session.number === user) removePending(id)
    else claimRun.running = null
  }
}

const SENT_ELSEWHERE = '다른 컴퓨터에서 먼저 보낸 청구라 보내지 않았습니다.'

/** Returns the task for the host, or the outcome of a claim that is not sent. */
async function prepare(
  job: ClaimJob,
  run: RunningClaim,
): Promise<object | Exclude<ClaimEnd, { outcome: 'done' }>> {
  const { id, companyKey: company } = run
  const paths = job.unattended?.paths ?? (await prepareFiles(job.files, id))
  if (!paths) return { outcome: 'given-up' }
  try {
    // Read after reserving: another computer that sent the claim has stored its stage by then.
    const content = (await claimLog.reserve(job, run.entry)) ? await job.read() : SENT_ELSEWHERE
    // A user of another company may have signed in: the claim must not use their certificate.
    if (companyKey() !== company) return { outcome: 'given-up' }
    if (claimRun.running?.isStopped) return { outcome: 'stopped', error: '' }
    if (typeof content === 'string') return { outcome: 'skipped', error: content }
    const { info, products, certificate } = content
    return {
      claimId: id,
      scriptClaimId: job.kind === 'oxygen' && job.unattended ? job.id : undefined,
      type: taskTypeOf(job.kind, job.step),
      certificateName: certificate?.name ?? $globalState.company_certificate_id,
      cert_password: certificate?.password ?? $globalState.company_certificate_pw,
      client_info: toRaw(info),
      rental_info: { company_key: company, order_id: job.orderId, claim_data_id: job.id },
      products: toRaw(products),
      files: paths,
      sendAgain: job.sendAgain,
    }
  } catch (error) {
    const text = '서버에 연결할 수 없어 공단에 보내지 않았습니다. 잠시 후 다시 시도하세요.'
    return { outcome: 'not-sent', error: failureReason(error, text), fault: error as HttpError }
  }
}

async function deliver(task: object): Promise<ClaimResult> {
  try {
    return (await desktop()!.startCrawling(JSON.parse(JSON.stringify(task)))) as ClaimResult
  } catch (error) {
    console.error('청구 결과를 받지 못했습니다:', (error as Error).message)
    return { success: false, outcome: 'unconfirmed', error: UNKNOWN_END }
  }
}

/** Tells the company's other computers how a claim ended. `recordAccepted` does it for accepted claims. */
export async function shareOutcome(
  run: RunningClaim,
  { outcome, error }: { outcome: ClaimEnd['outcome']; error?: string },
) {
  const claim = { ...run, id: run.claimDataId, name: run.patient }
  if (outcome === 'done') return
  if (outcome !== 'unconfirmed') await claimLog.release(claim, run.entry, run.companyKey)
  else if (companyKey() === run.companyKey) await claimLog.storeOutcome(claim, 'unknown', error)
}

/** Null: the user cancelled because of missing documents. */
async function prepareFiles(files: readonly ClaimFile[], id: string): Promise<string[] | null> {
  const prepared = await prepareCrawlingFiles(files, id)
  const isWanted = await confirmCrawlingFiles(files.length, prepared)
  return isWanted ? prepared.saved.map(({ path }) => path) : null
}

async function endOf(result: ClaimResult, job: ClaimJob, company: string | number): Promise<ClaimEnd> {
  const { kind, step, orderId } = job
  if (result.outcome !== 'done') {
    const isNotRegistered = result.isPatientNotRegistered || (step === '위임내역등록' && result.notification)
    if (isNotRegistered && result.outcome !== 'unconfirmed') return { outcome: 'not-registered' }
    const { outcome, error, isBrowserClosed, isCertificateRefused, notice } = result
    return { outcome, error, isBrowserClosed, isCertificateRefused, isFormOpen: Boolean(notice) }
  }
  const stage = job.unattended?.stage
  const accepted = { orderId, claimDataId: job.id, claimType: kind, step, stage }
  const isRecorded = await recordAccepted(accepted, job.others, company)
  // A run of many claims informs the pages once.
  if (job.unattended) return { outcome: 'done', isRecorded, result }
  emitPageEvent('refresh-oxygen-patients', {})
  if (kind === 'oxygen' && step === '청구등록') emitPageEvent('refresh-oxygen-history')
  return { outcome: 'done', isRecorded, result }
}

/**
 * Stops this run only. Returns true if it has ended, also if it ended by itself. `send` returns the claim's outcome.
 */
async function stop(id: string): Promise<boolean> {
  if (claimRun.running?.id !== id) return true
  claimRun.running.isStopped = true
  const answer = await desktop()?.stopCrawling(id)
  return answer?.success === true
}
