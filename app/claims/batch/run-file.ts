import type { OrderDocument } from '@/core/order/order-documents'

/** A paper that goes to the insurer with a claim: of its order, or added from the disk. */
export interface RunFile extends Pick<OrderDocument, 'fileName' | 'documentType' | 'url' | 'size'> {
  /** Tells papers of one name apart; only of one of the order. */
  registeredOn?: string
  /** Tells it apart from the other papers of its patient. */
  key: string
  uploadedAt?: string
  /** Only of one that was added from the disk. */
  file?: File
}
/** Papers by the number of their claim's record. */
export type RunFiles = ReadonlyMap<number, readonly RunFile[]>

export const hasFile = (files: readonly RunFile[], ...words: string[]): boolean =>
  files.some(({ fileName }) => words.some((word) => fileName.includes(word)))

/** Whom a run takes, and the papers of everybody who was offered. */
export interface RunSelection {
  selectedPatientIds: number[]
  finalFilesMap: RunFiles
}

let localFiles = 0
/** One from the disk, added as often as it is chosen. */
export const localFile = (file: File): RunFile => ({
  key: `local ${++localFiles}`,
  fileName: file.name.normalize(),
  documentType: 'local',
  url: '',
  size: file.size,
  file,
})
