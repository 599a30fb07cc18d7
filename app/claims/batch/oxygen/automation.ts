/*
 * Takes oxygen claims from the choice of patients to the last one sent. `startAutomation` reloads
 * the board, lets the user choose, and passes the choice to `runOxygenClaims`, which also accepts
 * a choice made elsewhere. That asks about claims sent before, reserves the run, prepares the
 * documents and hands everything to `claimBatch`. A null from any of these steps ends the attempt
 * with nothing sent.
 */
import { $dialog, $globalState, $toast } from '@/core'
import { groupBy } from '@/core/group-by'
import { oxygenPatients, type OxygenPatientRow } from '../../oxygen/board/patients'
import { getClaimRelevantEndDate, patientKey } from '../../oxygen/board/picking'
import { askAboutSent } from '../../run/sent-before'
import { claimBatch, type BatchClaim } from '../claim-batch'
import { alertNoPatients, mayStart, runOrReport } from '../may-start'
import { confirmMissingPapers, preparePapers } from '../papers'
import { readClaim } from './read-claim'
import { chooseOxygenClaims, type ChosenPatient } from './run-choice'
import { stepOf } from './targets'

const certificate = () => ({
  name: $globalState.company_certificate_id,
  password: $globalState.company_certificate_pw,
})

/** Stops the run, or starts one. */
export const toggleOverallAutomation = (): Promise<void> =>
  claimBatch.active ? claimBatch.stop() : startAutomation()

/**
 * `claimBatch.active` is still false while the user chooses, so this flag keeps a second choice
 * from opening.
 */
let isChoosing = false

/** Asks for patients and documents, shows the check, then starts the run. `among` filters the patients offered. */
export async function startAutomation(among: (row: OxygenPatientRow) => boolean = () => true): Promise<void> {
  if (isChoosing || !(await mayStart())) return
  isChoosing = true
  const chosen = await runOrReport(async () => {
    await reloadPatients()
    return chooseOxygenClaims(certificate(), among)
  }).finally(() => (isChoosing = false))
  if (chosen) await runOxygenClaims(chosen, { hasDashes: true })
}

/** The page may have been open since yesterday. */
export async function reloadPatients(): Promise<void> {
  const busy = $dialog.busy('자동화 대상 확인 중...', '청구 대상 환자를 확인하고 있습니다.')
  await oxygenPatients.load({ silent: true }).finally(() => busy.close())
  // Thrown so that `runOrReport` shows it and no patients are offered from an outdated list.
  if (oxygenPatients.error) throw new Error(oxygenPatients.error)
}

/** Each patient's claims follow one another in the order of their use. */
const inOrderOfUse = (chosen: readonly ChosenPatient[]): ChosenPatient[] => {
  const endOf = ({ row }: ChosenPatient) => getClaimRelevantEndDate(row)
  // Patients keep the order in which they were chosen. With claims 1 and 3 of one patient ending
  // on 2026-02-28 and 2026-01-31, and claim 2 of another, the result is 3, 1, 2.
  return [...groupBy(chosen, ({ row }) => patientKey(row)).values()].flatMap((claims) =>
    claims.toSorted((one, other) => endOf(one).localeCompare(endOf(other))),
  )
}

/** Prepares the documents and sends the claims; resolves after the last one. */
export async function runOxygenClaims(
  chosen: readonly ChosenPatient[],
  /** The crawler scripts expect dates of the board's claims as "2026-12-26", those of others as "20261226". */
  { hasDashes = false } = {},
): Promise<void> {
  const company = certificate()
  const wanted = inOrderOfUse(chosen).flatMap(({ row, ...papers }) => {
    const step = stepOf(row)
    const { id, orderId, name } = row
    return step ? { kind: 'oxygen' as const, step, id, orderId, name, ...papers, row } : []
  })
  const sent = await runOrReport(() => askAboutSent(wanted))
  if (!sent) return
  if (!sent.claims.length) return alertNoPatients('선택된 환자 중 처리할 환자가 없습니다.')
  const batch = claimBatch.hold()
  // Another run may have started while the question about sent claims was open; `mayStart` then
  // tells the user.
  if (!batch) return void (await mayStart())
  try {
    $toast.info('청구 자동화가 시작되었습니다')
    const papers = await runOrReport(() => prepare(sent.claims))
    if (!papers) return
    // `papers` and `sent.again` are looked up by the claim object itself, so copies of the claims
    // would not be found.
    await batch.start(
      sent.claims.map((claim): BatchClaim => ({
        ...claim,
        papers: papers.get(claim)!,
        sendAgain: sent.again.has(claim),
        read: () => readClaim(claim.row, claim.step, company, hasDashes),
        onDone: () =>
          oxygenPatients.patch(claim.id, { status: claim.step === '청구등록' ? '청구완료' : '청구등록' }),
      })),
    )
  } finally {
    // Frees the reservation when preparation fails or is declined. After a finished run it changes
    // nothing.
    batch.release()
  }
}

async function prepare<Claim extends Parameters<typeof preparePapers>[0][number]>(claims: readonly Claim[]) {
  const busy = $dialog.busy(
    '데이터 준비 중...',
    `선택된 ${claims.length}명의 환자 데이터를 준비하고 있습니다.\n파일 다운로드 및 데이터 처리 중입니다. 잠시만 기다려주세요.`,
  )
  // The busy dialog closes before the question about missing documents opens, even if preparation
  // fails.
  const { ready, lost } = await preparePapers(claims).finally(() => busy.close())
  return (await confirmMissingPapers(lost)) ? ready : null
}
