import { guessDocumentType } from '@/claims'
import { RefusedPayload } from '@/core'
import { unreadableImage } from '@/core/http/form-data'
import { openPdfDocument } from '@/core/files/pdf'
import { fetchDocument } from '@/core/order/order-documents'
import { isPdf, toFaxImageFile } from './pictures/convert'

/** A stored file of an order, or a local `file`. */
export interface Paper {
  fileName: string
  url: string
  documentType?: string | null
  file?: File
}

/** Identity cards are converted as photos, other documents as scans. */
export const isIdentityCard = ({
  documentType,
  fileName,
}: Pick<Paper, 'documentType' | 'fileName'>): boolean =>
  (documentType || guessDocumentType(fileName)) === '신분증'

/**
 * A document as it is faxed. Images are converted to black and white, because receiving machines do it worse. A file that
 * cannot be opened is refused: the fax would arrive without its page and count as sent.
 */
export async function prepareFaxFile(paper: Paper): Promise<File> {
  const file = paper.file ?? (await fetchDocument(paper))
  if (isPdf(file)) await assertOpens(file)
  if (!file.type.startsWith('image/')) return file
  try {
    return await toFaxImageFile(isIdentityCard(paper) ? 'photo' : 'scan', file)
  } catch (error) {
    const picture = await createImageBitmap(file).catch(() => null)
    if (!picture) throw new RefusedPayload(unreadableImage(file))
    picture.close()
    console.warn(`${paper.fileName} is sent unconverted:`, (error as Error).message)
    return file
  }
}

async function assertOpens(file: File): Promise<void> {
  const document = await openPdfDocument(file).catch(() => null)
  if (!document) throw new RefusedPayload(`"${file.name}" 파일이 열리지 않아 보낼 수 없습니다.`)
  await document.loadingTask.destroy()
}
