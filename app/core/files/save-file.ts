import { desktop } from '../environment'
import { isDemoAccount } from '../session/global-state'
import { RefusedPayload } from '../http/error'
import { fileToBase64 } from '../http/form-data'
import { $toast } from '../dialogs/notify'

/** False for the demo login, which sees a warning. Call it before asking the user about an export. */
export function mayExport(): boolean {
  if (isDemoAccount()) $toast.warning('시연용 계정에서는 내보낼 수 없습니다')
  return !isDemoAccount()
}

/** `openToAll`: skips the check of `mayExport`, for instance because names are blurred. */
export interface Export {
  openToAll?: boolean
}

/** "김/하늘 견적서.pdf" → "김_하늘 견적서.pdf" */
export const withoutSlashes = (name: string): string => name.replace(/[/\\]/g, '_')

/** The host takes files as base64 text. Larger ones are saved as browser downloads. */
const HOST_LIMIT = 50 * 1024 * 1024

/**
 * Saves a file in the Downloads folder or as a browser download. Returns its path, or its name for a download, or false
 * for the demo login. Rejects if saving failed.
 */
export async function saveFile(
  fileName: string,
  file: Blob,
  { openToAll = false }: Export = {},
): Promise<string | false> {
  if (!openToAll && !mayExport()) return false
  const name = withoutSlashes(fileName)
  const host = desktop()
  if (host && file.size <= HOST_LIMIT) {
    const answer = await host.saveFile(name, await fileToBase64(file))
    if (!answer.success) throw new RefusedPayload(answer.error)
    return answer.filePath
  }
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 1000)
  return name
}

/** Saves a file and says where it is. */
export async function downloadFile(fileName: string, file: Blob): Promise<void> {
  const path = await saveFile(fileName, file)
  if (path) $toast.success('다운로드 완료', `다운로드 폴더에 저장했습니다.\n${path}`)
}
