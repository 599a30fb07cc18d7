import type { PDFPage } from '@cantoo/pdf-lib'

interface Part {
  pdf: Blob
  /** Page numbers from 1. Default: all. */
  pages?: readonly number[]
}

/** Joins pages of several PDFs in one file. */
export async function joinPdfs(fileName: string, parts: readonly Part[]): Promise<File> {
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const joined = await PDFDocument.create()
  const pagesOf = new Map<Blob, PDFPage[]>()
  // Pages of a file that are copied together share their fonts. Unused pages are left out.
  for (const pdf of new Set(parts.map((part) => part.pdf))) {
    const source = await PDFDocument.load(await pdf.arrayBuffer(), { password: '' })
    const own = parts.filter((part) => part.pdf === pdf)
    const wanted = own.flatMap(({ pages }) => pages?.map((page) => page - 1) ?? source.getPageIndices())
    pagesOf.set(pdf, await joined.copyPages(source, wanted))
  }
  for (const { pdf, pages } of parts) {
    const copies = pagesOf.get(pdf)!
    for (const page of copies.splice(0, pages?.length ?? copies.length)) joined.addPage(page)
  }
  return new File([new Uint8Array(await joined.save())], fileName, { type: 'application/pdf' })
}
