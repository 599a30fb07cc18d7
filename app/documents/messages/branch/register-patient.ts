import type { InsurerBranch } from '@bridge/server'
import type { ClaimKind } from '@/claims'
import { ask, emitPageEvent } from '@/core'
import { faxFile, type Paper } from '../fax-files'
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
function fittingName(name: string, type: string): string {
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
      files.push(await faxFile(paper))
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
      (file) => new File([file], `${patient}_${fittingName(file.name, file.type)}`, { type: file.type }),
    ),
  )

const REACHED = '위임내역등록'
/** A claim that is further on stays where it is. */
const BEFORE = ['청구정보저장', '환자등록']

/** The order's newest claim goes on by a stage. Claims for assistive devices have none like it. */
export async function advanceClaim(kind: ClaimKind, orderId: number): Promise<void> {
  if (kind === 'assistance') return
  const [read, write] = (
    {
      oxygen: ['GET /oxygenClaimData/:orderId', 'PUT /oxygenClaimStatus/:num'],
      diabetes: ['GET /diabetesClaimData/:orderId', 'PUT /diabetesClaimStatus/:num'],
    } as const
  )[kind]
  const { data } = await ask(read, { orderId }, { silent: true })
  const [newest] = data as { num: number; status?: string }[]
  if (!newest || !BEFORE.includes(newest.status ?? '')) return
  await ask(write, { num: newest.num, status: REACHED }, { silent: true })
  if (kind === 'oxygen') emitPageEvent('refresh-oxygen-patients', {})
}
