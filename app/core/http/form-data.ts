import type { UploadFileEntry } from '@bridge/index'
import { RefusedPayload } from './error'

const MB = 1024 * 1024
const DOCUMENT_LIMIT = 30 * MB
const PAYLOAD_LIMIT = 50 * MB

const megabytes = (bytes: number) => (bytes / MB).toFixed(2)

function refuseAbove(limit: number, file: File, what: string): void {
  if (file.size <= limit) return
  const sizes = `${megabytes(file.size)}MB > ${limit / MB}MB`
  throw new RefusedPayload(`${what} 크기가 너무 큽니다: ${file.name} (${sizes})`)
}

export function fileToBase64(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}

/** The size that fits the bounds with the proportions kept; never larger than before. */
export function fitWithin(
  width: number,
  height: number,
  maxWidth: number,
  maxHeight: number,
): [number, number] {
  const ratio = Math.min(1, maxWidth / width, maxHeight / height)
  return [Math.max(1, Math.round(width * ratio)), Math.max(1, Math.round(height * ratio))]
}

/** Shrinks a picture before it travels; other files pass unchanged up to 30 MB. */
export async function compressImage(
  file: File,
  maxWidth = 800,
  maxHeight = 600,
  quality = 0.6,
): Promise<File> {
  if (!file.type.startsWith('image/')) {
    refuseAbove(DOCUMENT_LIMIT, file, file.type === 'application/pdf' ? 'PDF 파일' : '비이미지 파일')
    return file
  }
  const picture = await createImageBitmap(file).catch(() => null)
  if (!picture) return file
  const [width, height] = fitWithin(picture.width, picture.height, maxWidth, maxHeight)
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  canvas.getContext('2d')?.drawImage(picture, 0, 0, width, height)
  picture.close()
  const encode = (strength: number) =>
    new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, file.type, strength))
  let result = await encode(quality)
  if (!result) return file
  if (result.size > MB) {
    const smaller = await encode(0.3)
    if (smaller && smaller.size < result.size) result = smaller
  }
  return new File([result], file.name, { type: result.type, lastModified: Date.now() })
}

/** A form as a plain record: its files as upload entries, or as bare data addresses when they travel as JSON. */
export async function processFormData(
  form: FormData,
  forUpload = false,
): Promise<{ formDataObject: Record<string, unknown>; fileCount: number }> {
  const formDataObject: Record<string, unknown> = {}
  const files: [key: string, file: File][] = []
  for (const [key, value] of form) {
    if (typeof value === 'string') {
      formDataObject[key] = value
      continue
    }
    refuseAbove(forUpload ? PAYLOAD_LIMIT : DOCUMENT_LIMIT, value, '파일')
    formDataObject[key] = null
    files.push([key, value])
  }
  await Promise.all(
    files.map(async ([key, file]) => {
      const compressed = await (forUpload ? compressImage(file, 1200, 900, 0.8) : compressImage(file))
      const fileData = await fileToBase64(compressed)
      formDataObject[key] = forUpload ? uploadEntry(file, compressed, fileData) : fileData
    }),
  )
  return { formDataObject, fileCount: files.length }
}

function uploadEntry(original: File, compressed: File, fileData: string): UploadFileEntry {
  return {
    isFile: true,
    fileName: compressed.name,
    fileType: compressed.type,
    fileSize: compressed.size,
    originalSize: original.size,
    base64Size: fileData.length,
    fileData,
  }
}

export function refuseLargePayload(payload: Record<string, unknown>): void {
  const size = JSON.stringify(payload).length
  if (size > PAYLOAD_LIMIT) {
    throw new RefusedPayload(`전체 전송 데이터가 너무 큽니다: ${megabytes(size)}MB > 50MB`)
  }
}
