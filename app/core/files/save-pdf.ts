import { desktop } from '../environment'
import { mayExport, saveFile, withoutSlashes } from './save-file'

const isLandscape = (html: string) => /@page[^{]*\{[^}]*landscape/.test(html)

async function makeByHost(htmlContent: string): Promise<Uint8Array<ArrayBuffer> | null> {
  const landscape = isLandscape(htmlContent)
  const options = { pageSize: 'A4', landscape, printBackground: true, marginsType: 0 }
  const made = await desktop()?.printToPDF({ htmlContent, options })
  if (!made) return null
  if (!made.success) throw new Error(made.error)
  return Uint8Array.from(atob(made.data), (letter) => letter.charCodeAt(0))
}

/** Makes a PDF from HTML: in the host or, if that fails, in the page. */
export async function makePdf(fileName: string, htmlContent: string): Promise<File> {
  const made = await makeByHost(htmlContent).catch((error: Error) => {
    console.error('PDF 생성 실패, 화면에서 만듭니다:', error.message)
    return null
  })
  const bytes = made ?? (await (await import('./page-pdf')).drawPdf(htmlContent, isLandscape(htmlContent)))
  return new File([bytes], withoutSlashes(fileName), { type: 'application/pdf' })
}

/** Saves HTML as a PDF by the rules of `saveFile`; false for the demo login. */
export const savePdf = async (fileName: string, htmlContent: string): Promise<boolean> =>
  mayExport() && (await saveFile(fileName, await makePdf(fileName, htmlContent))) !== false
