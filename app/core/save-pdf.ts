import { desktop } from './environment'
import { RefusedPayload } from './http/error'
import { printHtml } from './print'

async function makeByHost(htmlContent: string): Promise<string | null> {
  const host = desktop()
  if (!host) return null
  const options = { pageSize: 'A4', printBackground: true, marginsType: 0 }
  const made = await host.printToPDF({ htmlContent, options })
  if (!made.success) throw new Error(made.error || 'PDF 생성에 실패했습니다.')
  return made.data
}

/** A document of our own as a PDF. Null in a browser, which makes none by itself. */
export async function makePdf(fileName: string, htmlContent: string): Promise<File | null> {
  const data = await makeByHost(htmlContent)
  if (data === null) return null
  const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0))
  return new File([bytes], fileName, { type: 'application/pdf' })
}

/**
 * Saves a document of our own as a PDF in the Downloads folder. A browser opens its print dialog, where PDF is one of the
 * printers. Rejects when there is none.
 */
export async function savePdf(fileName: string, htmlContent: string): Promise<'saved' | 'printed'> {
  const pdfData = await makeByHost(htmlContent)
  if (pdfData === null) {
    await printHtml(htmlContent)
    return 'printed'
  }
  const saved = await desktop()!.savePDF({ fileName, pdfData })
  if (!saved.success) throw new RefusedPayload(saved.error)
  return 'saved'
}
