import type { PDFDocumentProxy } from 'pdfjs-dist'
import { readDocumentZoom } from '../page/zoom'

/** Renders PDF pages as images. The PDF library is loaded on first use. */

/** Longer side, in pixels, of a page's first image and of its largest one. */
export const PDF_FIRST_RENDER_EDGE = 2400
const PDF_MAX_RENDER_EDGE = 5000

let renderer: Promise<typeof import('./pdf-renderer')> | undefined

/** Call it early when a PDF is about to be shown. */
export function loadPdfRenderer() {
  renderer ??= import('./pdf-renderer')
  renderer.catch(() => (renderer = undefined))
  return renderer
}

/** Opens a PDF from a URL or a file. The caller closes it: `document.loadingTask.destroy()`. */
export async function openPdfDocument(source: string | Blob): Promise<PDFDocumentProxy> {
  const bytes = async () => {
    if (source instanceof Blob) return source.arrayBuffer()
    const reply = await fetch(source)
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
    return reply.arrayBuffer()
  }
  // The file and the library load at the same time.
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
  // Frees the memory at once.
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

/** Pixels that the longer side of an image needs to look sharp at this size. */
export function pdfTargetEdge(size?: { width: number; height: number } | null): number {
  if (!size) return 0
  return Math.max(size.width, size.height) * readDocumentZoom() * (globalThis.devicePixelRatio || 1)
}

/** The new longer side for a page drawn at `rendered`; 0 if it is sharp enough. */
export function nextPdfRenderEdge(rendered: number, needed: number): number {
  if (needed <= rendered * 1.1) return 0
  const edge = Math.min(PDF_MAX_RENDER_EDGE, Math.ceil(needed * 1.25))
  return edge > rendered ? edge : 0
}
