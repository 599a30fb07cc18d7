/*
 * Exports the lists of the board as Excel workbooks, one file per chosen list. Each list is first
 * turned into a table of plain strings, then those that loaded are offered in a dialog. Saving
 * happens through the dialog's `store` callback, and the success message follows once the dialog
 * has returned the chosen keys. `chooseSome` and `RunBusy` also serve the export of documents.
 */
import type { RetrievalInspection } from '@bridge/server'
import { $dialog, saveWorkbook, showFailure, todayInKorea, type ExportTable } from '@/core'
import { dayOf } from '@/core/text/days'
import { ListExportSelectModal, type ExportListOption } from '@/shell/ui'
import { targetsOf, type Retrieval } from './inspections'
import type { CareBoard } from './useCareBoard'

/**
 * Either a field of the row or a function that computes the value from it.
 */
type Cell<Row> = keyof Row | ((row: Row) => unknown)
/**
 * The header does more than label the column: `sheet` looks it up in ENTERED to decide how a
 * missing value is written. Renaming a header there or here must therefore be done in both places.
 */
type Columns<Row> = readonly (readonly [header: string, cell: Cell<Row>, width?: number])[]

/** Filled in by staff: missing values stay empty instead of "-". */
const ENTERED = ['방문주기', '한전신청날짜', '진행상태']

/** A whole list, regardless of search and filters. Missing values are "-", as on the page. */
function sheet<Row extends object>(
  key: keyof CareBoard['lists'],
  name: string,
  rows: readonly Row[],
  columns: Columns<Row>,
): { key: keyof CareBoard['lists']; table: ExportTable } {
  // The test is for falsy values, so 0 and false count as missing just like "" and null. An empty
  // "진행상태" stays "", while an empty "성명" becomes "-".
  const textOf = (row: Row, header: string, cell: Cell<Row>) =>
    String((typeof cell === 'function' ? cell(row) : row[cell]) || (ENTERED.includes(header) ? '' : '-'))
  return {
    key,
    table: {
      name,
      columns: columns.map(([header, , width]) => ({ header, width })),
      rows: rows.map((row) => columns.map(([header, cell]) => textOf(row, header, cell))),
    },
  }
}
/**
 * The check results are not copied into the row's own fields, so these columns read them from the
 * server record.
 */
const checked = (name: keyof RetrievalInspection) => (row: Retrieval) => row.record[name]

/**
 * Each key must name a list of the board, because exportLists uses it to look up that list's load
 * error. The rows of "filter" come from `targets` instead and pass through targetsOf, so the file
 * has urgent targets first.
 */
function exportSheets({ lists, targets }: CareBoard) {
  return [
    sheet('customer', '고객명단', lists.customer.all, [
      ['성명', 'name'],
      ['관리번호', 'oxyNumber'],
      ['제품명', 'oxyName'],
      ['구분', 'rentalType'],
      ['대여시작일', 'startDate'],
      ['대여종료일', 'endDate'],
    ]),
    sheet('terminated', '해지자', lists.terminated.all, [
      ['성명', 'name', 18],
      ['관리번호', 'oxyNumber', 26],
      ['제품명', 'oxyName', 24],
      ['주민번호', 'ssn', 16],
      ['전화번호', 'phone', 16],
      ['등록일', 'regDate', 13],
      ['만료일', 'expDate', 13],
      ['주소', 'address', 45],
    ]),
    sheet('retrievalInspection', '회수제품점검', lists.retrievalInspection.all, [
      ['점검일', 'inspectionDate'],
      ['회수일자', 'returnDate'],
      ['점검자', 'inspector'],
      ['제품명', 'productName'],
      ['제품바코드', 'productBarcode'],
      ['먼지제거', checked('dust_removal')],
      ['소독제도포', checked('disinfectant')],
      ['외관세척', checked('exterior_cleaning')],
      ['1차필터', checked('primary_filter')],
      ['2차필터', checked('secondary_filter')],
      ['O2농도', checked('o2_concentration')],
      ['유량계', checked('flow_meter')],
      ['진동', checked('vibration')],
      ['소음', checked('noise')],
      ['경보', checked('alarm')],
      ['판정', checked('judgment')],
      ['비고', checked('notes')],
    ]),
    sheet('product', '제품현황', lists.product.all, [
      ['제품명', 'productName'],
      ['제품바코드', 'barcode'],
      ['구분', 'rentalType'],
      ['등록일', 'regDate'],
      ['대여자', 'renter'],
    ]),
    sheet('inventory', '재고현황', lists.inventory.all, [
      ['제품명', 'productName'],
      ['제품바코드', 'barcode'],
      ['구분', 'rentalType'],
      ['등록일', 'regDate'],
    ]),
    sheet('filter', '점검대상', targetsOf(targets.all), [
      ['구분', 'inspectionType'],
      ['방문주기', 'visitCycle'],
      ['교체예정일', 'replaceDate'],
      ['제품바코드', ({ barcodes }) => barcodes.join(', ')],
      ['제품명', ({ productNames }) => productNames.join(', ')],
      ['주민등록번호', 'ssn'],
      ['성명', 'name'],
      ['주소', 'address'],
      ['진행상태', 'status'],
    ]),
    sheet('electricDiscount', '전기세 감면', lists.electricDiscount.all, [
      ['대여자', 'patient_name'],
      ['처방시작일', ({ rental_start }) => dayOf(rental_start)],
      ['처방종료일', ({ rental_end }) => dayOf(rental_end)],
      ['한전신청날짜', ({ kepco_apply_date }) => dayOf(kepco_apply_date)],
    ]),
    sheet('basicRecipient', '기초수급자', lists.basicRecipient.all, [
      ['대여자', 'name'],
      ['구분', () => '기초'],
      ['관리번호', 'oxyNumber'],
      ['제품명', 'productName'],
    ]),
  ]
}

