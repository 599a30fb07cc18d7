import { $dialog, desktop, isDesktop, RefusedPayload, saveFile, showFailure, type HttpError } from '@/core'

/** A workbook template from the server. */
export interface Template {
  /** Label of its button. */
  label: string
  fileName: string
  read: () => Promise<Blob>
}

/** Explains a status code if the server gives no reason. */
const reasonOf = (error: unknown, reasons: Record<number, string>, otherwise: string) =>
  reasons[(error as HttpError).response?.status ?? 0] ?? otherwise

/** Saves a template; the desktop program also opens it. */
export async function saveTemplate({ fileName, read }: Template): Promise<void> {
  const busy = $dialog.busy('템플릿 다운로드 중...', '잠시만 기다려주세요.')
  try {
    const workbook = await read()
    if (!workbook.size) throw new RefusedPayload('다운로드된 파일이 비어있습니다.')
    const filePath = await saveFile(fileName, workbook, { openToAll: true })
    if (filePath) void desktop()?.openFile({ filePath })
  } catch (error) {
    const reasons = { 403: '템플릿 다운로드 권한이 없습니다.', 404: '템플릿 파일을 찾을 수 없습니다.' }
    const text = reasonOf(error, reasons, '엑셀 템플릿 다운로드 중 오류가 발생했습니다.')
    return showFailure(error, '다운로드 실패', text)
  } finally {
    busy.close()
  }
  const text = isDesktop()
    ? '엑셀 템플릿이 다운로드 폴더에 저장되었습니다.'
    : '엑셀 템플릿이 성공적으로 다운로드되었습니다.'
  void $dialog.alert('success', '다운로드 완료', text, { brief: true })
}

export function tellUploadFailure(error: unknown, title: string, text: string): Promise<void> {
  const reasons = { 400: '잘못된 요청입니다.', 413: '파일 크기가 너무 큽니다.' }
  return showFailure(error, title, reasonOf(error, reasons, text))
}
