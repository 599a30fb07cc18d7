/** Joins PDFs (base64) in the order of the list. One unreadable document fails the whole: nothing may go missing unseen. */
export async function mergePdfs(documents: string[]): Promise<Buffer> {
  const { PDFDocument } = await import('pdf-lib')
  const merged = await PDFDocument.create()
  for (const [index, document] of documents.entries()) {
    const source = await PDFDocument.load(Buffer.from(document, 'base64')).catch((error) => {
      throw new Error(`${index + 1}번째 PDF를 읽을 수 없습니다: ${(error as Error).message}`)
    })
    for (const page of await merged.copyPages(source, source.getPageIndices())) merged.addPage(page)
  }
  return Buffer.from(await merged.save({ addDefaultPage: false }))
}
