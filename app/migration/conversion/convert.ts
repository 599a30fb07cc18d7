/*
 * Leads the user from another program's workbook to one that our imports read. After a category
 * and a file are chosen, the server maps the rows, `tidyRecords` normalizes them here, and the
 * user sees the warnings before the server builds the workbook to be saved. Leaving any of the
 * dialogs ends the run quietly. Errors after the choice of file, from reading to saving, meet in a
 * single failure message.
 */
import { describeUnreadParts } from '@bridge/imports/read-rows'
import type { SheetContent } from '@bridge/imports/read-sheet'
import type { ConversionWarning } from '@bridge/server'
import { $dialog, ask, isDesktop, saveFile, showFailure, todayInKorea, withBusyDialog } from '@/core'
import { readSheet } from '@/shell/imports'
import { LONG_REQUEST } from '../long-request'
import ConversionOutcome from './ConversionOutcome.vue'
import SourceForm from './SourceForm.vue'
import { DOUBTS, MIGRATION_TARGET_HEADERS, tidyRecords, type MappedRecord } from './tidy'

/**
 * The first rows go out twice: as this short sample, and again within the full data.
 */
const SAMPLE_ROWS = 100
/**
 * The most rows converted in one run; the rest are left out and reported as an error.
 */
const MOST_ROWS = 1000
/**
 * Each name must also be a key of `MIGRATION_TARGET_HEADERS`. The compiler does not check this,
 * and a name without a key would be sent without target fields.
 */
const CATEGORIES = ['주문서', '재고', '고객', '산소발생기 이력', '현금영수증', '세금계산서']
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

interface Analysis {
  data: MappedRecord[]
  warnings: ConversionWarning[]
}

/** Maps the rows to the headers of our template. */
async function analyzeExcelWithChatGPT(sheet: SheetContent, category: string): Promise<Analysis> {
  const headers = MIGRATION_TARGET_HEADERS[category]
  // Empty cells become null instead of being dropped, so the remaining cells keep their column
  // positions.
  const rows = sheet.rows.map(({ cells }) => cells.map((cell) => cell || null))
  const request = {
    sourceExcelData: rows.slice(0, SAMPLE_ROWS),
    fullSourceData: rows.slice(0, MOST_ROWS),
    category,
    targetFields: headers,
    fixedHeaders: headers,
  }
  const { mappedData, warnings } = await ask('POST /analyzeExcel', request, LONG_REQUEST)
  // 1,250 rows give 250 and the message below; up to 1,000 rows give zero or less and no message.
  const cut = rows.length - MOST_ROWS
  const tooMany = {
    type: 'error' as const,
    message: `원본이 ${rows.length}행이라 상한(${MOST_ROWS}행)을 넘어 ${cut}행이 변환에서 제외되었습니다. 파일을 나눠서 변환해주세요.`,
  }
  const unread = describeUnreadParts(sheet).map((message) => ({ type: 'warning' as const, message }))
  // The lost rows come first, then the parts that could not be read, then the server's own
  // warnings. The array is new, so the caller may add to it.
  return { data: mappedData ?? [], warnings: [...(cut > 0 ? [tooMany] : []), ...unread, ...(warnings ?? [])] }
}

/** Creates the workbook and saves it. */
async function generateTemplateFile(records: readonly MappedRecord[], category: string): Promise<void> {
  const headers = MIGRATION_TARGET_HEADERS[category]
  // The extra column is added at the end, and only if some row has a doubt. Otherwise the workbook
  // has exactly the headers of the template.
  const fixedHeaders = records.some((record) => DOUBTS in record) ? [...headers, DOUBTS] : headers
  const { base64Data, fileName } = await ask(
    'POST /generateStyledExcel',
    { mappedData: [...records], category, fixedHeaders },
    LONG_REQUEST,
  )
  // `atob` returns one character per byte, so the character codes are the bytes of the file.
  const bytes = Uint8Array.from(atob(base64Data), (sign) => sign.charCodeAt(0))
  const name = fileName || `${category}_이관템플릿_${todayInKorea()}.xlsx`
  const path = await saveFile(name, new Blob([bytes], { type: TYPE }))
  // Without a path the success message would be wrong, so the run ends silently.
  if (!path) return
  await $dialog.alert(
    'success',
    '다운로드 완료',
    isDesktop() ? `파일이 저장되었습니다\n${path}` : '엑셀 파일이 성공적으로 다운로드되었습니다.',
  )
}

/** Converts the workbook of another program into one that our imports read. */
export async function convertTemplate(): Promise<void> {
  const category = await $dialog.prompt({
    title: '카테고리 선택',
    text: '데이터를 이관할 카테고리를 선택해주세요.',
    type: 'select',
    options: CATEGORIES.map((value) => ({ value, label: value })),
    value: CATEGORIES[0],
    ok: '다음',
  })
  if (!category) return
  const file = await $dialog.form<File>(
    SourceForm,
    {},
    { title: '엑셀 파일 업로드', ok: '변환 시작', width: '500px' },
  )
  if (!file) return
  try {
    const text = 'AI가 엑셀 데이터를 분석 중입니다.\n잠시만 기다려주세요.'
    // The file is read inside the busy dialog as well, so the user sees progress from the start.
    const { data, warnings } = await withBusyDialog('데이터 분석 중...', text, async () =>
      analyzeExcelWithChatGPT(await readSheet(file), category),
    )
    const { records, doubtful } = tidyRecords(category, data)
    // Doubts count as a warning, not an error: the rows are kept, and their column tells the user
    // what to correct in the file.
    if (doubtful) {
      const message = `${doubtful}개 행에 확인할 값이 있습니다. 파일의 "${DOUBTS}" 열에 적어 두었습니다.`
      warnings.push({ type: 'warning', message })
    }
    // An error does not prevent the file. It changes the look of the dialog and asks the user to
    // read the warnings first.
    const hasFault = warnings.some(({ type }) => type === 'error')
    const question = `${hasFault ? '경고를 확인 후 ' : ''}엑셀 파일을 생성하시겠습니까?`
    const answer = await $dialog.form(
      ConversionOutcome,
      { count: records.length, warnings, question },
      { kind: hasFault ? 'warning' : 'success', title: '분석 완료', ok: '파일 생성' },
    )
    if (answer) await generateTemplateFile(records, category)
  } catch (error) {
    await showFailure(error, '오류', '템플릿 변환 중 오류가 발생했습니다.')
  }
}
