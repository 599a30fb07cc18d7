import { desktop } from './environment'
import { printHtml } from './print'

/**
 * Saves a document of our own as a PDF in the Downloads folder. A browser opens its print dialog, where PDF is one of the
 * printers. Rejects when there is none.
 */
export async function savePdf(fileName: string, htmlContent: string): Promise<'saved' | 'printed'> {
  const host = desktop()
  if (!host) {
    await printHtml(htmlContent)
    return 'printed'
  }
  const options = { pageSize: 'A4', printBackground: true, marginsType: 0 }
  const made = await host.printToPDF({ htmlContent, options })
  if (!made.success) throw new Error(made.error)
  const saved = await host.savePDF({ fileName, pdfData: made.data })
  if (!saved.success) throw new Error(saved.error)
  return 'saved'
}
