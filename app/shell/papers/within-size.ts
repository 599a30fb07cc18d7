import { RefusedPayload } from '@/core'
import { drawPdfPage, openPdfDocument } from '@/core/files/pdf'

/** Image edge in pixels and JPEG quality, from good to just readable. */
const TRIES = [
  [1600, 0.8],
  [1600, 0.6],
  [1400, 0.5],
  [1200, 0.4],
  [1000, 0.35],
] as const

/** Shrinks a PDF to at most `largest` bytes by converting its pages to images. Rejects if that is not enough. */
export async function withinSize(pdf: File, largest: number): Promise<File> {
  if (pdf.size <= largest) return pdf
  const [{ PDFDocument }, source] = await Promise.all([import('@cantoo/pdf-lib'), openPdfDocument(pdf)])
  try {
    for (const [edge, quality] of TRIES) {
      const smaller = await PDFDocument.create()
      for (let number = 1; number <= source.numPages; number++) {
        const { width, height } = (await source.getPage(number)).getViewport({ scale: 1 })
        const canvas = await drawPdfPage(source, edge, number)
        const picture = await smaller.embedJpg(canvas.toDataURL('image/jpeg', quality))
        smaller.addPage([width, height]).drawImage(picture, { x: 0, y: 0, width, height })
      }
      const bytes = new Uint8Array(await smaller.save())
      if (bytes.length <= largest) return new File([bytes], pdf.name, { type: pdf.type })
    }
  } finally {
    await source.loadingTask.destroy()
  }
  throw new RefusedPayload(`PDF 파일이 ${Math.floor(largest / 1024)}KB를 초과하여 생성할 수 없습니다.`)
}
