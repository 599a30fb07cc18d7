/*
 * Uploads files to the order of an oxygen patient, either chosen in a file picker, handed over
 * directly, or for many patients in one go. The single upload shows its own progress and result
 * dialogs. The bulk upload uses the silent variant, which only rejects, and gathers the rejections
 * into one closing report. Both end in store, which turns a returned fault into an exception.
 */
import { $dialog, dialogDangerNote, dialogParagraph, escapeHtml, isReported, showFailure } from '@/core'
import { DOCUMENT_FILES } from '@/core/order/order-documents'
import { eachWithProgress, reportCounts } from '../../board/bulk-work'
import { storeDocuments } from '../../checks/store-documents'
import type { OxygenPatientRow } from './patients'

type Patient = Pick<OxygenPatientRow, 'orderId' | 'name'>

/**
 * In bytes, for each file. A file of exactly 10,485,760 bytes still passes.
 */
export const CLAIM_FILE_LIMIT = 10 * 1024 * 1024
const NO_ORDER = '해당 환자의 주문서 정보를 찾을 수 없습니다.'

/** Rejects if a file is refused, but stores the others. */
async function store(orderId: number, files: readonly File[]): Promise<void> {
  // The fault comes back as a value and not as a rejection, so it has to be thrown for the
  // callers' catch blocks.
  const fault = await storeDocuments(orderId, files)
  if (fault) throw new Error(fault)
}

/** Shows no dialogs; rejects with a message for the user. If one file is too large, none is uploaded. */
export async function uploadFilesForPatientSilent(
  { orderId }: Patient,
  files: readonly File[],
): Promise<void> {
  if (!orderId) throw new Error(NO_ORDER)
  // All sizes are checked before the first upload, so the message can name every file that is too
  // large.
  const tooLarge = files.filter(({ size }) => size > CLAIM_FILE_LIMIT).map(({ name }) => name)
  if (tooLarge.length) throw new Error(`파일 크기가 너무 큽니다 (최대 10MB): ${tooLarge.join(', ')}`)
  await store(orderId, files)
}

function chooseFiles(): Promise<File[]> {
  // The input is never added to the page. The accept list only guides the picker; a user can still
  // choose other types.
  const input = Object.assign(document.createElement('input'), {
    type: 'file',
    multiple: true,
    accept: DOCUMENT_FILES,
  })
  return new Promise((resolve) => {
    input.onchange = () => resolve([...(input.files ?? [])])
    // Without this, closing the picker would leave the promise pending forever. An empty list
    // makes the caller stop quietly.
    input.oncancel = () => resolve([])
    input.click()
  })
}

/** Asks for files and uploads them to the patient's order. */
export async function openFileUploadForPatient(row: Patient): Promise<void> {
  // Checked before the picker opens, so nobody chooses files that have no order to go to.
  if (!row.orderId) return $dialog.alert('warning', '주문서 정보 없음', NO_ORDER)
  const files = await chooseFiles()
  if (files.length) await uploadFilesForPatient(row, files)
}

export async function uploadFilesForPatient(
  { orderId, name }: Patient,
  files: readonly File[],
): Promise<void> {
  const notice = $dialog.busy('파일 업로드 중...')
  try {
    await store(orderId, files)
    const html = `<b>${escapeHtml(name)}</b>님의 파일 ${files.length}개가 성공적으로 등록되었습니다.`
    await $dialog.alert('success', '파일 등록 완료', undefined, { html: dialogParagraph(html) })
  } catch (error) {
    // The user has already been told about such an error, so a second dialog is left out.
    if (isReported(error)) return
    await $dialog.alert('error', '파일 업로드 실패', (error as Error).message)
  } finally {
    // Runs on success, on failure and on the early return above, so the progress notice can't stay
    // open.
    notice.close()
  }
}

export interface PatientFiles {
  patient: OxygenPatientRow
  files: readonly File[]
}

/** Uploads files to the orders of their patients, one patient after the other. */
export async function bulkUploadIndividualFiles(entries: readonly PatientFiles[]): Promise<void> {
  try {
    const named = entries.map((entry) => ({ ...entry, name: entry.patient.name }))
    // A rejection concerns one patient only: it is collected with its entry, and the next
    // patient's files are still uploaded.
    const failures = await eachWithProgress('파일 업로드 중...', named, ({ patient, files }) =>
      uploadFilesForPatientSilent(patient, files),
    )
    // Names and messages are escaped one by one, since the joined lines are shown as HTML.
    const reasons = failures.map(
      ({ item, error }) => `• ${escapeHtml(item.name)}: ${escapeHtml((error as Error).message)}`,
    )
    const total = entries.reduce((sum, { files }) => sum + files.length, 0)
    await reportCounts('일괄 업로드 완료', entries.length - failures.length, failures.length, [
      `총 파일: ${total}개`,
      reasons.length && dialogDangerNote(reasons.join('<br>')),
    ])
  } catch (error) {
    await showFailure(error, '파일 업로드 중 오류가 발생했습니다.')
  }
}
