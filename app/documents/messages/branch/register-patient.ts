import type { InsurerBranch } from '@bridge/server'
import { readClaims, storedStage, type AnyClaim, type ClaimKind } from '@/claims'
import { ask, emitPageEvent, resumableJob } from '@/core'
import { prepareFaxFile, type Paper } from '../fax-files'
import { sendFax } from '../relay'

const KIND_LABELS: Record<ClaimKind, string> = {
  diabetes: '당뇨소모성재료',
  oxygen: '산소발생기',
  assistance: '보조기기',
}
export const registrationTitle = (patient: string, kind: ClaimKind): string =>
  `${patient} ${KIND_LABELS[kind]} 환자등록신청`

const EXTENSIONS: Record<string, string[]> = {
  'image/png': ['png'],
  'image/jpeg': ['jpg', 'jpeg'],
  'application/pdf': ['pdf'],
}

/** "처방전.jpg" of type "application/pdf" → "처방전.pdf" */
function fixExtension(name: string, type: string): string {
  const extensions = EXTENSIONS[type]
  const [, stem = name, extension = ''] = /^(.+)\.([^.]+)$/.exec(name) ?? []
  return !extensions || extensions.includes(extension.toLowerCase()) ? name : `${stem}.${extensions[0]}`
}

/** Returns a function that converts the files for the fax once, for preview and sending. */
export function preparePapers(papers: readonly Paper[]) {
  let converted: Promise<File[]> | undefined
  const convertAll = async (onProgress: (at: number) => void) => {
    const files: File[] = []
    for (const paper of papers) {
      onProgress(files.length + 1)
      files.push(await prepareFaxFile(paper))
    }
    return files
  }
  return (onProgress: (at: number) => void): Promise<File[]> => {
    converted ??= convertAll(onProgress).catch((error) => {
      converted = undefined
      throw error
    })
    return converted
  }
}

/** Returns the receipt number. */
export const faxRegistration = (
  patient: string,
  kind: ClaimKind,
  branch: InsurerBranch,
  files: readonly File[],
): Promise<string> =>
  sendFax(
    { name: branch.name, number: branch.fax ?? '' },
    registrationTitle(patient, kind),
    files.map(
      (file) => new File([file], `${patient}_${fixExtension(file.name, file.type)}`, { type: file.type }),
    ),
  )

const NEXT_STAGE = '위임내역등록'
const EARLIER_STAGES = ['청구정보저장', '환자등록']
const silent = { silent: true }

type StagedKind = Exclude<ClaimKind, 'assistance'>
const isEarly = ({ status }: AnyClaim) => EARLIER_STAGES.includes(storedStage(status))

interface Registered {
  kind: StagedKind
  orderId: number
  num: number
  /** The order's other claim, for sensors or other supplies, which the same fax serves. */
  others?: readonly number[]
}
/** An order can have several open claims. The id begins with the order's number, which `resume-jobs.ts` shows. */
const jobOf = ({ orderId, num }: Registered) => `${orderId} ${num}`
/** Moves the claims to the next stage after the fax was sent. */
export const stageUpdate = resumableJob<Registered>('registration', [
  // A job is discarded if its first step is refused. This empty step keeps it, so that a refused stage is saved later.
  async () => {},
  async ({ kind, orderId, num, others = [] }) => {
    const claims = await readClaims(kind, orderId)
    const path = kind === 'oxygen' ? 'PUT /oxygenClaimStatus/:num' : 'PUT /diabetesClaimStatus/:num'
    // Claims that have already moved on keep their stage.
    for (const claim of claims.filter((one) => [num, ...others].includes(one.num) && isEarly(one)))
      await ask(path, { num: claim.num, status: NEXT_STAGE }, silent)
    if (kind === 'oxygen') emitPageEvent('refresh-oxygen-patients', {})
  },
])

/** The claim to register, and whether its fax was sent before. Assistive devices have no such stage. */
export async function readRegistration(kind: ClaimKind, orderId: number, claimId?: number) {
  if (kind === 'assistance') return null
  const claims = await readClaims(kind, orderId)
  const claim = claimId === undefined ? claims.at(0) : claims.find(({ num }) => num === claimId)
  if (!claim) return null
  const early = kind === 'diabetes' ? claims.filter((one) => one !== claim && isEarly(one)) : []
  const work = { kind, orderId, num: claim.num, others: early.map(({ num }) => num) }
  const isSent = stageUpdate.pending(jobOf(work)) !== null || !isEarly(claim)
  return { work, stage: claim.status ?? '', isSent }
}

/** Returns whether the stage is stored. Otherwise the next start of the program stores it. */
export async function storeRegistration(work: Registered): Promise<boolean> {
  const job = jobOf(work)
  try {
    await (stageUpdate.pending(job) ? stageUpdate.resume(job) : stageUpdate.run(job, work))
    return true
  } catch (error) {
    console.error('청구 상태 업데이트 실패:', (error as Error).message)
    return false
  }
}
