import type { PDFDocumentProxy } from 'pdfjs-dist'
import { onBeforeUnmount, reactive } from 'vue'
import { nextPdfRenderEdge, openPdfDocument, PDF_FIRST_RENDER_EDGE, renderPdfPageToPng } from '@/core/pdf'

const FIRST_LOOK_EDGE = 1200

interface PdfPage {
  /** The address of its picture; empty until there is one. */
  src: string
  edge: number
  drawing: boolean
  failed: boolean
}

/** The last pictures that were drawn: a file that is opened again is there at once. */
interface Drawn {
  picture: Blob
  edge: number
  /** Of the whole file. */
  pageCount: number
}
const latest = new Map<string, Drawn>()
const MANY = 12
function keep(key: string, drawn: Drawn) {
  latest.delete(key)
  latest.set(key, drawn)
  if (latest.size > MANY) latest.delete(latest.keys().next().value!)
}

/**
 * Pictures of PDF pages, drawn when they are first looked at and again, larger, when they are enlarged. Each file is
 * opened once; everything is given back when the component goes.
 */
export function usePdfPictures() {
  const documents = new Map<string, Promise<PDFDocumentProxy>>()
  const pages = reactive(new Map<string, PdfPage>())
  const pageCounts = reactive(new Map<string, number>())
  let gone = false

  function open(url: string) {
    const known = documents.get(url)
    if (known) return known
    const opening = openPdfDocument(url)
    documents.set(url, opening)
    opening.then(
      (document) => (gone ? void document.loadingTask.destroy() : pageCounts.set(url, document.numPages)),
      () => documents.delete(url),
    )
    return opening
  }

  const keyOf = (url: string, number: number) => `${url} ${number}`
  const pageOf = (url: string, number: number) => pages.get(keyOf(url, number))
  let lookedAt = ''

  /** The first look at a page comes from a small picture, in a third of the time; the sharp one follows at once. */
  async function draw(url: string, number: number) {
    const key = (lookedAt = keyOf(url, number))
    if (!pages.get(key)?.src) await render(url, number, FIRST_LOOK_EDGE)
    // Who leafs through a file does not wait for the pages in between.
    if (lookedAt === key && !pages.get(key)!.failed) await render(url, number, PDF_FIRST_RENDER_EDGE)
  }

  async function render(url: string, number: number, edge: number) {
    const key = keyOf(url, number)
    if (!pages.has(key)) pages.set(key, { src: '', edge: 0, drawing: false, failed: false })
    const page = pages.get(key)!
    if (page.drawing || page.edge >= edge) return
    Object.assign(page, { drawing: true, failed: false })
    try {
      const known = latest.get(key)
      const drawn = known && known.edge >= edge ? known : await drawAnew(url, number, edge)
      keep(key, drawn)
      pageCounts.set(url, drawn.pageCount)
      if (gone) return
      const before = page.src
      Object.assign(page, { src: URL.createObjectURL(drawn.picture), edge: drawn.edge })
      // The old one is on the screen until the new one has been read.
      if (before) setTimeout(() => URL.revokeObjectURL(before), 2000)
    } catch (error) {
      if (gone) return
      console.error('PDF 첨부 미리보기 생성 실패:', error)
      documents.delete(url)
      page.failed = !page.src
    } finally {
      page.drawing = false
    }
  }

  async function drawAnew(url: string, number: number, edge: number): Promise<Drawn> {
    const document = await open(url)
    return { picture: await renderPdfPageToPng(document, edge, number), edge, pageCount: document.numPages }
  }

  /** Draws a page again when it is shown with more pixels than it has. */
  async function sharpen(url: string, number: number, needed: number) {
    const page = pageOf(url, number)
    const edge = page?.src && !page.drawing && nextPdfRenderEdge(page.edge, needed)
    if (edge) await render(url, number, edge)
  }

  onBeforeUnmount(() => {
    gone = true
    for (const { src } of pages.values()) if (src) URL.revokeObjectURL(src)
    for (const document of documents.values())
      document.then(({ loadingTask }) => loadingTask.destroy()).catch(() => {})
  })

  return { pageOf, draw, sharpen, open, pageCountOf: (url: string) => pageCounts.get(url) ?? 1 }
}
