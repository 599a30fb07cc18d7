import { desktop, fileToBase64, RefusedPayload, todayInKorea } from '@/core'
import { renderPdfToPngs } from '@/core/files/pdf'
import { picturesHtml, printPictures } from '@/core/files/print'
import { fetchDocument } from '@/core/order/order-documents'
import type { Paper } from '../fax-files'
import { isPdf } from '../pictures/convert'

type OnProgress = (at: number) => void

const refuseUnreadable = (file: File) => () => {
  throw new RefusedPayload(`"${file.name}" 파일이 열리지 않아 출력할 수 없습니다.`)
}

/** Rejects images that the browser can't decode, because they would become empty pages. */
async function readImage(file: File): Promise<string> {
  const image = await createImageBitmap(file).catch(refuseUnreadable(file))
  image.close()
  return fileToBase64(file)
}

/** Data URLs of the pages of a PDF, or of an image. */
export async function pagesOf(file: File): Promise<string[]> {
  if (!isPdf(file)) return [await readImage(file)]
  return Promise.all((await renderPdfToPngs(file, 1754).catch(refuseUnreadable(file))).map(fileToBase64))
}

export async function printPapers(papers: readonly Paper[], onProgress: OnProgress): Promise<void> {
  const pages: string[] = []
  for (const [at, paper] of papers.entries()) {
    onProgress(at + 1)
    pages.push(...(await pagesOf(await fetchDocument(paper))))
  }
  await printPictures(pages)
}

const bytesOf = (dataUrl: string) => dataUrl.slice(dataUrl.indexOf(',') + 1)

/** Consecutive images are converted together: one conversion takes as long for ten images as for one. */
const IMAGES_AT_ONCE = 10

/** Saves all files as one PDF in the Downloads folder. Returns its path. */
export async function savePapers(papers: readonly Paper[], onProgress: OnProgress): Promise<string> {
  const host = desktop()!
  const pdfBuffers: string[] = []
  const names: string[] = []
  let images: string[] = []
  const addImages = async () => {
    if (!images.length) return
    const options = { pageSize: 'A4', printBackground: true, marginsType: 0 }
    const pages = await host.printToPDF({ htmlContent: picturesHtml(images), options })
    if (!pages.success) throw new RefusedPayload('사진을 PDF로 바꾸지 못했습니다.')
    names.push('사진')
    pdfBuffers.push(pages.data)
    images = []
  }
  for (const [at, paper] of papers.entries()) {
    onProgress(at + 1)
    const file = await fetchDocument(paper)
    if (isPdf(file)) {
      await addImages()
      names.push(file.name)
      pdfBuffers.push(bytesOf(await fileToBase64(file)))
    } else if (images.push(await readImage(file)) === IMAGES_AT_ONCE) await addImages()
  }
  await addImages()
  const merged = await host.mergePDFs({ pdfBuffers })
  if (!merged.success) {
    // The host counts PDFs, but the user knows the files by their names.
    const reason = merged.error?.replace(/^(\d+)번째 PDF/, (_, place) => `"${names[place - 1]}"`)
    throw new RefusedPayload(reason || 'PDF 병합에 실패했습니다.')
  }
  const fileName = `기초서류_${todayInKorea().replaceAll('-', '')}.pdf`
  const saved = await host.savePDF({ fileName, pdfData: merged.data })
  if (!saved.success) throw new RefusedPayload(saved.error || '저장에 실패했습니다.')
  return saved.filePath ?? ''
}
