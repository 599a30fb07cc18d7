import { $dialog, mayExport, showFailure, saveWorkbook } from '@/core'
import type { OxygenPatientRow } from '../../oxygen/board/patient-row'
import MonthChoice from './MonthChoice.vue'

/** Asks for months and exports their patients of all stages. */
export async function exportMonths(year: number, months: readonly OxygenPatientRow[][]): Promise<void> {
  if (!mayExport()) return
  const chosen = await $dialog.form<number[]>(
    MonthChoice,
    { counts: months.map(({ length }) => length) },
    { title: '엑셀 출력 - 월 선택', ok: '출력', cancel: '취소', width: '560px' },
  )
  if (!chosen) return
  const fileName = `${year}년_월별_환자_그룹.xlsx`
  try {
    await saveWorkbook(fileName, {
      name: '월별 환자 현황',
      columns: [
        { header: '월', width: 10 },
        { header: '성함', width: 15 },
        { header: '청구상태', width: 14 },
      ],
      rows: chosen.flatMap((index) =>
        months[index].map(({ name, status }) => [`${index + 1}월`, name, status || '미등록']),
      ),
      isBoxed: true,
    })
  } catch (error) {
    return showFailure(error, '엑셀 출력 실패', '파일을 저장하지 못했습니다.')
  }
  await $dialog.alert('success', '엑셀 출력 완료', `${fileName} 파일이 다운로드되었습니다.`)
}
