import { extname } from 'node:path'
import { log } from '../log'
import { platform } from '../platform'

/** File types that may be opened. Programs and scripts are not among them. */
const DOCUMENTS = new Set(
  (
    '.pdf .hwp .hwpx .doc .docx .xls .xlsx .csv .ppt .pptx .odt .ods .txt .rtf ' +
    '.png .jpg .jpeg .gif .bmp .webp .tif .tiff .heic'
  ).split(' '),
)

/** Opens a document with its default program. Returns an error text, or an empty text. */
export async function openDocument(path: string): Promise<string> {
  const error = DOCUMENTS.has(extname(path).toLowerCase())
    ? await platform().openFile(path)
    : '자동으로 열 수 없는 형식의 파일입니다. 다운로드 폴더에서 확인해 주세요.'
  if (error) log.error('', '파일 열기 실패:', error)
  return error
}
