import { $dialog, reportRun, runEach, saveFile, showFailure, withBusyDialog } from '@/core'
import { sendPictures } from '@/shell/papers'
import PaperChoice from './PaperChoice.vue'

export { joinPdfs } from './join-pdfs'

/** Chooses, saves and sends documents that belong together. */

/** Returns the chosen names in their order, or null if the user cancels. */
export const choosePapers = (title: string, ok: string, names: readonly string[]): Promise<string[] | null> =>
  $dialog.form(PaperChoice, { names }, { title, ok, width: '420px' })

export interface SavedPaper {
  name: string
  make: () => Promise<File>
}

/** Saves each document as a file and reports failures. Returns the names of the saved documents. */
export async function savePapers(papers: readonly SavedPaper[]): Promise<string[]> {
  const saved: string[] = []
  const outcome = await withBusyDialog('PDF 생성 중...', '잠시만 기다려주세요.', () =>
    runEach(papers, {
      name: ({ name }) => name,
      send: async ({ name, make }) => {
        const pdf = await make()
        // Personal data is already blurred in the documents.
        await saveFile(pdf.name, pdf, { openToAll: true })
        saved.push(name)
      },
      fault: 'PDF를 만들지 못했습니다.',
    }),
  )
  const summary = `${saved.join(', ')} PDF가 다운로드되었습니다.`
  if (!outcome.failures.length) {
    void $dialog.alert('success', '다운로드 완료', summary, { brief: true })
    return saved
  }
  await reportRun(outcome, {
    title: '일부만 다운로드했습니다',
    summary,
    unit: '건',
    failed: { title: '다운로드 실패', summary: '문서를 저장하지 못했습니다.' },
  })
  return saved
}

/** Opens a message with the documents as images. `onSent` receives the file names of those that were sent. */
export async function sendPapers(
  recipient: { name: string; phone: string },
  render: () => Promise<{ fileName: string; picture: Blob }[]>,
  onSent?: (fileNames: string[]) => void,
): Promise<void> {
  try {
    const text = '문서를 이미지로 변환하고 있습니다.'
    sendPictures(recipient, await withBusyDialog('문서 캡처 중...', text, render), onSent)
  } catch (error) {
    await showFailure(error, '캡처 실패', '문서를 이미지로 변환하는 중 오류가 발생했습니다.')
  }
}
