import type { OrderDocument } from '@/documents'

/** A paper that goes to the insurer with a claim: of its order, or added from the disk. */
export interface RunFile extends Pick<OrderDocument, 'fileName' | 'documentType' | 'url' | 'size'> {
  /** Tells it apart from the other papers of its patient. */
  key: string
  /** Only of one that was added from the disk. */
  file?: File
}
/** Papers by the number of their claim's record. */
export type RunFiles = ReadonlyMap<number, readonly RunFile[]>

export const hasFile = (files: readonly RunFile[], ...words: string[]): boolean =>
  files.some(({ fileName }) => words.some((word) => fileName.includes(word)))
