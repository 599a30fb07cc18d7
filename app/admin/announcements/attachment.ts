/*
 * Fetches an announcement's file, saves it and reports the outcome; errors from both steps end in
 * the same dialog.
 */
import { $dialog, ask, saveFile, showFailure, withBusyDialog } from '@/core'

/** Downloads an announcement's file. The demo login may do this, too. */
export async function download(id: number, name: string): Promise<void> {
  try {
    const saved = await withBusyDialog('파일 다운로드 중...', '', async () => {
      const file = await ask('GET /announcements/:id/download', { id }, { silent: true })
      return saveFile(name, file, { openToAll: true })
    })
    // A slash or backslash marks the result as a path worth showing.
    const isPath = saved && /[/\\]/.test(saved)
    const text = isPath ? `파일이 저장되었습니다: ${saved}` : `${name} 파일이 다운로드되었습니다.`
    await $dialog.alert('success', '다운로드 완료', text)
  } catch (error) {
    await showFailure(error, '다운로드 실패', '파일을 다운로드하는데 실패했습니다.')
  }
}
