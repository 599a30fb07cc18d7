/*
 * Downloads an attachment or prints it as pictures. Both actions go through one wrapper, which
 * marks the action as busy and turns an error into a dialog. Printing a PDF borrows the document
 * that the previews have opened, so this code must not destroy it.
 */
import { ref } from 'vue'
import { showFailure } from '@/core/dialogs/failure'
import { PDF_FIRST_RENDER_EDGE, renderPdfPageToPng } from '@/core/files/pdf'
import { printPictures } from '@/core/files/print'
import { downloadFile, mayExport } from '@/core/files/save-file'
import { fileToBase64 } from '@/core/http/form-data'
import type { usePdfPictures } from './usePdfPictures'
import { attachmentKind, type Attachment } from './view'

/** Saves and prints attachments. */
export function useAttachmentExport(pdf: ReturnType<typeof usePdfPictures>) {
  const busy = ref<'save' | 'print'>()
  // Never passes on an error of `work`. `busy` stays set until the failure dialog has been dealt
  // with, too.
  async function run(what: 'save' | 'print', title: string, work: () => Promise<void>) {
    busy.value = what
    try {
      await work()
    } catch (error) {
      await showFailure(error, title, '파일을 받지 못했습니다. 잠시 후 다시 시도해주세요.')
    } finally {
      busy.value = undefined
    }
  }
  async function bytesOf({ url }: Attachment) {
    const reply = await fetch(url)
    // `fetch` rejects only when no reply arrives; without this check an error page would be saved
    // as the file.
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
    return reply.blob()
  }
  const save = (file: Attachment) =>
    run('save', '다운로드 실패', async () => downloadFile(file.name, await bytesOf(file)))
  const print = (file: Attachment) =>
    run('print', '인쇄 실패', async () => {
      if (!mayExport()) return
      const pictures: Blob[] = []
      if (attachmentKind(file) === 'pdf') {
        const document = await pdf.open(file.url)
        // PDF pages count from 1. Rendering one after another keeps them in order.
        for (let number = 1; number <= document.numPages; number++)
          pictures.push(await renderPdfPageToPng(document, PDF_FIRST_RENDER_EDGE, number, 'image/jpeg'))
      } else pictures.push(await bytesOf(file))
      await printPictures(await Promise.all(pictures.map(fileToBase64)))
    })

  return { busy, save, print }
}
