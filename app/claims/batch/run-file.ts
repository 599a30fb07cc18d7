import { cleanText } from '@bridge/imports/clean-text'
import type { OrderDocument } from '@/core/order/order-documents'

/** A document to send with a claim: one of its order, or a local file. */
export interface RunFile extends Pick<OrderDocument, 'fileName' | 'documentType' | 'url' | 'size'> {
  /** Distinguishes documents with the same name. Local files have none. */
  registeredOn?: string
  /** Unique among the documents of a patient. */
  key: string
  uploadedAt?: string
  /** The content of a local file. */
  file?: File
}
/** Documents by `num` of their claim. */
export type RunFiles = ReadonlyMap<number, readonly RunFile[]>

export const hasFile = (files: readonly RunFile[], ...words: string[]): boolean =>
  files.some(({ fileName }) => words.some((word) => fileName.includes(word)))

/** The chosen patients, and the documents of all offered ones. */
export interface RunSelection {
  selectedPatientIds: number[]
  finalFilesMap: RunFiles
}

let localFiles = 0
/** The same file can be added several times. */
export const localFile = (file: File): RunFile => ({
  key: `local ${++localFiles}`,
  fileName: cleanText(file.name),
  documentType: 'local',
  url: '',
  size: file.size,
  file,
})
