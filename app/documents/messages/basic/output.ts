import { desktop, fileToBase64, RefusedPayload, todayInKorea } from '@/core'
import { renderPdfToPngs } from '@/core/files/pdf'
import { picturesHtml, printPictures } from '@/core/files/print'
import { fetchDocument } from '@/core/order/order-documents'
import type { Paper } from '../fax-files'
import { isPdf } from '../pictures/convert'

type Tell = (at: number) => void

const refuseUnreadable = (file: File) => () => {
  throw new RefusedPayload(`"${file.name}" 파일이 열리지 않아 출력할 수 없습니다.`)
}

/** A picture as it is. What the browser cannot show would become an empty page, and nobody would miss it. */
async function pictureOf(file: File): Promise<string> {
  const picture = await createImageBitmap(file).catch(refuseUnreadable(file))
  picture.close()
  return fileToBase64(file)
}

/** Of a PDF each page, of a picture itself, in data addresses. */
export async function pagesOf(file: File): Promise<string[]> {
  if (!isPdf(file)) return [await pictureOf(file)]
  return Promise.all((await renderPdfToPngs(file, 1754).catch(refuseUnreadable(file))).map(fileToBase64))
}

export async function printPapers(papers: readonly Paper[], tell: Tell): Promise<void> {
  const pages: string[] = []
  for (const [at, paper] of papers.entries()) {
    tell(at + 1)
    pages.push(...(await pagesOf(await fetchDocument(paper))))
  }
  await printPictures(pages)
}

const bytesOf = (dataAddress: string) => dataAddress.slice(dataAddress.indexOf(',') + 1)

/** Pictures that lie one after another become a PDF together: each one costs as much as all. */
const PICTURES_AT_ONCE = 10

/** All papers as one PDF in the Downloads folder; answers where it is. PDFs go in as they are. */
export async function savePapers(papers: readonly Paper[], tell: Tell): Promise<string> {
  const host = desktop()!
  const pdfBuffers: string[] = []
  const names: string[] = []
  let pictures: string[] = []
  const addPictures = async () => {
    if (!pictures.length) return
    const options = { pageSize: 'A4', printBackground: true, marginsType: 0 }
    const pages = await host.printToPDF({ htmlContent: picturesHtml(pictures), options })
    if (!pages.success) throw new RefusedPayload('사진을 PDF로 바꾸지 못했습니다.')
    names.push('사진')
    pdfBuffers.push(pages.data)
    pictures = []
  }
  for (const [at, paper] of papers.entries()) {
    tell(at + 1)
    const file = await fetchDocument(paper)
    if (isPdf(file)) {
      await addPictures()
      names.push(file.name)
      pdfBuffers.push(bytesOf(await fileToBase64(file)))
    } else if (pictures.push(await pictureOf(file)) === PICTURES_AT_ONCE) await addPictures()
  }
  await addPictures()
  const merged = await host.mergePDFs({ pdfBuffers })
  if (!merged.success) {
    // "3번째 PDF" says little to whoever sees files.
    const reason = merged.error?.replace(/^(\d+)번째 PDF/, (_, place) => `"${names[place - 1]}"`)
    throw new RefusedPayload(reason || 'PDF 병합에 실패했습니다.')
  }
  const fileName = `기초서류_${todayInKorea().replaceAll('-', '')}.pdf`
  const saved = await host.savePDF({ fileName, pdfData: merged.data })
  if (!saved.success) throw new RefusedPayload(saved.error || '저장에 실패했습니다.')
  return saved.filePath ?? ''
}
