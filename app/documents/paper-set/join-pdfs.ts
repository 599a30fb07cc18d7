import type { PDFPage } from '@cantoo/pdf-lib'

interface Part {
  pdf: Blob
  /** Counted from 1; all of them unless told otherwise. */
  pages?: readonly number[]
}

/** Pages of several PDFs, in their order, as one file. */
export async function joinPdfs(fileName: string, parts: readonly Part[]): Promise<File> {
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const joined = await PDFDocument.create()
  const pagesOf = new Map<Blob, PDFPage[]>()
  // All pages of a file are copied at once, and share their fonts. What is not wanted is not in the new file either.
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
