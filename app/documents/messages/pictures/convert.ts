import { RefusedPayload } from '@/core'
import { unreadableImage } from '@/core/http/form-data'
import { drawPdfPage, openPdfDocument } from '@/core/files/pdf'
import { nameWithoutExtension } from '@/core/order/order-documents'
import { convert as convertHere, MESSAGE_PICTURE_BYTES, type Conversion } from './conversions'
import { FAX_PAGE_SIZE } from './fax-pixels'
import type { Result, Task } from './worker'
import PictureWorker from './worker?worker&inline'

/** Converts images for messages and faxes in a worker, so that the page stays responsive. */

interface Waiting {
  resolve: (blob: Blob) => void
  reject: (error: Error) => void
}
const waiting = new Map<number, Waiting>()
let worker: Worker | null | undefined
let lastId = 0

/** Null if workers are unavailable, or after the worker has crashed. */
function startWorker(): Worker | null {
  if (worker !== undefined) return worker
  try {
    worker = new PictureWorker()
  } catch {
    return (worker = null)
  }
  worker.onmessage = ({ data }: MessageEvent<Result>) => {
    const caller = waiting.get(data.id)
    waiting.delete(data.id)
    if ('blob' in data) caller?.resolve(data.blob)
    else caller?.reject(new Error(data.error))
  }
  worker.onerror = ({ message }) => {
    worker?.terminate()
    worker = null
    for (const { reject } of waiting.values()) reject(new Error(message || '이미지 변환 오류'))
    waiting.clear()
  }
  return worker
}

/** An ImageBitmap is transferred: the caller can't use it afterwards. */
function convert(op: Conversion, source: Blob | ImageBitmap): Promise<Blob> {
  const worker = startWorker()
  if (!worker) return convertHere(op, source)
  return new Promise((resolve, reject) => {
    const id = ++lastId
    waiting.set(id, { resolve, reject })
    worker.postMessage({ id, op, source } satisfies Task, source instanceof Blob ? [] : [source])
  })
}

const toFile = (blob: Blob, name: string, extension: string) =>
  new File([blob], `${nameWithoutExtension(name) || 'document'}.${extension}`, { type: blob.type })

/** "scan" for pages, "photo" for identity cards and other photos. */
export const toFaxImageFile = async (op: 'scan' | 'photo', file: File): Promise<File> =>
  toFile(await convert(op, file), file.name, 'png')

export const isPdf = ({ name, type }: { name: string; type?: string }): boolean =>
  type === 'application/pdf' || /\.pdf$/i.test(name)

/** Pages of a PDF or image as the receiving machine prints them. Empty for other files. */
export async function renderFaxPages(file: File): Promise<Blob[]> {
  if (!isPdf(file)) return file.type.startsWith('image/') ? [await convert('fax', file)] : []
  const document = await openPdfDocument(file)
  try {
    const pages: Blob[] = []
    for (let number = 1; number <= document.numPages; number++) {
      // Rendering in double size preserves thin lines.
      const page = await drawPdfPage(document, 2 * FAX_PAGE_SIZE.height, number)
      pages.push(await convert('fax', await createImageBitmap(page)))
      page.width = page.height = 0
    }
    return pages
  } finally {
    await document.loadingTask.destroy()
  }
}

const isJpeg = ({ type }: File) => /^image\/jpe?g$/.test(type)

/** Returns a JPEG of at most 300 KB, the limit for messages. */
export async function compressForMessage(file: File): Promise<File> {
  try {
    if (!isJpeg(file) || file.size > MESSAGE_PICTURE_BYTES)
      return toFile(await convert('message', file), file.name, 'jpg')
    // Decoded only to reject broken files.
    ;(await createImageBitmap(file)).close()
    return file
  } catch (error) {
    console.error('이미지 변환 실패:', (error as Error).message)
    throw new RefusedPayload(unreadableImage(file))
  }
}
