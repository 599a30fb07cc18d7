/*
 * Connects the document channels to the functions that do the work. PDF buffers pass through
 * `inBase64` within `attempt`, so a failure in creating or encoding one becomes a `success: false`
 * reply with a text.
 */
import { handle } from '../channels'
import { attempt } from '../files/attempt'
import { capturePage } from './capture'
import { mergePdfs } from './merge'
import { addressToPdf, htmlToPdf } from './pdf'
import { printHtml } from './print'
import { removePrintFiles } from './print-files'
import { readTemplate } from './templates'

const inBase64 = async (pdf: Promise<Buffer>) => ({ data: (await pdf).toString('base64') })

/** Creates PDFs, prints and screenshots from HTML and external pages. */
export function registerDocuments() {
  handle('print-to-pdf', ({ htmlContent, options }) =>
    attempt('PDF 생성 오류:', () => inBase64(htmlToPdf(htmlContent, options))),
  )
  handle('url-to-pdf', ({ url, options }) =>
    attempt('URL PDF 변환 오류:', () => inBase64(addressToPdf(url, options))),
  )
  handle('merge-pdfs', ({ pdfBuffers }) => attempt('PDF 병합 오류:', () => inBase64(mergePdfs(pdfBuffers))))
  handle('print-document', ({ htmlContent, options }) =>
    attempt('인쇄 오류:', () => printHtml(htmlContent, options)),
  )
  handle('capture-popup-window', ({ url, width, height }) =>
    attempt('팝업 창 캡처 오류:', () => capturePage(url, width, height)),
  )
  // Needs no `attempt`, because `readTemplate` turns its own read errors into `success: false`.
  handle('read-html-file', (name) => readTemplate(name))
  // Not awaited, so registration doesn't wait for the disk.
  void removePrintFiles()
}
