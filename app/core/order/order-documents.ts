import { cleanText } from '@bridge/imports/clean-text'
import type { OrderImage } from '@bridge/server'
import { ask, RefusedPayload, type AskOptions } from '@/core'
import { dayOf } from '@/core/text/days'

/** A document of an order, such as a prescription, identity card or contract. Claims can include it. */
export interface OrderDocument {
  id: string | number
  /** Its ID in the server's file storage. A rename can change it. */
  key: string
  fileName: string
  /** "" if not classified. */
  documentType: string
  registeredOn: string
  /** Date and time in the server's format. */
  uploadedAt: string
  url: string
  thumbUrl: string
  size: number
}

const documentOf = (image: OrderImage): OrderDocument => ({
  id: image.id ?? image.key,
  key: image.key,
  fileName: cleanText(image.fileName || image.originalname || ''),
  documentType: image.tag ?? '',
  registeredOn: dayOf(image.uploadDate ?? image.createdAt),
  uploadedAt: image.uploadDate ?? image.createdAt ?? '',
  url: image.url || image.location || '',
  thumbUrl: image.thumbUrl ?? '',
  size: image.size ?? 0,
})

export async function readOrderDocuments(orderId: number, options?: AskOptions): Promise<OrderDocument[]> {
  const { data } = await ask('GET /getOrderImage/:orderId', { orderId }, options)
  return (data.images ?? []).map(documentOf)
}

/** Downloads a stored file. Throws an error with a message for the user. */
export async function fetchDocument({ fileName, url }: { fileName: string; url: string }): Promise<File> {
  const reply = await fetch(url).catch(() => null)
  if (!reply?.ok) {
    throw new RefusedPayload(`"${fileName}" 파일을 받지 못했습니다${reply ? ` (HTTP ${reply.status})` : ''}.`)
  }
  const content = await reply.blob()
  // An expired URL returns an HTML page.
  if (!content.size || content.type.includes('html')) {
    throw new RefusedPayload(`"${fileName}" 파일이 비어 있습니다.`)
  }
  return new File([content], fileName, { type: content.type || 'application/octet-stream' })
}

const UPLOAD_TIMEOUT = 60_000

/** Stores a file with an order. Returns its key. */
export async function storeOrderDocument(
  orderId: number,
  file: File,
  documentType: string | null,
  options?: AskOptions,
): Promise<string> {
  if (!file.size) throw new RefusedPayload('내용이 없는 빈 파일입니다.')
  const { data } = await ask(
    'POST /orderImageUpload/:orderId',
    { orderId, images: file, ...(documentType && { documentType }) },
    { timeout: UPLOAD_TIMEOUT, shrinkPictures: true, ...options },
  )
  return data.imageUrls[0]?.key ?? ''
}

/** Accepted file types. */
export const DOCUMENT_FILES =
  '.jpg,.jpeg,.png,.pdf,image/jpeg,image/png,application/pdf,application/haansoftpdf'

export const extensionOf = (fileName: string): string =>
  /[^.]\.([^.]+)$/.exec(fileName)?.[1].toLowerCase() ?? ''
export const nameWithoutExtension = (fileName: string): string => fileName.replace(/(?<=[^.])\.[^.]*$/, '')

export function formatFileSize(bytes: number): string {
  if (!bytes) return bytes === 0 ? '0 B' : '-'
  const step = Math.min(3, Math.floor(Math.log(bytes) / Math.log(1024)))
  return `${(bytes / 1024 ** step).toFixed(step ? 1 : 0)} ${['B', 'KB', 'MB', 'GB'][step]}`
}

/** Documents classified as prescriptions, otherwise those with "처방" in their names. */
export function prescriptionsOf(documents: readonly OrderDocument[]): OrderDocument[] {
  const typed = documents.filter(({ documentType }) => documentType === '처방전')
  return (typed.length ? typed : documents.filter(({ fileName }) => fileName.includes('처방'))).filter(
    ({ url }) => url,
  )
}
