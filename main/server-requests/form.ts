import type { UploadFileEntry } from '@bridge'
import { decodeBase64 } from '../files/base64'

const isFile = (value: unknown): value is UploadFileEntry =>
  typeof value === 'object' && value !== null && (value as UploadFileEntry).isFile === true

/** Rebuilds a form from the parts that the page sent over the bridge. */
export function buildForm(parts: [name: string, value: unknown][]): FormData {
  const form = new FormData()
  for (const [name, value] of parts) {
    if (isFile(value))
      form.append(name, new Blob([decodeBase64(value.fileData)], { type: value.fileType }), value.fileName)
    else form.append(name, String(value ?? ''))
  }
  return form
}
