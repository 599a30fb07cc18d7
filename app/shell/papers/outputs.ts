import { onScopeDispose, reactive } from 'vue'
import { $dialog, makePdf, openScreen, saveFile, showFailure } from '@/core'
import { renderPdfToPngs } from '@/core/files/pdf'
import { printHtml } from '@/core/files/print'

export interface OutputWords {
  /** Title and text for failures without a known reason, for all actions or some. */
  fault?: Words | Partial<Record<Output, Words>>
  /** Message after a download. */
  saved?: (fileName: string) => Words
}
type Words = readonly [title: string, text: string]

interface Source extends OutputWords {
  /** Name of the document in messages, such as "견적서". */
  name: () => string
  fileName: () => string
  /** The document as standalone HTML. */
  html: () => string | Promise<string>
  /** Marks the document as saved; the returned function undoes this if the output fails. */
  keep?: (name: string) => () => void
}

const FAILED = { register: '등록 실패', download: '다운로드 실패', print: '인쇄 실패', send: '발송 실패' }
type Output = keyof typeof FAILED

/** Attaches the images to a message that the user writes. `onSent` receives the file names of those that were sent. */
export function sendPictures(
  recipient: { name: string; phone: string },
  pictures: readonly { fileName: string; picture: Blob }[],
  onSent: (fileNames: string[]) => void = () => {},
): void {
  const files = pictures.map(({ fileName, picture }) => ({
    fileName,
    url: URL.createObjectURL(picture),
    selected: true,
  }))
  void openScreen('send-message', {
    ...recipient,
    files,
    onSent: (sent) => onSent(sent.map(({ fileName }) => fileName)),
  }).finally(() => files.forEach(({ url }) => URL.revokeObjectURL(url)))
}

/** Downloads, prints, files or sends a document, one action at a time. A failure shows one dialog. */
export function useOutputs({ name, fileName, html, keep, fault, saved }: Source) {
  let isClosed = false
  onScopeDispose(() => (isClosed = true), true)
  async function run(work: Output, text: string, action: (html: string) => Promise<unknown>) {
    if (outputs.running) return false
    outputs.running = work
    // A message counts once the user has sent it.
    const undoKeep = work === 'send' ? undefined : keep?.(name())
    try {
      const isDone = (await action(await html())) !== false
      if (!isDone) undoKeep?.()
      return isDone
    } catch (error) {
      undoKeep?.()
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
        // `openToAll`: the demo account may save it, as its personal data is blurred.
        await saveFile(fileName(), await makePdf(fileName(), html), { openToAll: true })
        const words = saved?.(fileName()) ?? ['다운로드 완료', `${name()} PDF가 다운로드되었습니다.`]
        void $dialog.alert('success', ...words, { brief: true })
      }),

    print: () => run('print', `${name()} 인쇄 중 오류가 발생했습니다.`, printHtml),

    /** Passes the PDF to `file`, which returns false if it failed and has told the user. */
    register: (file: (pdf: File) => unknown) =>
      run('register', '문서 등록 중 오류가 발생했습니다.', async (html) =>
        file(await makePdf(fileName(), html)),
      ),

    /** Sends one image per page. */
    send: (recipient: { name: string; phone: string }) =>
      run('send', '문서를 그림으로 만들지 못했습니다.', async (html) => {
        const pages = await renderPdfToPngs(await makePdf(fileName(), html), 1600)
        const paper = name()
        const nameOf = (at: number) => `${paper}${at ? `(${at + 1})` : ''}.png`
        const pictures = pages.map((picture, at) => ({ fileName: nameOf(at), picture }))
        // Sends nothing if the window was closed meanwhile.
        if (!isClosed) {
          sendPictures(recipient, pictures, (sent) => {
            if (sent.length === pictures.length) keep?.(paper)
          })
        }
        return !isClosed
      }),
  })
  return outputs
}
export type Outputs = ReturnType<typeof useOutputs>
