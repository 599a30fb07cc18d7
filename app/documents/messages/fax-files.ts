import { guessDocumentType } from '@/claims'
import { fetchDocument } from '../files/order-documents'
import { toFaxImageFile } from './pictures/convert'

/** A paper that lies with an order, or a file from the disk. */
export interface Paper {
  fileName: string
  url: string
  documentType?: string | null
  file?: File
}

/** Faces need dots, writing needs clean lines. */
export const isIdentityCard = ({
  documentType,
  fileName,
}: Pick<Paper, 'documentType' | 'fileName'>): boolean =>
  (documentType || guessDocumentType(fileName)) === '신분증'

/** A paper as it goes by fax: pictures in black and white, so that the receiving machine cannot spoil them. */
export async function faxFile(paper: Paper): Promise<File> {
  const file = paper.file ?? (await fetchDocument(paper))
  if (!file.type.startsWith('image/')) return file
  try {
    return await toFaxImageFile(isIdentityCard(paper) ? 'photo' : 'scan', file)
  } catch (error) {
    console.warn(`${paper.fileName} goes as it is:`, (error as Error).message)
    return file
  }
}
