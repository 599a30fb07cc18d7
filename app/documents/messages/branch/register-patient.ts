import type { InsurerBranch } from '@bridge/server'
import type { ClaimKind } from '@/claims'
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

const ENDINGS: Record<string, string[]> = {
  'image/png': ['png'],
  'image/jpeg': ['jpg', 'jpeg'],
  'application/pdf': ['pdf'],
}

/** A file name whose ending says what the file is. */
function fixExtension(name: string, type: string): string {
  const endings = ENDINGS[type]
  const [, stem = name, ending = ''] = /^(.+)\.([^.]+)$/.exec(name) ?? []
  return !endings || endings.includes(ending.toLowerCase()) ? name : `${stem}.${endings[0]}`
}

/** The papers of a registration as they go by fax, made once for the preview and for the fax itself. */
export function preparePapers(papers: readonly Paper[]) {
  let made: Promise<File[]> | undefined
  const make = async (tell: (at: number) => void) => {
    const files: File[] = []
    for (const paper of papers) {
      tell(files.length + 1)
      files.push(await prepareFaxFile(paper))
    }
    return files
  }
  return (tell: (at: number) => void): Promise<File[]> => {
    made ??= make(tell).catch((error) => {
      made = undefined
      throw error
    })
    return made
  }
}

/** Answers the receipt number. */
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
const newestClaim = async (kind: StagedKind, orderId: number): Promise<StoredClaim | undefined> =>
  kind === 'oxygen'
    ? (await ask('GET /oxygenClaimData/:orderId', { orderId }, silent)).data[0]
    : (await ask('GET /diabetesClaimData/:orderId', { orderId }, silent)).data[0]
interface StoredClaim {
  num: number
  status?: string | null
}

interface Registered {
  kind: StagedKind
  orderId: number
  num: number
}
/** Moves the order's newest claim to the next stage after the fax was sent. */
export const stageUpdate = resumableJob<Registered>('registration', [
  // Without a first step a stage that the server refuses would not be stored later.
  async () => {},
  async ({ kind, orderId, num }) => {
    const claim = await newestClaim(kind, orderId)
    // One that staff have brought further stays there.
    if (claim?.num !== num || !EARLIER_STAGES.includes(claim.status ?? '')) return
    const path = kind === 'oxygen' ? 'PUT /oxygenClaimStatus/:num' : 'PUT /diabetesClaimStatus/:num'
    await ask(path, { num, status: NEXT_STAGE }, silent)
    if (kind === 'oxygen') emitPageEvent('refresh-oxygen-patients', {})
  },
])

/** The claim that a registration is for, and whether the papers have gone before. Assistive devices have no such stage. */
export async function readRegistration(kind: ClaimKind, orderId: number) {
  if (kind === 'assistance') return null
  const pending = stageUpdate.pending(orderId)
  const claim = await newestClaim(kind, orderId)
  if (!claim) return null
  const hasGone = pending?.num === claim.num || !EARLIER_STAGES.includes(claim.status ?? '')
  return { work: { kind, orderId, num: claim.num }, stage: claim.status ?? '', hasGone }
}

/** Returns whether the stage is stored. Otherwise the next start of the program stores it. */
export async function storeRegistration(work: Registered): Promise<boolean> {
  const { orderId, num } = work
  try {
    const pending = stageUpdate.pending(orderId)
    // It is for an earlier claim, whose stage no longer matters.
    if (pending && pending.num !== num) stageUpdate.discard(orderId)
    await (pending?.num === num ? stageUpdate.resume(orderId) : stageUpdate.run(orderId, work))
    return true
  } catch (error) {
    console.error('청구 상태 업데이트 실패:', (error as Error).message)
    return false
  }
}
