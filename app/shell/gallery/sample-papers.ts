/*
 * Draws pages on a canvas, encodes them as JPEG and wraps them as in-memory files for an
 * attachment viewer. The files are handed out as object URLs, which keep their data in memory
 * until they are revoked or the document closes.
 */
import type { Attachment } from '../ui'

/** An image of a scanned page. */
function sheet(title: string, width = 1240, height = 1754): Promise<Blob> {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#fcfbf7'
  pen.fillRect(0, 0, width, height)
  pen.fillStyle = '#1e293b'
  pen.font = `700 ${width / 20}px Pretendard`
  pen.fillText(title, width * 0.1, height * 0.12)
  pen.font = `500 ${width / 48}px Pretendard`
  // The lines begin at 20 % of the height and are 3 % apart, so the last one is at 89 % and still
  // on the page.
  for (let line = 0; line < 24; line++) {
    pen.fillText(
      `${line + 1}. 저산소증 J96.1 · 산소포화도 86 % · 2L/분 · 24시간`,
      width * 0.1,
      height * (0.2 + line * 0.03),
    )
  }
  return new Promise((resolve) => canvas.toBlob((blob) => resolve(blob!), 'image/jpeg', 0.85))
}

/** Sample files: a prescription of ten pages, a landscape image, and a file without preview. */
export async function samplePapers(): Promise<Attachment[]> {
  // Loaded on demand, so the PDF library costs nothing until samples are asked for.
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const pdf = await PDFDocument.create()
  for (let page = 1; page <= 10; page++) {
    const picture = await pdf.embedJpg(await (await sheet(`산소치료 처방전 ${page}쪽`)).arrayBuffer())
    // A4 in points, with nearly the same proportions as the 1240 by 1754 picture.
    pdf.addPage([595, 842]).drawImage(picture, { width: 595, height: 842 })
  }
  const bytes = (await pdf.save()) as Uint8Array<ArrayBuffer>
  const address = (blob: Blob) => URL.createObjectURL(blob)
  return [
    { name: '처방전_김영자.pdf', url: address(new Blob([bytes], { type: 'application/pdf' })) },
    { name: '바코드 사진.jpg', url: address(await sheet('NL-2041', 1600, 900)) },
    { name: '계약서.hwp', url: address(new Blob()) },
  ]
}
