import { desktop } from './environment'
import { isDemoAccount } from './global-state'
import { RefusedPayload } from './http/error'
import { fileToBase64 } from './http/form-data'
import { $toast } from './notify'

/** The demonstration login takes nothing out of the program, and is told so. Ask before a question that comes first. */
export function mayExport(): boolean {
  if (isDemoAccount()) $toast.warning('시연용 계정에서는 내보낼 수 없습니다')
  return !isDemoAccount()
}

/** Some things the demonstration login may have, too: papers on which people are blurred. */
export interface Export {
  openToAll?: boolean
}

/** A name such as "김/하늘 견적서.pdf" is no way through folders: all of it stays. */
export const plainName = (name: string): string => name.replace(/[/\\]/g, '_')

/** Larger files do not go through the host, which takes them as a text: the window's browser saves them. */
const HOST_LIMIT = 50 * 1024 * 1024

/**
 * Hands a file to the user: in the Downloads folder, or as a browser's download. Answers its path, or its bare name where
 * the browser saves it, and false when this user may have none. Rejects when it was not saved.
 */
export async function saveFile(
  fileName: string,
  file: Blob,
  { openToAll = false }: Export = {},
): Promise<string | false> {
  if (!openToAll && !mayExport()) return false
  const name = plainName(fileName)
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
