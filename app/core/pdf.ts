import type { PDFDocumentProxy } from 'pdfjs-dist'
import { readDocumentZoom } from './zoom'

/** Turns the pages of PDFs into pictures. The renderer is loaded when the first PDF is shown. */

/** The longer side, in pixels, of the first picture of a page, and of the largest that is ever drawn. */
export const PDF_FIRST_RENDER_EDGE = 2400
const PDF_MAX_RENDER_EDGE = 5000

let renderer: Promise<typeof import('./pdf-renderer')> | undefined

/** Whoever is going to show a PDF calls this early. */
export function loadPdfRenderer() {
  renderer ??= import('./pdf-renderer')
  renderer.catch(() => (renderer = undefined))
  return renderer
}

/** Opens a PDF by its address or from a file. The caller closes it: `document.loadingTask.destroy()`. */
export async function openPdfDocument(source: string | Blob): Promise<PDFDocumentProxy> {
  const bytes = async () => {
    if (source instanceof Blob) return source.arrayBuffer()
    const reply = await fetch(source)
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
    return reply.arrayBuffer()
  }
  // Both take a moment: the file comes while the renderer loads.
  const [{ openDocument }, data] = await Promise.all([
    loadPdfRenderer(),
    bytes().catch((error: Error) => error),
  ])
  try {
    if (data instanceof Error) throw data
    return await openDocument({ data })
  } catch (error) {
    if (source instanceof Blob) throw error
    console.warn('PDF를 주소로 다시 엽니다:', error)
    return openDocument({ url: source })
  }
}

/** One page in a canvas whose longer side has `edge` pixels. */
export async function drawPdfPage(document: PDFDocumentProxy, edge: number, number: number) {
  const page = await document.getPage(number)
  const { width, height } = page.getViewport({ scale: 1 })
  const viewport = page.getViewport({ scale: edge / Math.max(width, height) })
  const canvas = globalThis.document.createElement('canvas')
  canvas.width = Math.round(viewport.width)
  canvas.height = Math.round(viewport.height)
  await page.render({ canvas, viewport }).promise
  return canvas
}

/** One page as a picture whose longer side has `edge` pixels. */
export async function renderPdfPageToPng(
  document: PDFDocumentProxy,
  edge: number,
  number = 1,
  type: 'image/png' | 'image/jpeg' = 'image/png',
): Promise<Blob> {
  const canvas = await drawPdfPage(document, edge, number)
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.9))
  // Gives the memory back at once.
  canvas.width = canvas.height = 0
  if (!picture) throw new Error('Blob 생성 실패')
  return picture
}

/** Every page as a picture, see `renderPdfPageToPng`. */
export async function renderPdfToPngs(source: string | Blob, edge: number): Promise<Blob[]> {
  const document = await openPdfDocument(source)
  try {
    const pictures: Blob[] = []
    for (let number = 1; number <= document.numPages; number++)
      pictures.push(await renderPdfPageToPng(document, edge, number))
    return pictures
  } finally {
    await document.loadingTask.destroy()
  }
}

/** How many pixels a picture shown at this size needs on its longer side to look sharp. */
export function pdfTargetEdge(size?: { width: number; height: number } | null): number {
  if (!size) return 0
  return Math.max(size.width, size.height) * readDocumentZoom() * (globalThis.devicePixelRatio || 1)
}

/** The longer side at which to draw a page again that was drawn at `rendered`; 0 when it is sharp enough. */
export function nextPdfRenderEdge(rendered: number, needed: number): number {
  if (needed <= rendered * 1.1) return 0
  const edge = Math.min(PDF_MAX_RENDER_EDGE, Math.ceil(needed * 1.25))
  return edge > rendered ? edge : 0
}
