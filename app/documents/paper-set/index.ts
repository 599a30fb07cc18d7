import { $dialog, reportRun, runEach, saveFile, showFailure, withBusyDialog } from '@/core'
import { sendPictures } from '@/shell/papers'
import PaperChoice from './PaperChoice.vue'

export { joinPdfs } from './join-pdfs'

/** What becomes of papers that belong together: some are chosen and saved, or all go along with a message. */

/** The chosen ones in their order; null when the user has thought better of it. */
export const choosePapers = (title: string, ok: string, names: readonly string[]): Promise<string[] | null> =>
  $dialog.form(PaperChoice, { names }, { title, ok, width: '420px' })

export interface SavedPaper {
  name: string
  make: () => Promise<File>
}

/** Each paper becomes a file of its own; one that was not saved is named. Answers the names of those that were. */
export async function savePapers(papers: readonly SavedPaper[]): Promise<string[]> {
  const saved: string[] = []
  const outcome = await withBusyDialog('PDF 생성 중...', '잠시만 기다려주세요.', () =>
    runEach(papers, {
      name: ({ name }) => name,
      send: async ({ name, make }) => {
        const pdf = await make()
        // People are blurred on the papers themselves.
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

/** The papers as pictures in a message; answers whether they are there. */
export async function sendPapers(
  recipient: { name: string; phone: string },
  draw: () => Promise<{ fileName: string; picture: Blob }[]>,
): Promise<boolean> {
  try {
    const text = '문서를 이미지로 변환하고 있습니다.'
    sendPictures(recipient, await withBusyDialog('문서 캡처 중...', text, draw))
    return true
  } catch (error) {
    await showFailure(error, '캡처 실패', '문서를 이미지로 변환하는 중 오류가 발생했습니다.')
    return false
  }
}
