import { handle } from '../channels'
import { writeDownload } from '../files/downloads'
import { openDocument } from '../files/open-document'
import { fetchFile, USER_AGENT } from './http'

/** The download fails if no data arrives for this time. */
const IDLE_TIMEOUT = 60_000

async function downloadFile(url: string, fileName: string) {
  const stop = new AbortController()
  const timer = setTimeout(() => stop.abort(new DOMException('', 'TimeoutError')), IDLE_TIMEOUT)
  try {
    const reply = await fetchFile(url, { headers: { 'User-Agent': USER_AGENT }, signal: stop.signal })
    const watched = new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, to) {
        timer.refresh()
        to.enqueue(chunk)
      },
    })
    const content = reply.body?.pipeThrough(watched) ?? new Uint8Array()
    return await writeDownload(fileName, content)
  } finally {
    clearTimeout(timer)
  }
}

export function registerDownloadFile() {
  handle('download-file', async ({ url, fileName }) => {
    const saved = await downloadFile(url, fileName)
    const openError = await openDocument(saved.filePath)
    return { success: true, ...saved, ...(openError && { openError }) }
  })
}
