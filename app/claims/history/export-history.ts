import {
  $dialog,
  $toast,
  desktop,
  mayExport,
  printTable,
  saveTablePdf,
  saveWorkbook,
  todayInKorea,
  withBusyDialog,
  type ExportTable,
} from '@/core'
import { ListExportSelectModal, type ExportListOption } from '@/shell/ui'
import { formatKstDateTime, STATUS_FILTERS, type HistoryFilter } from './history-row'

const fileName = (name: string, ending: string) => `${name}_${todayInKorea().replaceAll('-', '')}.${ending}`
const savedAs = (name: string) => `다운로드 폴더에 저장했습니다.\n${name}`

/** Asks for a tab and saves it as a workbook. */
export async function exportToExcel(
  options: readonly ExportListOption[],
  defaultKey: string,
  sheetOf: (key: string) => ExportTable,
): Promise<void> {
  if (!mayExport()) return
  async function store([key]: string[]) {
    const sheet = sheetOf(key)
    const name = fileName(sheet.name, 'xlsx')
    await saveWorkbook(name, sheet)
    $toast.success('엑셀 저장 완료', savedAs(name))
    return true
  }
  const hint = '내보낼 탭을 하나 고르세요. 상태·기간·검색 조건과 정렬은 화면 그대로입니다.'
  await $dialog.form(
    ListExportSelectModal,
    { options, defaultKey, hint, single: true },
    { title: '엑셀로 내보내기', ok: '엑셀 저장', width: '560px', store },
  )
}

/** The filter, as text for the header of a printed list. */
export function conditionsOf({ status, days, name }: HistoryFilter, count?: number): string[] {
  const label = STATUS_FILTERS.find(({ value }) => value === status)!.label
  return [
    ...(count === undefined ? [] : [`${count}건`]),
    ...(status === 'all' ? [] : [`상태 ${label}`]),
    ...(days.start && days.end ? [`접수일 ${days.start} ~ ${days.end}`] : []),
    ...(name ? [`검색 "${name}"`] : []),
    `출력 ${formatKstDateTime(new Date())}`,
  ]
}

const LONG_PRINT_ROWS = 300
const ROWS_PER_PAGE = 30

async function confirmLongPrint(count: number): Promise<boolean> {
  if (count <= LONG_PRINT_ROWS) return true
  const pages = Math.ceil(count / ROWS_PER_PAGE)
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '내역이 많습니다',
    text: `${count.toLocaleString('ko-KR')}건 · 약 ${pages}쪽입니다.\n상태·기간·검색으로 줄이거나 엑셀로 내보내는 편이 빠릅니다.`,
    ok: '그대로 진행',
    cancel: '취소',
    focus: 'cancel',
  })
  return answer === 'ok'
}

/** Saves a tab as PDF; a plain browser opens its print dialog instead. */
export async function saveAsPdf(sheet: ExportTable): Promise<void> {
  if (!mayExport() || !(await confirmLongPrint(sheet.rows.length))) return
  try {
    if (!desktop()) {
      $toast.info('인쇄 창에서 「PDF로 저장」을 고르세요')
      return void (await printTable(sheet))
    }
    const name = fileName(sheet.name, 'pdf')
    await withBusyDialog('PDF로 저장 중...', '', () => saveTablePdf(name, sheet))
    $toast.success('PDF 저장 완료', savedAs(name))
  } catch (error) {
    const { message } = error as Error
    console.error('청구내역 PDF 저장 실패:', message)
    $toast.error('PDF 저장 실패', message || '알 수 없는 오류')
  }
}