/**
 * `title`, `ok` and `store` go to the dialog itself, the rest to the form inside it.
 */
interface Choosing {
  title: string
  hint: string
  ok: string
  preselectAll?: boolean
  /** Returns false after a failure, which it has reported. */
  store?: (keys: string[]) => Promise<boolean>
}
/** Returns the chosen keys, or null if the user cancels. */
export const chooseSome = (
  options: readonly ExportListOption[],
  { title, ok, store, ...choosing }: Choosing,
): Promise<string[] | null> =>
  $dialog.form(ListExportSelectModal, { options, ...choosing }, { title, ok, width: '560px', store })

/** Runs `work` while the button shows that it is busy. */
export type RunBusy = <Result>(work: () => Promise<Result>) => Promise<Result>

/** Saves each chosen list as a workbook. */
export async function exportLists(board: CareBoard, runBusy: RunBusy): Promise<void> {
  // The tables are built once, right after this wait. Rows that change while the dialog is open do
  // not reach the files.
  await runBusy(board.whenLoaded)
  const all = exportSheets(board)
  // A list that failed to load would be exported as empty.
  const sheets = all.filter(({ key }) => !board.lists[key].error)
  // The hint mentions left-out lists just when the error filter has removed at least one.
  const isWhole = sheets.length === all.length
  const hint = `출력할 대시보드 목록을 선택하세요.${isWhole ? '' : ' 불러오지 못한 목록은 빠져 있습니다.'}`
  // Turns 2027-01-15 into 20270115, which gives names such as 고객명단_20270115.xlsx.
  const today = todayInKorea().replaceAll('-', '')
  const store = (keys: string[]) => runBusy(() => saveSheets(keys))
  async function saveSheets(keys: string[]) {
    try {
      // Files are saved one after another in the order of the sheets, not of the chosen keys. The
      // first failure ends the loop, and files saved before it remain.
      for (const { key, table } of sheets) {
        // The demo account sees these lists in full, so it may export them.
        if (keys.includes(key)) await saveWorkbook(`${table.name}_${today}.xlsx`, table, { openToAll: true })
      }
      return true
    } catch (error) {
      await showFailure(error, '출력 실패', '엑셀 출력 중 오류가 발생했습니다.')
      return false
    }
  }
  const chosen = await chooseSome(
    sheets.map(({ key, table }) => ({ key, name: table.name, count: table.rows.length })),
    { title: '목록 출력', hint, ok: '엑셀 출력', store },
  )
  // Null means that the user cancelled, so no success message may follow.
  if (!chosen) return
  await $dialog.alert('success', '출력 완료', `${chosen.length}개 파일이 저장되었습니다.`, { brief: true })
}
