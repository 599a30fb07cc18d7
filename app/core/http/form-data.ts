import type { FormParts, UploadFileEntry } from '@bridge/index'
import { RefusedPayload } from './error'

const MB = 1024 * 1024
const DOCUMENT_LIMIT = 30 * MB
const PAYLOAD_LIMIT = 50 * MB

const megabytes = (bytes: number) => (bytes / MB).toFixed(2)

function assertSize(limit: number, file: File, what: string): void {
  if (file.size <= limit) return
  const sizes = `${megabytes(file.size)}MB > ${limit / MB}MB`
  throw new RefusedPayload(`${what} 크기가 너무 큽니다: ${file.name} (${sizes})`)
}

/** Browsers cannot read a file that was changed, moved or deleted after it was chosen. */
export async function assertReadable(file: Blob): Promise<void> {
  const isGone = await file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => false,
      () => true,
    )
  if (isGone) throw new RefusedPayload('파일을 고른 뒤에 내용이나 위치가 바뀌었습니다. 다시 선택해주세요.')
}

export function fileToBase64(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}

/** Scales down to fit the bounds; keeps the proportions. */
function fitWithin(width: number, height: number, maxWidth: number, maxHeight: number): [number, number] {
  const ratio = Math.min(1, maxWidth / width, maxHeight / height)
  return [Math.max(1, Math.round(width * ratio)), Math.max(1, Math.round(height * ratio))]
}

const decode = async (file: File): Promise<ImageBitmap | null> =>
  file.type.startsWith('image/') ? createImageBitmap(file).catch(() => null) : null

/** Draws an image in another size and returns its encoder. */
function draw(picture: ImageBitmap, [width, height]: [number, number]) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  canvas.getContext('2d')?.drawImage(picture, 0, 0, width, height)
  picture.close()
  return (type: string, quality: number) =>
    new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality))
}

/** Null if the file is no readable image. */
async function redraw(file: File, sizeOf: (width: number, height: number) => [number, number]) {
  const picture = await decode(file)
  return picture && draw(picture, sizeOf(picture.width, picture.height))
}

/** Scales an image down; other and unreadable files are returned unchanged. */
export async function compressImage(
  file: File,
  maxWidth = 800,
  maxHeight = 600,
  quality = 0.6,
): Promise<File> {
  const encode = await redraw(file, (width, height) => fitWithin(width, height, maxWidth, maxHeight))
  let result = await encode?.(file.type, quality)
  if (!encode || !result) return file
  if (result.size > MB) {
    const smaller = await encode(file.type, 0.3)
    if (smaller && smaller.size < result.size) result = smaller
  }
  return new File([result], file.name, { type: result.type, lastModified: Date.now() })
}

/** A size in which a photographed document is still readable by OCR. */
export const readableSize = (width: number, height: number): [number, number] =>
  width > height ? fitWithin(width, height, 1920, Infinity) : fitWithin(width, height, Infinity, 1080)

const LARGE = 10 * MB
/** Scales down photos over 10 MB for OCR. */
export async function compressForOcr(file: File): Promise<File> {
  if (file.size <= LARGE) return file
  const encode = await redraw(file, readableSize)
  const jpeg = await encode?.('image/jpeg', 0.8)
  return jpeg ? new File([jpeg], file.name, { type: jpeg.type }) : file
}

/** Long side of an A4 page at 200 dpi, in pixels. Below that small print on a fax becomes unreadable. */
const PAGE_EDGE = 2340

/** Scales a photographed document down to 200 dpi. Smaller images and other files stay unchanged. */
async function shrinkDocument(file: File): Promise<File> {
  if (!file.type.startsWith('image/')) return file
  const picture = await decode(file)
  if (!picture) throw new RefusedPayload(unreadableImage(file))
  const { width, height } = picture
  if (Math.max(width, height) <= PAGE_EDGE) {
    picture.close()
    return file
  }
  const result = await draw(picture, fitWithin(width, height, PAGE_EDGE, PAGE_EDGE))(file.type, 0.85)
  return result ? new File([result], file.name, { type: result.type, lastModified: Date.now() }) : file
}

export async function isReadablePicture(file: File): Promise<boolean> {
  const picture = await decode(file)
  picture?.close()
  return !!picture
}

export const unreadableImage = ({ name }: File): string =>
  `"${name}"은(는) 읽을 수 없는 사진입니다. 다른 사진을 선택해주세요.`

/** Copies a form of documents with its large photos scaled down. Unreadable ones are refused. */
export async function withSmallPictures(form: FormData): Promise<FormData> {
  const small = new FormData()
  for (const [name, value] of form) {
    small.append(name, typeof value === 'string' ? value : await shrinkDocument(value))
  }
  return small
}

/** The form's files are small enough to be sent through the host. */
export const fitsHost = (form: FormData): boolean =>
  [...form.values()].reduce((sum, part) => sum + (part instanceof Blob ? part.size : 0), 0) <= DOCUMENT_LIMIT

/** The form as data for the host, its files as base64 texts. */
export async function formParts(form: FormData): Promise<FormParts['formParts']> {
  const entries = [...form].map(async ([name, value]): Promise<[string, string | UploadFileEntry]> => {
    if (typeof value === 'string') return [name, value]
    const isPicture = value.type.startsWith('image/')
    const what = isPicture ? '파일' : value.type === 'application/pdf' ? 'PDF 파일' : '비이미지 파일'
    assertSize(isPicture ? PAYLOAD_LIMIT : DOCUMENT_LIMIT, value, what)
    return [name, uploadEntry(value, await fileToBase64(value))]
  })
  const parts = await Promise.all(entries)
  const size = JSON.stringify(parts).length
  if (size > PAYLOAD_LIMIT) {
    throw new RefusedPayload(`전체 전송 데이터가 너무 큽니다: ${megabytes(size)}MB > 50MB`)
  }
  return parts
}

const uploadEntry = (file: File, fileData: string): UploadFileEntry => ({
  isFile: true,
  fileName: file.name,
  fileType: file.type,
  fileSize: file.size,
  originalSize: file.size,
  base64Size: fileData.length,
  fileData,
})
