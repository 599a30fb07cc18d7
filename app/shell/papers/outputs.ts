import { onScopeDispose, reactive } from 'vue'
import { $dialog, makePdf, openScreen, saveFile, showFailure } from '@/core'
import { renderPdfToPngs } from '@/core/pdf'
import { printHtml } from '@/core/print'

export interface OutputWords {
  /** Said where nobody knows why it failed, in place of words for each work; or for some of them. */
  fault?: Words | Partial<Record<Output, Words>>
  /** Said when it was downloaded. */
  saved?: (fileName: string) => Words
}
type Words = readonly [title: string, text: string]

interface Source extends OutputWords {
  /** What the paper is called in messages, such as "견적서". */
  name: () => string
  fileName: () => string
  /** The paper as it stands, as a document of its own. */
  html: () => string | Promise<string>
  /** What is written on it is kept now; the answer takes that back when it was not, after all. */
  keep?: (name: string) => () => void
}

const FAILED = { register: '등록 실패', download: '다운로드 실패', print: '인쇄 실패', send: '발송 실패' }
type Output = keyof typeof FAILED

/** The pictures go along with a message that the user writes. */
export function sendPictures(
  recipient: { name: string; phone: string },
  pictures: readonly { fileName: string; picture: Blob }[],
): void {
  const files = pictures.map(({ fileName, picture }) => ({
    fileName,
    url: URL.createObjectURL(picture),
    selected: true,
  }))
  void openScreen('send-message', { ...recipient, files }).finally(() =>
    files.forEach(({ url }) => URL.revokeObjectURL(url)),
  )
}

/** What can become of a paper. One at a time; a failure is told in one dialog, whatever it was. */
export function useOutputs({ name, fileName, html, keep, fault, saved }: Source) {
  let isClosed = false
  onScopeDispose(() => (isClosed = true), true)
  async function run(work: Output, text: string, action: (html: string) => Promise<unknown>) {
    if (outputs.running) return false
    outputs.running = work
    const takeBack = keep?.(name())
    try {
      const isDone = (await action(await html())) !== false
      if (!isDone) takeBack?.()
      return isDone
    } catch (error) {
      takeBack?.()
      const own = fault && 'length' in fault ? fault : fault?.[work]
      await showFailure(error, ...(own ?? ([FAILED[work], text] as const)))
      return false
    } finally {
      outputs.running = null
    }
  }

  const outputs = reactive({
    running: null as Output | null,

    download: () =>
      run('download', `${name()} PDF 다운로드 중 오류가 발생했습니다.`, async (html) => {
        // People are blurred on the paper itself.
        await saveFile(fileName(), await makePdf(fileName(), html), { openToAll: true })
        const words = saved?.(fileName()) ?? ['다운로드 완료', `${name()} PDF가 다운로드되었습니다.`]
        void $dialog.alert('success', ...words, { brief: true })
      }),

    print: () => run('print', `${name()} 인쇄 중 오류가 발생했습니다.`, printHtml),

    /** Hands the paper to whoever files it with the order, and answers false when that failed and the user knows. */
    register: (file: (pdf: File) => unknown) =>
      run('register', '문서 등록 중 오류가 발생했습니다.', async (html) =>
        file(await makePdf(fileName(), html)),
      ),

    /** The paper goes along as pictures, one for each page. */
    send: (recipient: { name: string; phone: string }) =>
      run('send', '문서를 그림으로 만들지 못했습니다.', async (html) => {
        const pages = await renderPdfToPngs(await makePdf(fileName(), html), 1600)
        const nameOf = (at: number) => `${name()}${at ? `(${at + 1})` : ''}.png`
        const pictures = pages.map((picture, at) => ({ fileName: nameOf(at), picture }))
        // Whoever has closed the papers meanwhile sends nothing.
        if (!isClosed) sendPictures(recipient, pictures)
        return !isClosed
      }),
  })
  return outputs
}
export type Outputs = ReturnType<typeof useOutputs>
