import { desktop, fileToBase64, todayInKorea } from '@/core'
import { renderPdfToPngs } from '@/core/pdf'
import { picturesHtml, printPictures } from '@/core/print'
import { fetchDocument } from '../../files/order-documents'
import type { Paper } from '../fax-files'
import { isPdf } from '../pictures/convert'

type Tell = (at: number) => void

/** Of a PDF each page, of a picture itself. */
async function pagesOf(file: File): Promise<string[]> {
  if (!isPdf(file)) return [await fileToBase64(file)]
  return Promise.all((await renderPdfToPngs(file, 1754)).map(fileToBase64))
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

/** All papers as one PDF in the Downloads folder; answers where it is. PDFs go in as they are. */
export async function savePapers(papers: readonly Paper[], tell: Tell): Promise<string> {
  const host = desktop()!
  const pdfBuffers: string[] = []
  for (const [at, paper] of papers.entries()) {
    tell(at + 1)
    const file = await fetchDocument(paper)
    const content = await fileToBase64(file)
    if (isPdf(file)) {
      pdfBuffers.push(bytesOf(content))
      continue
    }
    const options = { pageSize: 'A4', printBackground: true, marginsType: 0 }
    const page = await host.printToPDF({ htmlContent: picturesHtml([content]), options })
    if (!page.success) throw new Error(`"${file.name}" 을 PDF로 바꾸지 못했습니다.`)
    pdfBuffers.push(page.data)
  }
  const merged = await host.mergePDFs({ pdfBuffers })
  if (!merged.success) throw new Error(merged.error || 'PDF 병합에 실패했습니다.')
  const fileName = `기초서류_${todayInKorea().replaceAll('-', '')}.pdf`
  const saved = await host.savePDF({ fileName, pdfData: merged.data })
  if (!saved.success) throw new Error(saved.error || '저장에 실패했습니다.')
  return saved.filePath ?? ''
}
