import {
  $dialog,
  dialogDangerNote,
  dialogParagraph,
  escapeHtml,
  failureReason,
  isReported,
  showFailure,
} from '@/core'
import { sortDelivery } from '@/shell/ui'
import { eachWithProgress, reportCounts } from '../../board/bulk-work'
import { storeDocuments } from '../../checks/store-documents'
import type { OxygenPatientRow } from './patients'

type Patient = Pick<OxygenPatientRow, 'orderId' | 'name'>

/** Formats that the insurer accepts. */
export const CLAIM_FILES = 'image/jpeg,image/jpg,image/png,application/pdf'
export const CLAIM_FILE_LIMIT = 10 * 1024 * 1024
const NO_ORDER = '해당 환자의 주문서 정보를 찾을 수 없습니다.'

/** Rejects with the first failure, but stores the other files. */
async function store(orderId: number, files: readonly File[]): Promise<void> {
  const [failed] = await storeDocuments(orderId, files)
  if (!failed) return
  if (isReported(failed.error)) throw failed.error
  throw new Error(`${failed.name}: ${failureReason(failed.error, '업로드 실패')}`)
}

/** Shows no dialogs; rejects with a message for the user. If one file is too large, none is uploaded. */
export async function uploadFilesForPatientSilent(
  { orderId }: Patient,
  files: readonly File[],
): Promise<void> {
  if (!orderId) throw new Error(NO_ORDER)
  const { taken, tooLarge } = sortDelivery(files, CLAIM_FILES, CLAIM_FILE_LIMIT)
  if (tooLarge.length)
    throw new Error(`파일 크기가 너무 큽니다 (최대 10MB): ${tooLarge.map(({ name }) => name).join(', ')}`)
  if (!taken.length) throw new Error('등록 가능한 파일이 없습니다.')
  await store(orderId, taken)
}

function chooseFiles(): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), {
    type: 'file',
    multiple: true,
    accept: '.jpg,.jpeg,.png,.pdf',
  })
  return new Promise((resolve) => {
    input.onchange = () => resolve([...(input.files ?? [])])
    input.oncancel = () => resolve([])
    input.click()
  })
}

/** Asks for files and uploads them to the patient's order. */
export async function openFileUploadForPatient(row: Patient): Promise<void> {
  if (!row.orderId) return $dialog.alert('warning', '주문서 정보 없음', NO_ORDER)
  const files = await chooseFiles()
  if (files.length) await uploadFilesForPatient(row, files)
}

export async function uploadFilesForPatient(
  { orderId, name }: Patient,
  files: readonly File[],
): Promise<void> {
  const { taken, refused } = sortDelivery(files, CLAIM_FILES)
  for (const { name: fileName } of refused) {
    const text = `${fileName}은(는) 지원되지 않는 파일 형식입니다. (지원: JPG, JPEG, PNG, PDF)`
    await $dialog.alert('warning', '지원되지 않는 파일 형식', text)
  }
  if (!taken.length) {
    const text = 'JPG, JPEG, PNG, PDF 파일만 등록할 수 있습니다.'
    return $dialog.alert('warning', '등록 가능한 파일이 없습니다', text)
  }
  const notice = $dialog.busy('파일 업로드 중...')
  try {
    await store(orderId, taken)
    const html = `<b>${escapeHtml(name)}</b>님의 파일 ${taken.length}개가 성공적으로 등록되었습니다.`
    await $dialog.alert('success', '파일 등록 완료', undefined, { html: dialogParagraph(html) })
  } catch (error) {
    if (isReported(error)) return
    await $dialog.alert('error', '파일 업로드 실패', (error as Error).message)
  } finally {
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
    const failures = await eachWithProgress('파일 업로드 중...', named, ({ patient, files }) =>
      uploadFilesForPatientSilent(patient, files),
    )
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
