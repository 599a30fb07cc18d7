import { desktop } from './environment'
import { RefusedPayload } from './http/error'
import { fileToBase64 } from './http/form-data'

/** Hands a file to the user: in the Downloads folder, or as a browser's download. Rejects when it was not saved. */
export async function saveFile(fileName: string, file: Blob): Promise<void> {
  const host = desktop()
  if (host) {
    const answer = await host.saveFile(fileName, await fileToBase64(file))
    if (!answer.success) throw new RefusedPayload(answer.error)
    return
  }
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = fileName
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 1000)
}
