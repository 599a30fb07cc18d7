// How long a one-page PDF takes, against the browser's own printing call.
import { load } from '../load.mjs'

/** Answers a row with what was measured, the milliseconds it took, and the most it may take. */
export async function benchDocuments() {
  const { measurePdf } = await load('main/documents/testing/measure-pdf.ts')
  const { took, own } = await measurePdf()
  const name = `PDF 한 쪽 (브라우저만 ${Math.round(own)}ms)`
  return [{ name, took: Math.round(took), limit: Math.round(1.5 * own) }]
}
