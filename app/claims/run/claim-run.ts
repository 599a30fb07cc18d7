import { reactive, toRaw } from 'vue'
import { UNKNOWN_END, type ClaimResult, type CrawlClientInfo, type CrawlProduct } from '@bridge/index'
import { $globalState, companyKey, desktop, emitPageEvent, session, useUnsaved } from '@/core'
import type { AnyClaim, ClaimKind } from '../kinds'
import { confirmCrawlingFiles, prepareCrawlingFiles, type ClaimFile } from './claim-files'
import { taskTypeOf, type ClaimRunStep } from './claim-task'
import { recordAccepted } from './stored-results'

/** One claim on its way to the insurer. */
export interface ClaimJob {
  kind: ClaimKind
  step: ClaimRunStep
  orderId: number
  claim: AnyClaim
  patient: string
  info: CrawlClientInfo
  products: CrawlProduct[]
  files: readonly ClaimFile[]
  /** The claim's own certificate, where it has one; else the company's signs. */
  certificate?: { name: string; password: string }
  /** One of many that go out while nobody looks: its papers are ready, and nothing is asked. */
  unattended?: {
    /** Names the run, and the folder of its papers. */
    id: string
    paths: readonly string[]
    /** Also where it may have gone out before. */
    sendAgain: boolean
    /** The stage of an accepted claim, where the server does not choose it. */
    stage?: string
  }
}

export type ClaimEnd =
  /** `isRecorded` false: the insurer has it, and our server hears of it later. */
  | { outcome: 'done'; isRecorded: boolean; result: ClaimResult }
  /** The insurer does not know the patient yet. */
  | { outcome: 'not-registered' }
  /** `error` is for the user; to `unconfirmed` belongs `LOOK_FIRST`. */
  | {
      outcome: 'refused' | 'unconfirmed' | 'stopped' | 'not-sent'
      error: string
      /** The user has closed the portal's window. */
      isBrowserClosed?: boolean
      /** The form waits in the portal's window: the user finishes it there. */
      isFormOpen?: boolean
    }
  /** The user thought better of it, or has signed out: whoever is there now hears of it only as one of the same company. */
  | { outcome: 'given-up' }

export const LOOK_FIRST = '공단 청구내역에서 확인하기 전에는 다시 청구하지 마세요.'

export interface RunningClaim {
  id: string
  kind: ClaimKind
  step: ClaimRunStep
  orderId: number
  claimDataId: number
  /** Empty once the user who began it has signed out. */
  patient: string
  companyKey: string | number
  /** See `unattended`. */
  stage?: string
}

const BEGUN = 'claimsBegun'
/** Claims that were begun on this computer and whose end no page has seen yet. */
function begun(): RunningClaim[] {
  try {
    const kept: unknown = JSON.parse(localStorage.getItem(BEGUN) ?? '[]')
    return Array.isArray(kept) ? kept : []
  } catch {
    return []
  }
}
const keep = (claims: RunningClaim[]) => localStorage.setItem(BEGUN, JSON.stringify(claims))
function forget(id: string) {
  keep(begun().filter((claim) => claim.id !== id))
  if (claimRun.running?.id === id) claimRun.running = null
}

/** Claims of all pages share the insurer's portal: one runs at a time, and goes on when its page is left. */
export const claimRun = reactive({
  running: null as RunningClaim | null,
  prewarm,
  send: sendClaim,
  stop,
  begun,
  forget,
})
useUnsaved({
  isSaving: () => claimRun.running !== null,
  // What became of it has to be recorded all the same.
  discard: () => keep(begun().map((claim) => ({ ...claim, patient: '' }))),
})

/** Signs in to the insurer's portal while a claim is still being prepared; whether that worked, the claim itself finds out. */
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
    // Another company's user may have signed out meanwhile.
    const whose = company === companyKey() ? `${patient}님의 ${step}` : '다른 업체의 청구'
    return { outcome: 'not-sent', error: `${whose}이(가) 아직 진행 중입니다.` }
  }
  const { kind, step, orderId, patient, claim, unattended } = job
  const id = unattended?.id ?? crypto.randomUUID()
  const of = { kind, step, orderId, claimDataId: claim.num, patient, companyKey: companyKey() }
  const run = { id, ...of, stage: unattended?.stage }
  const user = session.number
  claimRun.running = run
  try {
    const paths = unattended?.paths ?? (await attach(job.files, id))
    // Nobody's claim goes out with the certificate of whoever has signed in meanwhile.
    if (!paths || companyKey() !== run.companyKey) return { outcome: 'given-up' }
    const task = {
      claimId: id,
      type: taskTypeOf(kind, step),
      certificateName: job.certificate?.name ?? $globalState.company_certificate_id,
      cert_password: job.certificate?.password ?? $globalState.company_certificate_pw,
      client_info: toRaw(job.info),
      rental_info: { company_key: companyKey(), order_id: orderId, claim_data_id: claim.num },
      products: toRaw(job.products),
      files: paths,
      sendAgain: unattended?.sendAgain,
    }
    keep([...begun(), run])
    const result = (await host.startCrawling(JSON.parse(JSON.stringify(task)))) as ClaimResult
    const end = await endOf(result, job, run.companyKey)
    return session.number === user ? end : { outcome: 'given-up' }
  } catch (error) {
    console.error('청구 결과를 받지 못했습니다:', (error as Error).message)
    return session.number === user ? { outcome: 'unconfirmed', error: UNKNOWN_END } : { outcome: 'given-up' }
  } finally {
    if (session.number === user) forget(id)
    else claimRun.running = null
  }
}

/** Null: the user would rather look after the papers that are missing. */
async function attach(files: readonly ClaimFile[], id: string): Promise<string[] | null> {
  const prepared = await prepareCrawlingFiles(files, id)
  const isWanted = await confirmCrawlingFiles(files.length, prepared)
  return isWanted ? prepared.saved.map(({ path }) => path) : null
}

async function endOf(result: ClaimResult, job: ClaimJob, company: string | number): Promise<ClaimEnd> {
  const { kind, step, orderId, claim } = job
  if (result.outcome !== 'done') {
    const isStranger = result.isPatientNotRegistered || (step === '위임내역등록' && result.notification)
    if (isStranger && result.outcome !== 'unconfirmed') return { outcome: 'not-registered' }
    const { outcome, error, isBrowserClosed, notice } = result
    return { outcome, error, isBrowserClosed, isFormOpen: Boolean(notice) }
  }
  const stage = job.unattended?.stage
  const accepted = { orderId, claimDataId: claim.num, claimType: kind, step, stage }
  const isRecorded = await recordAccepted(accepted, company)
  // Whoever sends many tells the pages once.
  if (job.unattended) return { outcome: 'done', isRecorded, result }
  emitPageEvent('refresh-oxygen-patients', {})
  if (kind === 'oxygen' && step === '청구등록') emitPageEvent('refresh-oxygen-history')
  return { outcome: 'done', isRecorded, result }
}

/**
 * Ends this run and nothing else; true when it has ended, also by itself while the user thought about it. What became of
 * the claim, `send` answers.
 */
async function stop(id: string): Promise<boolean> {
  if (claimRun.running?.id !== id) return true
  const answer = await desktop()?.stopCrawling(id)
  return answer?.success === true
}
