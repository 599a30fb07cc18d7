/** Joins base64 PDFs. Fails if one is unreadable: a missing document would go unnoticed. */
export async function mergePdfs(documents: string[]): Promise<Buffer> {
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const merged = await PDFDocument.create()
  for (const [index, document] of documents.entries()) {
    // Many issued documents are only protected against changes. They open with an empty password.
    const source = await PDFDocument.load(Buffer.from(document, 'base64'), { password: '' }).catch(
      (error) => {
        const locked = /password/i.test((error as Error).message)
        const why = locked ? '암호가 걸려 있습니다.' : '파일이 손상되었거나 PDF가 아닙니다.'
        throw new Error(`${index + 1}번째 PDF를 읽을 수 없습니다: ${why}`)
      },
    )
    for (const page of await merged.copyPages(source, source.getPageIndices())) merged.addPage(page)
  }
  return Buffer.from(await merged.save({ addDefaultPage: false }))
}
