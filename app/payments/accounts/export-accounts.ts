/*
 * Saves the listed virtual accounts as an Excel file after the user has agreed. The rows go to the
 * server or, in the desktop program, to its host, and either way a failure is thrown to
 * `saveAccounts`, which shows it. Without the right to export, nothing happens.
 */
import type { VirtualAccountRecord } from '@bridge/server'
import { $dialog, ask, desktop, fileMinute, mayExport, RefusedPayload, saveFile, showFailure } from '@/core'

/** The server creates the workbook; in the desktop program the host downloads it. Returns its path. */
async function saveFromServer(
  fileName: string,
  data: readonly VirtualAccountRecord[],
): Promise<string | false> {
  const host = desktop()
  if (!host) return saveFile(fileName, await ask('POST /downloadVirtualExcel', { data }, { silent: true }))
  const workbook = await host.downloadVirtualExcel(data)
  // A failed download is passed on as the result, so the next check covers both steps and nothing
  // is saved without a workbook.
  const saved = workbook.success ? await host.saveFile(fileName, workbook.base64Data) : workbook
  if (!saved.success) throw new RefusedPayload(`데스크톱 앱에서 다운로드하지 못했습니다: ${saved.error}`)
  return saved.filePath
}

/** Exports the accounts, also those that the page groups in one row. */
export async function saveAccounts(rows: readonly VirtualAccountRecord[]): Promise<void> {
  if (!mayExport()) return
  const text = '현재 조회된 가상계좌 목록을 엑셀로 다운로드합니다.'
  const question = { kind: 'info', title: '엑셀 다운로드', text, ok: '다운로드', cancel: '취소' } as const
  if ((await $dialog.confirm(question)) !== 'ok') return
  if (!rows.length) {
    return $dialog.alert('info', '데이터 없음', '선택한 조건에 해당하는 데이터가 없습니다.', {
      button: '확인',
    })
  }
  const busy = $dialog.busy('엑셀 파일 생성 중...')
  try {
    const path = await saveFromServer(`가상계좌목록_${fileMinute()}.xlsx`, rows)
    const isHosted = Boolean(desktop())
    const text = isHosted ? `파일이 저장되었습니다\n${path}` : '엑셀 파일이 다운로드되었습니다.'
    // Not awaited, so `finally` closes the busy dialog without waiting for this message.
    void $dialog.alert('success', '다운로드 완료', text, { brief: !isHosted })
  } catch (error) {
    await showFailure(error, '다운로드 실패', '엑셀 파일 다운로드 중 오류가 발생했습니다.')
  } finally {
    busy.close()
  }
}
