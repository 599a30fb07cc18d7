import { failureReason, isReported } from '@/core'
import { DOCUMENT_FILES, storeOrderDocument } from '@/core/order/order-documents'
import { sortDelivery } from '@/shell/ui'
import { guessDocumentType } from './documents'

export const unsupportedText = (files: readonly File[]): string =>
  files
    .map(({ name }) => `${name}은(는) 지원되지 않는 파일 형식입니다. (지원: JPG, JPEG, PNG, PDF)`)
    .join('\n')

/**
 * Stores files with an order, one after the other. The server lists the newest document first, so the last file goes first.
 * Returns "" or a text that names the files that are not stored. Throws if the session has ended.
 */
export async function storeDocuments(orderId: number, files: readonly File[]): Promise<string> {
  const { taken, refused } = sortDelivery(files, DOCUMENT_FILES)
  const failures: string[] = []
  for (const file of [...taken].reverse()) {
    try {
      await storeOrderDocument(orderId, file, guessDocumentType(file.name), { silent: true })
    } catch (error) {
      if (isReported(error)) throw error
      failures.unshift(`${file.name}: ${failureReason(error, '파일 업로드 중 오류가 발생했습니다.')}`)
    }
  }
  const stored = taken.length - failures.length
  if (stored === files.length) return ''
  const rest = stored && `나머지 ${stored}개 파일은 등록되었습니다.`
  return [unsupportedText(refused), ...failures, rest].filter(Boolean).join('\n')
}
