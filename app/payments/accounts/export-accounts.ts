import type { VirtualAccountRecord } from '@bridge/server'
import { $dialog, escapeHtml, mayExport, saveWorkbook, tellFailure, type ExportTable } from '@/core'
import { dayOf } from '@/core/days'
import { amountOf, formatBankName, paidAt, stateOf } from './record'

export const accountSheet = (rows: readonly VirtualAccountRecord[]): ExportTable => ({
  name: '가상계좌',
  columns: [
    { header: '등록일', width: 12 },
    { header: '고객명', width: 14 },
    { header: '인정번호', width: 16 },
    { header: '연락처', width: 16 },
    { header: '은행', width: 10 },
    { header: '가상계좌번호', width: 20 },
    { header: '입금시작일', width: 12 },
    { header: '입금마감일', width: 12 },
    { header: '항목명', width: 14 },
    { header: '입금금액', width: 14, isAmount: true },
    { header: '입금여부', width: 12 },
    { header: '입금일시', width: 20 },
    { header: '발송횟수', width: 10 },
    { header: '비고', width: 30, wrap: true },
  ],
  rows: rows.map((row) => [
    dayOf(row.PAYMASDT),
    row.CUSNM,
    row.CONTENT1,
    row.MOBILENO,
    formatBankName(row),
    row.VANO,
    dayOf(row.RCPSTARTDT),
    dayOf(row.RCPENDDT),
    row.PAYITEMNM,
    amountOf(row),
    stateOf(row),
    paidAt(row),
    row.send_count,
    row.txt,
  ]),
})

const two = (part: number) => String(part).padStart(2, '0')
/** "가상계좌목록_20260304_0905.xlsx" */
export const accountFileName = (now: Date): string =>
  `가상계좌목록_${now.getFullYear()}${two(now.getMonth() + 1)}${two(now.getDate())}_${two(now.getHours())}${two(now.getMinutes())}.xlsx`

/** Every account of the chosen state, also those that the page folds away. */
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
  const fileName = accountFileName(new Date())
  try {
    await saveWorkbook(fileName, accountSheet(rows))
  } catch (error) {
    return tellFailure(error, '다운로드 실패', '엑셀 파일 다운로드 중 오류가 발생했습니다.')
  } finally {
    busy.close()
  }
  const html = `파일이 저장되었습니다<br><small>${escapeHtml(fileName)}</small>`
  await $dialog.alert('success', '다운로드 완료', undefined, { html, brief: true })
}
