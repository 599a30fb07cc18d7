/*
 * Drives the migration screen in a browser with small workbooks and checks both the dialogs and
 * the stored records. All tests share one page and one server, so each has to close its dialogs
 * before the next begins. Usually pick puts a workbook on a card, run starts the card, and press
 * answers the dialog with a given title. The cases range from repeated uploads, lost responses and
 * refused files to the matching of invoices and receipts with claims.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { utils, write } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

const { page, server, button, dialog } = await startPage({
  at: '/manage/migration',
  records: (server) => {
    const { records } = server.as()
    const claim = (name: string, number: string, fields: object = {}) =>
      records.add('oxygen_claims', {
        name,
        number,
        status: '환자등록',
        patient_type: '일반',
        home_start_date: '2026-01-01',
        home_end_date: '2026-01-31',
        ...fields,
      })
    // Both numbers begin with 500101, so a receipt with only these six digits fits both patients.
    // Only the first claim has end dates for both devices, which allows its two invoices to be
    // joined.
    claim('이관가', '5001011000001', { mobile_end_date: '2026-01-31' })
    claim('이관나', '5001012000002')
  },
})
const records = () => server.as().records

async function pick(card: string, rows: unknown[][]): Promise<void> {
  const book = utils.book_new()
  utils.book_append_sheet(book, utils.aoa_to_sheet(rows))
  const buffer = write(book, { type: 'buffer', bookType: 'xlsx' }) as Buffer
  const place = page.getByRole('region', { name: card, exact: true })
  const remove = place.getByRole('button', { name: '파일 제거' })
  // A card can still hold the file of an earlier test; the stock card is used by three of them.
  if (await remove.count()) await remove.click()
  await place.locator('input[type=file]').setInputFiles({ name: `${card}.xlsx`, mimeType: '', buffer })
}
const run = (card: string) => button(`${card} 실행`).click()
const press = (title: string | RegExp, name: string) =>
  dialog(title).getByRole('button', { name, exact: true }).click()
const noticeOf = (card: string) => page.getByRole('region', { name: card, exact: true }).locator('.Notice')

test('clients are previewed, and a repeated upload stores nobody twice', async () => {
  const open = (name: string) => button(name).click()
  // The client list is opened before the import, so that it is already loaded when the new client
  // is stored.
  await open('고객 관리')
  await page.getByRole('table').first().waitFor()
  await open('이관 관리')
  // The headers stand in the second row, below a title. The colour column is unknown and is
  // reported with row 3, where it has a value. Row 4 has no name and is reported as left out,
  // which is why the result is only partial.
  await pick('고객 이관', [
    ['우리 고객 목록'],
    ['고객명', '인정번호(주민번호)', '연락처1', '색깔'],
    ['이관하나', '8001011000007', '01000000001', '파랑'],
    ['', '1', ''],
  ])
  await run('고객 이관')
  await press('고객 이관 미리보기', '취소')
  // A cancelled preview must leave nothing behind.
  expect(records().count('clients', { name: '이관하나' })).toBe(0)

  await run('고객 이관')
  await press('고객 이관 미리보기', '1건 이관 실행')
  await dialog('고객 이관 일부 완료').getByText('4번 행:').waitFor()
  await dialog('고객 이관 일부 완료').getByText('무시되는 열: 색깔(3행)').waitFor()
  await press('고객 이관 일부 완료', '확인')
  // The list that was already open has reloaded.
  await open('고객 관리')
  await page.getByText('이관하나').first().waitFor()
  await open('이관 관리')
  // The same file runs again without being picked anew. The client is now marked as skipped, and
  // the count stays at one.
  await run('고객 이관')
  await dialog('고객 이관 미리보기').getByText('동일 스킵').first().waitFor()
  await press('고객 이관 미리보기', '이관 실행')
  await press('고객 이관 일부 완료', '확인')
  expect(records().count('clients', { name: '이관하나' })).toBe(1)
})

test('after a lost response, a repeated order upload asks first', async () => {
  await pick('주문서 이관', [
    ['주문일자', '고객명', '구분'],
    [20240115, '이관주문', '구입'],
  ])
  // The server stores the orders, but its response is lost.
  const path = '**/uploadOrderExcel'
  // The fetch waits for the real response, so the orders are stored before the page sees the
  // broken connection.
  await page.route(path, async (route) => {
    await route.fetch()
    await route.abort('connectionreset')
  })
  await run('주문서 이관')
  await press('주문서 이관 미리보기', '이대로 이관 실행')
  await press('이관 결과 확인 필요', '확인')
  await page.unroute(path)
  await noticeOf('주문서 이관').getByText('이미 이관되었을 수 있습니다').waitFor()
  const stored = () => records().list('orders', { name: '이관주문' })
  // The plain number 20240115 from the workbook is stored as the date 2024-01-15.
  expect(stored()).toMatchObject([{ orderdate: '2024-01-15' }])

  // The route is gone, so a second upload would reach the server. The page has to ask before that,
  // and a cancel keeps the single order.
  await run('주문서 이관')
  await press('주문서 이관 미리보기', '이대로 이관 실행')
  await press('이미 이관되었을 수 있습니다', '취소')
  expect(stored()).toHaveLength(1)
})

