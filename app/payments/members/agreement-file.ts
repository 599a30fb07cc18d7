/*
 * Decides whether an agreement file fits and words the messages for one that does not. The type
 * code picks the size limit, and the file name picks the wording for a wrong extension. A message
 * is a pair of title and text; null from the size check means that the file fits. Large photos can
 * be shrunk before that check.
 */
import { smallJpeg } from '@/core/files/small-jpeg'
import { formatFileSize, nameWithoutExtension } from '@/core/order/order-documents'

/** Kinds of consent to withdrawals, with the codes of the payment service. */
export const AGREEMENT_TYPES = [
  { value: '1', label: '서면 동의서' },
  { value: '2', label: '공인전자서명' },
  { value: '4', label: '녹취' },
]
const KB = 1024
const LIMITS: Record<string, { kind: string; bytes: number }> = {
  2: { kind: '공인전자서명', bytes: 10 * KB },
}
const DEFAULT_LIMIT = { kind: '서면 동의서·녹취', bytes: 300 * KB }

const EXTENSIONS = ['jpg', 'jpeg', 'gif', 'tif', 'pdf', 'der', 'mp3', 'wav', 'wma']
export const AGREEMENT_ACCEPT = EXTENSIONS.map((extension) => `.${extension}`).join()

type Words = [title: string, text: string]
/** Message for a file that has none of the extensions. */
export const fileTypeError = (name: string): Words =>
  /\.docx?$/i.test(name)
    ? [
        '워드 문서는 등록할 수 없습니다',
        '워드 문서(.doc, .docx)는 등록할 수 없습니다.\n워드에서 PDF로 저장한 뒤 다시 올려주세요. (서면 동의서는 300KB 이하)',
      ]
    : ['파일 형식 오류', `${EXTENSIONS.join(', ')} 파일만 업로드 가능합니다.`]

export function fileSizeError(type: string, { size }: { size: number }): Words | null {
  // Type 2 may have 10 KB (10,240 bytes). Types 1 and 4 and unknown codes fall back to 300 KB
  // (307,200 bytes).
  const { kind, bytes } = LIMITS[type] ?? DEFAULT_LIMIT
  if (size <= bytes) return null
  const limit = `${kind} 동의서는 ${formatFileSize(bytes)} 이하만 등록할 수 있습니다.`
  return ['파일 용량 초과', `${limit}\n선택한 파일: ${formatFileSize(size)}`]
}

/** Shrinks a photographed agreement to the limit. Other files stay unchanged. */
export async function withSmallPhoto(file: File): Promise<File> {
  if (!file.type.startsWith('image/') || file.size <= DEFAULT_LIMIT.bytes) return file
  // If shrinking fails, the original comes back and is still too large, so the size has to be
  // checked afterwards.
  const photo = await smallJpeg(file, DEFAULT_LIMIT.bytes).catch(() => null)
  return photo ? new File([photo], `${nameWithoutExtension(file.name)}.jpg`, { type: photo.type }) : file
}

export const isValidMemberId = (id: string): boolean => /^[\w.-]{1,20}$/.test(id)
