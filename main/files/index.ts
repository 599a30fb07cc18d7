import { handle } from '../channels'
import { attempt } from './attempt'
import { decodeBase64 } from './base64'
import { isOwnDownload, sweepUnfinishedDownloads, writeDownload } from './downloads'
import { openDocument } from './open-document'

async function open(path: string) {
  // A script injected into the page must not be able to open other files.
  if (!isOwnDownload(path)) throw new Error('이 프로그램이 저장한 파일만 열 수 있습니다.')
  const error = await openDocument(path)
  if (error) throw new Error(error)
  return {}
}

/** Saves files from the page in the Downloads folder, and opens them. */
export function registerFiles() {
  handle('save-file', ({ fileName, base64Data }) =>
    attempt('파일 저장 오류:', () => writeDownload(fileName, decodeBase64(base64Data))),
  )
  handle('save-pdf', ({ fileName, pdfData }) =>
    attempt('PDF 저장 오류:', () => writeDownload(fileName, decodeBase64(pdfData))),
  )
  handle('open-file', ({ filePath }) => attempt('파일 열기 오류:', () => open(filePath)))
  sweepUnfinishedDownloads()
}
