import { handle } from '../channels'
import { attempt } from './attempt'
import { decodeBase64 } from './base64'
import { isOwnDownload, sweepUnfinishedDownloads, writeDownload } from './downloads'
import { openDocument } from './open-document'

function save(fileName: string, base64: string) {
  const bytes = decodeBase64(base64)
  if (!bytes.length) throw new Error('저장할 파일 내용이 없습니다.')
  return writeDownload(fileName, bytes)
}

async function open(path: string) {
  // Whoever gets hold of the page must not start what lies on this computer.
  if (!isOwnDownload(path)) throw new Error('이 프로그램이 저장한 파일만 열 수 있습니다.')
  const error = await openDocument(path)
  if (error) throw new Error(error)
  return {}
}

/** Saves what pages produce into the Downloads folder and opens it there. */
export function registerFiles() {
  handle('save-file', ({ fileName, base64Data }) =>
    attempt('파일 저장 오류:', async () => save(fileName, base64Data)),
  )
  handle('save-pdf', ({ fileName, pdfData }) =>
    attempt('PDF 저장 오류:', async () => save(fileName, pdfData)),
  )
  handle('open-file', ({ filePath }) => attempt('파일 열기 오류:', () => open(filePath)))
  sweepUnfinishedDownloads()
}
