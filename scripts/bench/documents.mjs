// Time for a one-page PDF, compared with the browser's own printing.
import { load } from '../load.mjs'

export async function benchDocuments() {
  const { measurePdf } = await load('main/documents/testing/measure-pdf.ts')
  const { took, own } = await measurePdf()
  const name = `PDF 한 쪽 (브라우저만 ${Math.round(own)}ms)`
  return [{ name, took: Math.round(took), limit: Math.round(1.5 * own) }]
}
