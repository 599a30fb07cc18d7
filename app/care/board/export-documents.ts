/*
 * Leads the user from a choice of documents, through a choice of patients, to a preview. The lists
 * must have loaded first, since they supply both the counts in the first dialog and the patients
 * to pick from. Claims of basic recipients take a longer path than the other documents: a second
 * dialog asks for the papers, and one PDF is built before the preview opens.
 */
import { openScreen, showFailure, withBusyDialog } from '@/core'
import type { DocumentPatient } from '../screens'
import { CLAIM_DOCUMENT_KINDS, makeClaimPapers, showNoPapers, type ClaimDocument } from './claim-papers'
import { chooseSome, type RunBusy } from './export-lists'
import type { Recipient } from './recipients'
import type { CareBoard } from './useCareBoard'

/** Current customers, then those who returned their units, without duplicates. */
export function replacementPatients({ lists }: Pick<CareBoard, 'lists'>): DocumentPatient[] {
  // Customers come first, so their row wins over that of an ended rental with the same key and
  // unit. The same person with another unit stays, as "key_H-1" and "key_H-2" differ.
  const seen = new Set<string>()
  return [
    ...lists.customer.all,
    ...lists.terminated.all.map((person) => ({ ...person, residentNumber: person.ssn })),
  ].filter(({ key, oxyNumber }) => {
    const who = `${key}_${oxyNumber}`
    // Set.add returns the set, which is truthy, so a new entry is remembered and kept in one step.
    return !seen.has(who) && seen.add(who)
  })
}

/**
 * Asks for documents and patients, then opens a preview. Only one of the chosen documents is made: the claims of recipients
 * before the safety log, and that before the replacement form.
 */
export async function exportDocuments(board: CareBoard, runBusy: RunBusy): Promise<void> {
  await runBusy(board.whenLoaded)
  const { customer, basicRecipient } = board.lists
  const replaced = replacementPatients(board)
  const documents = [
    { key: 'safetyEducation', name: '안전교육일지', count: customer.all.length },
    { key: 'deviceReplacement', name: '기기 교체/회수 확인서', count: replaced.length },
    { key: 'oxygenClaim', name: '기초수급자 문서', count: basicRecipient.all.length },
  ]
  const kinds = await chooseSome(documents, {
    title: '문서 출력',
    hint: '출력할 문서를 선택하세요.',
    ok: '다음',
  })
  if (!kinds) return
  if (kinds.includes('oxygenClaim')) {
    const patients = await openScreen('document-patients', { patients: basicRecipient.all })
    // The cast relies on the screen returning rows from the list it was given, with `record` still
    // in them.
    return void (patients && (await exportClaims(patients as Recipient[], runBusy)))
  }
  const pool = kinds.includes('deviceReplacement') ? replaced : customer.all
  const patients = await openScreen('document-patients', { patients: pool })
  if (!patients) return
  const kind = kinds.includes('safetyEducation') ? 'safetyEducation' : 'deviceReplacement'
  await openScreen('care-papers', { kind, patients })
}

async function exportClaims(recipients: readonly Recipient[], runBusy: RunBusy): Promise<void> {
  const kinds = await chooseSome(CLAIM_DOCUMENT_KINDS, {
    title: '출력할 서류 선택',
    hint: `대상자 ${recipients.length}명에게 일괄 출력할 서류를 선택하세요.`,
    ok: '미리보기',
    preselectAll: true,
  })
  if (!kinds) return
  try {
    const make = () => makeClaimPapers(recipients, kinds as ClaimDocument[])
    const made = await runBusy(() =>
      withBusyDialog('문서 생성 중...', '대상자별 청구 서류를 준비하고 있습니다.', make),
    )
    // Without a PDF there is nothing to preview, so a dialog names the missing papers instead.
    // Awaiting inside the try also reports a preview that fails to open.
    await (made.pdf ? openScreen('claim-papers', { papers: made }) : showNoPapers(made))
  } catch (error) {
    await showFailure(error, '생성 실패', '문서 생성 중 오류가 발생했습니다.')
  }
}
