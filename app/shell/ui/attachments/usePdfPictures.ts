import type { PDFDocumentProxy } from 'pdfjs-dist'
import { onBeforeUnmount, reactive } from 'vue'
import {
  nextPdfRenderEdge,
  openPdfDocument,
  PDF_FIRST_RENDER_EDGE,
  renderPdfPageToPng,
} from '@/core/files/pdf'

const PREVIEW_EDGE = 1200

interface PdfPage {
  /** Object URL of the image; empty until rendered. */
  src: string
  edge: number
  drawing: boolean
  failed: boolean
}

/** A cached page image: a reopened file shows at once. */
interface CachedPage {
  picture: Blob
  edge: number
  /** Pages of the whole file. */
  pageCount: number
}
const cache = new Map<string, CachedPage>()
const CACHE_SIZE = 12
function addToCache(key: string, drawn: CachedPage) {
  cache.delete(key)
  cache.set(key, drawn)
  if (cache.size > CACHE_SIZE) cache.delete(cache.keys().next().value!)
}

/**
 * Images of PDF pages, rendered on first view and again, larger, on zoom. Each file is opened once; documents and URLs
 * are released on unmount.
 */
export function usePdfPictures() {
  const documents = new Map<string, Promise<PDFDocumentProxy>>()
  const pages = reactive(new Map<string, PdfPage>())
  const pageCounts = reactive(new Map<string, number>())
  let unmounted = false

  function open(url: string) {
    const known = documents.get(url)
    if (known) return known
    const opening = openPdfDocument(url)
    documents.set(url, opening)
    opening.then(
      (document) =>
        unmounted ? void document.loadingTask.destroy() : pageCounts.set(url, document.numPages),
      () => documents.delete(url),
    )
    return opening
  }

  const keyOf = (url: string, number: number) => `${url} ${number}`
  const pageOf = (url: string, number: number) => pages.get(keyOf(url, number))
  let currentKey = ''

  /** Renders a small preview first, in a third of the time, then the sharp image. */
  async function draw(url: string, number: number) {
    const key = (currentKey = keyOf(url, number))
    if (!pages.get(key)?.src) await render(url, number, PREVIEW_EDGE)
    // Pages that were only passed need no sharp image.
    if (currentKey === key && !pages.get(key)!.failed) await render(url, number, PDF_FIRST_RENDER_EDGE)
  }

  async function render(url: string, number: number, edge: number) {
    const key = keyOf(url, number)
    if (!pages.has(key)) pages.set(key, { src: '', edge: 0, drawing: false, failed: false })
    const page = pages.get(key)!
    if (page.drawing || page.edge >= edge) return
    Object.assign(page, { drawing: true, failed: false })
    try {
      const known = cache.get(key)
      const drawn = known && known.edge >= edge ? known : await renderPage(url, number, edge)
      addToCache(key, drawn)
      pageCounts.set(url, drawn.pageCount)
      if (unmounted) return
      const before = page.src
      Object.assign(page, { src: URL.createObjectURL(drawn.picture), edge: drawn.edge })
      // The old image is shown until the new one is decoded.
      if (before) setTimeout(() => URL.revokeObjectURL(before), 2000)
    } catch (error) {
      if (unmounted) return
      console.error('PDF 첨부 미리보기 생성 실패:', error)
      documents.delete(url)
      page.failed = !page.src
    } finally {
      page.drawing = false
    }
  }

  async function renderPage(url: string, number: number, edge: number): Promise<CachedPage> {
    const document = await open(url)
    return { picture: await renderPdfPageToPng(document, edge, number), edge, pageCount: document.numPages }
  }

  /** Renders a page again if it is displayed larger than its image. */
  async function sharpen(url: string, number: number, needed: number) {
    const page = pageOf(url, number)
    const edge = page?.src && !page.drawing && nextPdfRenderEdge(page.edge, needed)
    if (edge) await render(url, number, edge)
  }

  onBeforeUnmount(() => {
    unmounted = true
    for (const { src } of pages.values()) if (src) URL.revokeObjectURL(src)
    for (const document of documents.values())
      document.then(({ loadingTask }) => loadingTask.destroy()).catch(() => {})
  })

  return { pageOf, draw, sharpen, open, pageCountOf: (url: string) => pageCounts.get(url) ?? 1 }
}