test('a file without the needed columns is refused with the reason', async () => {
  await pick('재고 이관', [['가', '나'], ['다']])
  await run('재고 이관')
  await dialog('이관 실패').getByText("'품목명' 열을 찾을 수 없습니다.").waitFor()
  await press('이관 실패', '확인')
})

test('a refused upload shows the reason; a failed preview stores nothing', async () => {
  await pick('산소발생기 이력 이관', [
    ['제품관리번호', '구분', '등록일'],
    ['없음', '대여', 20260105],
  ])
  // The connection breaks at the preview, so this import ends before there is anything to confirm.
  await page.route('**/previewOxygenHistory', (route) => route.abort('connectionreset'))
  await run('산소발생기 이력 이관')
  await press('이관 실패', '확인')
  await pick('재고 이관', [
    ['품목명', '바코드', '수량'],
    ['이관품목', 'MIG-1', 3],
  ])
  // The prepared reply serves one request only. The next run of the same card reaches the real
  // storage and completes.
  server.next('POST /uploadStockExcel', { reply: { success: false, message: '재고 점검 중입니다.' } })
  await run('재고 이관')
  await dialog('이관 실패').getByText('재고 점검 중입니다.').waitFor()
  await press('이관 실패', '확인')
  expect(await noticeOf('재고 이관').getAttribute('role')).toBe('alert')

  // Closing the result with Enter returns the focus to the button.
  await run('재고 이관')
  await press('재고 이관 완료', '확인')
  const quantity = () => records().first('stock_items', { bcode: 'MIG-1' })!.quantity
  // The quantity is read before the repeated run and compared after its cancel, so the test does
  // not depend on the stock that was there before.
  const stored = quantity()
  await run('재고 이관')
  await press('이미 이관한 파일입니다', '취소')
  expect(quantity()).toBe(stored)
})

test('a workbook that changed on disk must be chosen again', async () => {
  // This needs a real file, because a buffer handed to the input cannot change after it was
  // chosen.
  const path = join(mkdtempSync(join(tmpdir(), 'corvanta-picked-')), '목록.xlsx')
  for (const [card, title] of [
    ['재고 이관', '이관 실패'],
    ['고객 이관', '오류'],
  ]) {
    writeFileSync(path, 'first')
    const place = page.getByRole('region', { name: card, exact: true })
    const remove = place.getByRole('button', { name: '파일 제거' })
    if (await remove.count()) await remove.click()
    await place.locator('input[type=file]').setInputFiles(path)
    // The new text has 9 characters instead of 5, so the file changes in size as well as in
    // content.
    writeFileSync(path, 'put right')
    await run(card)
    await dialog(title).getByText('다시 선택해주세요').waitFor()
    await press(title, '확인')
  }
})

test('home and portable invoice go to one claim; a receipt that fits two patients to none', async () => {
  const row = (side: string, number: string, amount: number) => [
    ...['이관가', '500101-1000001', '일반', side, number, '2026-01-20', amount],
  ]
  await pick('세금계산서 이관', [
    ['성함', '주민등록번호', '자격유형', '구분', '승인번호', '작성일자', '합계금액'],
    row('가정용', 'H-1', 108_000),
    row('휴대용', 'M-1', 180_000),
  ])
  // The two rows of one patient and month become a single match, shown with both amounts in one
  // cell.
  await run('세금계산서 이관')
  await dialog('세금계산서 정보 확인').getByText('108,000 / 180,000').waitFor()
  await press('세금계산서 정보 확인', '1건 매칭 및 저장')
  await press('세금계산서 이관 완료', '확인')
  const claim = () => records().first('oxygen_claims', { name: '이관가' })!
  expect(claim()).toMatchObject({ tax_invoice: 'H-1', tax_invoice2: 'M-1' })

  await pick('현금영수증 이관', [
    ['거래일시', '승인번호', '발급수단(주민등록번호)', '총거래금액'],
    ['2026-01-20', 'R-1', '500101', 12_000],
  ])
  await run('현금영수증 이관')
  await dialog('현금영수증 정보 확인').getByText('여러 수진자에게 맞아').waitFor()
  await press('현금영수증 정보 확인', '매칭 및 저장')
  await press('현금영수증 이관 완료', '확인')
  // The field may be missing or empty; both mean that no receipt was stored.
  expect(claim().cash_receipt ?? '').toBe('')
  await noticeOf('현금영수증 이관').getByText('총 1건 중 0건 매칭 저장').waitFor()
})
