/*
 * Runs the care board in a browser against a test server whose records `rentOut` creates
 * beforehand. The tests share one page and one set of records and run in order, so they close
 * their dialogs and reset their filters, and later ones see what earlier ones changed. Refusals
 * and delays are arranged with `server.next`; a colleague's change is written straight to
 * `records`, behind the page's back.
 */
import { expect, test } from 'vitest'
import { registerUnit } from '../../../server/effects'
import { dayText, monthsLater } from '../../../server/engine'
import { placeOrder } from '../../../server/orders/order'
import type { TestServer } from '../../../server/testing/server'
import { cutTexts } from '@/testing/cut-texts'
import { startPage } from '@/testing/start-page'

const today = dayText()
const { page, server, button, dialog } = await startPage({ at: '/claim/dashboard', records: rentOut })
const { records } = server.as()

/** Registers a unit and returns the order line that rents it. */
function addUnit(server: TestServer, number: string, kind: '가정용' | '휴대용') {
  // The unit has to be registered first, because the order line needs the `num` of its stock item,
  // which is found by the barcode.
  registerUnit(server.as(), { number, name: '발생기', kind })
  const { num: id } = server.as().records.first('stock_items', { bcode: number })!
  return { id, quantity: 1, rentprice: 120_000, selected_target: '대여', options: { bcode: [number] } }
}
function addOrder(server: TestServer, name: string, number: string, units: object[]) {
  const period = { orderdate: today, rental_start: today, rental_end: monthsLater(today, 12) }
  const fields = { name, number, rental_type: 'o', phone1: '01011112222', ...period }
  return placeOrder(server.as(), fields, units).order
}

function rentOut(server: TestServer) {
  const unit = addUnit.bind(null, server)
  const order = addOrder.bind(null, server)
  // Two patients share the name 김하늘 but have different numbers, so tests pick them by unit: H-1 or
  // H-2.
  order('김하늘', '2801011234567', [unit('H-1', '가정용')])
  const collected = order('김하늘', '5001011234567', [unit('H-2', '가정용')])
  // Both kinds in one order make this the only patient found under 동시접수.
  const { num } = order('이바다', '6001012234567', [unit('H-3', '가정용'), unit('P-3', '휴대용')])
  // Registered but not rented, so it stays in stock. Its long name serves the test for cut-off
  // texts, and its empty memo the one for conflicting memos.
  registerUnit(server.as(), { number: 'S-1', name: '숨결 가정용 산소발생기 HC-500', kind: '가정용' })
  const { records } = server.as()
  records.add('inspection_targets', {
    inspection_type: '정기점검',
    visit_cycle: '3개월',
    oxy_number: 'H-3',
    patient_name: '이바다',
    replace_date: '2026-01-31',
    order_id: num,
  })
  const visited = { visit_cycle: '3개월', oxy_number: 'H-2', patient_name: '김하늘', order_id: collected.num }
  records.add('inspection_targets', visited)
  records.add('electric_discounts', { patient_name: '이바다', oxy_number: 'H-3', order_id: num })
  // One 김하늘 has only a personal number here and the other only a unit number, so the card has to
  // tell them apart by birth date in one row and by unit in the other.
  records.add('electric_discounts', { patient_name: '김하늘', patient_ssn: '2801011234567' })
  records.add('electric_discounts', { patient_name: '김하늘', oxy_number: 'H-2' })
  for (const patient_name of ['박노을', '한여울']) records.add('basic_recipients', { patient_name })
  // Two inspections of the same unit, which must give one row in the card.
  for (const noise of ['X', 'O'])
    records.add('retrieval_inspections', { product_barcode: 'H-9', noise, judgment: '합격' })
}

const card = (title: string) =>
  page.locator('.CareCard').filter({ has: page.getByRole('heading', { name: title }) })
const rowsOf = (title: string) => card(title).locator('tbody [data-row]')
const rowOf = (title: string, text: string | RegExp) => rowsOf(title).filter({ hasText: text })

test('long product names are not cut off with three cards side by side', async () => {
  const names = page.locator('.CareCard td').filter({ hasText: 'HC-500' })
  await names.first().waitFor()
  expect(await cutTexts(names)).toEqual([])
  const tops = await page
    .locator('.CareCard')
    .evaluateAll((cards) => cards.map((card) => (card as HTMLElement).offsetTop))
  // Cards side by side have the same `offsetTop`, so exactly three must share that of the first.
  expect(tops.filter((top) => top === tops[0])).toHaveLength(3)
})

test('namesakes have separate rows; a search waits for Enter, a filter does not', async () => {
  // `count()` does not wait, so a row of the loaded list is awaited before counting.
  await rowOf('고객명단', 'H-3, P-3').getByText('동시접수').waitFor()
  expect(await rowOf('고객명단', '김하늘').count()).toBe(2)
  for (const name of ['김하늘 28.01.01', '김하늘 H-2']) await rowOf('전기세 감면', name).waitFor()
  const search = card('고객명단').getByRole('searchbox')
  await search.fill('h-2')
  // Still all three rows, two of 김하늘 and one of 이바다, because typing alone does not search. After
  // Enter, "h-2" finds H-2 in spite of the small letter.
  expect(await rowsOf('고객명단').count()).toBe(3)
  await search.press('Enter')
  await expect.poll(() => rowsOf('고객명단').count()).toBe(1)
  // No Enter follows here, yet 이바다, who does not match "h-2", has to appear once the filter is
  // chosen.
  await search.fill('')
  await card('고객명단').getByLabel('구분').selectOption('동시접수')
  await expect.poll(() => rowsOf('고객명단').allInnerTexts()).toEqual([expect.stringContaining('이바다')])
  // The next tests use the same page and need the full list.
  await card('고객명단').getByLabel('구분').selectOption('전체')
})

test('a birth year of 1928 is not shown as 2028', async () => {
  // The number begins with 280101, and its seventh digit, 1, stands for a birth in the 1900s. The
  // two digits of the year alone would leave the century open.
  await rowOf('고객명단', 'H-1').click()
  await button('선택').click()
  await dialog(/환자관리카드/)
    .getByText('1928-01-01')
    .first()
    .waitFor()
  await page.keyboard.press('Escape')
  await dialog(/환자관리카드/).waitFor({ state: 'detached' })
})

test('a rejected change is reverted; a completed inspection shows its next date', async () => {
  const target = rowOf('점검대상', '이바다')
  const choose = async (status: string) => {
    await target.getByRole('combobox').click()
    await page.getByRole('option', { name: status }).click()
  }
  server.next('PUT /updateInspectionStatus', { refused: 409, reply: { message: '이미 처리되었습니다.' } })
  await choose('진행중')
  await dialog('상태 변경 실패').getByText('이미 처리되었습니다.').waitFor()
  await button('확인').click()
  // The dropdown has to return to the stored status after the refusal.
  expect(await target.getByRole('combobox').innerText()).toBe('대기')

  await choose('완료')
  // Three months after 2026-01-31 would be April 31. As April has 30 days, the expected date rolls
  // over to May 1 instead of stopping at April 30.
  await dialog('점검 완료 처리').getByText('2026-05-01').waitFor()
  await button('완료 처리').click()
  await target.getByText('2026-05-01').waitFor()
  // The same row now stands for the next visit, so it is waiting again and does not show 완료.
  expect(await target.getByRole('combobox').innerText()).toBe('대기')

  const day = rowOf('전기세 감면', '이바다').getByLabel('한전신청날짜')
  server.next('PUT /updateElectricDiscountKepcoDate', { refused: 409, reply: {} })
  await day.fill('2026-03-01')
  await day.press('Enter')
  await dialog('수정 실패').getByRole('button').click()
  await expect.poll(() => day.inputValue()).toBe('')
  // The first discount is that of 이바다. The page still holds an empty date for it, so the next save
  // conflicts with 2026-02-28 and has to show that date before it is replaced.
  records.change('electric_discounts', records.first('electric_discounts', {})!.num, {
    kepco_apply_date: '2026-02-28',
  })
  await day.fill('2026-03-02')
  await day.press('Enter')
  await dialog('다른 곳에서 먼저 수정된 항목이 있습니다').getByText('2026-02-28').waitFor()
  await button('이 내용으로 저장').click()
  await expect.poll(() => records.first('electric_discounts', {})!.kepco_apply_date).toBe('2026-03-02')
})

test('a memo does not overwrite that of a colleague', async () => {
  // A function, so that each use reads the current record and not an earlier copy.
  const memo = () => records.first('oxygen_devices', { oxy_number: 'S-1' })!
  const window = dialog('메모 수정')
  await rowOf('재고현황', 'S-1').getByRole('button', { name: '-' }).click()
  await window.getByRole('textbox').fill('청소 필요')
  // Saved while the window is open with the old, empty memo; this causes the conflict.
  records.change('oxygen_devices', memo().num, { oxy_memo: '수리 예약' })
  await window.getByRole('button', { name: '저장' }).click()
  await dialog('다른 곳에서 먼저 수정된 항목이 있습니다').getByRole('button', { name: '취소' }).click()
  await window.getByText('저장된 내용: 수리 예약').waitFor()
  await window.getByRole('textbox').fill('수리 예약, 청소 필요')
  await window.getByRole('button', { name: '저장' }).click()
  // Saving asks again although the colleague's memo has been shown. Only this answer replaces it.
  await button('이 내용으로 저장').click()
  await expect.poll(() => memo().oxy_memo).toBe('수리 예약, 청소 필요')
})

test('a returned unit shows its newest inspection and can be filtered by status', async () => {
  await rowOf('회수제품점검', 'H-9').getByText('점검완료').waitFor()
  expect(await rowsOf('회수제품점검').count()).toBe(1)
  await card('회수제품점검').getByTitle('진행상태로 거르기').click()
  await page.getByLabel('점검완료').uncheck()
  await expect.poll(() => rowsOf('회수제품점검').count()).toBe(0)
  // Restores the filter, because a later test looks for a row in this card.
  await page.getByLabel('점검완료').check()
  await page.keyboard.press('Escape')
})

test('a cycle chosen on the inspection sheet also changes in the list', async () => {
  // Clicks the name, since the cells for the date and the status hold controls that do not open
  // the sheet.
  await rowOf('점검대상', '김하늘').getByText('김하늘').click()
  const sheet = dialog('산소치료서비스 점검표')
  await sheet.getByLabel('방문주기').selectOption('1년')
  await sheet.getByRole('button', { name: '저장' }).click()
  await sheet.waitFor({ state: 'detached' })
  await rowOf('점검대상', '김하늘').getByText('1년').waitFor()
  expect(records.first('inspection_targets', { oxy_number: 'H-2' })).toMatchObject({ visit_cycle: '1년' })
})

test('after a collection the patient moves to the ended rentals and is no longer due for inspection', async () => {
  // The name would match two rows; the unit picks the right patient.
  await rowOf('고객명단', 'H-2').click()
  await page.getByRole('radio', { name: /회수등록/ }).click()
  await button('선택').click()
  await dialog('대여 상세').getByRole('button', { name: '회수등록' }).click()
  const form = dialog('회수등록')
  await form.getByLabel('회수 사유').selectOption({ label: '고장' })
  await form.getByRole('button', { name: '회수등록' }).click()
  await dialog('회수등록이 완료되었습니다').getByRole('button').click()
  await rowOf('해지자', 'H-2').waitFor()
  // Only the namesake with H-1 is left. The row among the ended rentals is awaited first, as
  // `count()` reads the list just once.
  expect(await rowOf('고객명단', '김하늘').count()).toBe(1)
  await rowOf('재고현황', 'H-2').waitFor()
  await rowOf('점검대상', '김하늘').waitFor({ state: 'detached' })
  await rowOf('회수제품점검', 'H-2').getByText('미점검').waitFor()
  await page.keyboard.press('Escape')
})

test('claim documents of several recipients name those whose documents are missing', async () => {
  // Ticks all recipients and then clears the papers named in `without`. Clearing 요양비 지급청구서 and
  // 표준계약서 leaves the prescription, which nobody has; clearing 처방전 leaves papers that can be made.
  const choose = async (...without: string[]) => {
    await button('문서 출력').click()
    await dialog('문서 출력').getByText('기초수급자 문서').click()
    await button('다음').click()
    await dialog('대상자 선택').locator('thead').getByRole('checkbox').check()
    await button('출력').click()
    for (const name of without) await dialog('출력할 서류 선택').getByText(name).click()
    await button('미리보기').click()
  }
  await choose('요양비 지급청구서', '표준계약서')
  await dialog('출력할 서류가 없습니다').getByText('처방전 없음 3명: 이바다, 박노을, 한여울').waitFor()
  await button('확인').click()
  await choose('처방전')
  const preview = dialog('기초수급자 문서 미리보기 · 3명')
  await preview.getByText('(주문 없음 3건) (세금계산서 없음 3건)', { exact: true }).waitFor()
  await preview.getByText('세금계산서 없음: 이바다, 박노을, 한여울').waitFor()
  await preview.getByText('주문 없음: 이바다, 박노을, 한여울').waitFor()
  // The wait has to start before the click, or the download could begin unnoticed.
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    preview.getByRole('button', { name: '저장', exact: true }).last().click(),
  ])
  expect(file.suggestedFilename()).toBe(`요양비지급청구서_${today.replaceAll('-', '')}.pdf`)
  await dialog('저장 완료').getByText('3명 대상 문서가 저장되었습니다.').waitFor()
})

test('the user chooses one of several orders', async () => {
  // Same name and number twice, so one row stands for two orders and a choice is needed. The
  // records are added behind the page's back, hence the reload.
  for (const number of ['S-2', 'S-3'])
    addOrder(server, '최나무', '7001012234567', [addUnit(server, number, '가정용')])
  await page.reload()
  await rowOf('고객명단', '최나무').click()
  await page.getByRole('radio', { name: /회수등록/ }).click()
  await button('선택').click()
  await dialog('주문서 선택').getByRole('radio', { name: /S-3/ }).click()
  await button('선택').click()
  await dialog('대여 상세').getByText('S-3').first().waitFor()
  await page.keyboard.press('Escape')
})

test('an export waits until the lists are loaded', async () => {
  server.next('GET /getOxygenList', { late: 1500 })
  await page.reload()
  await button('목록 출력').click()
  const choice = dialog('목록 출력')
  // The text is read once, without retrying, so the count must already be there when the dialog
  // opens. An export that did not wait for the late list would show none.
  expect(await choice.locator('.option', { hasText: '고객명단' }).innerText()).toMatch(/[1-9]/)
  await page.keyboard.press('Escape')
})

test('a list that fails to load can be retried; the others still work', async () => {
  // Only one request fails, so the retry gets the list.
  server.next('GET /getInspectionList', { refused: 500, reply: {} })
  await page.reload()
  await card('점검대상').getByRole('button', { name: '다시 시도' }).click()
  await rowOf('점검대상', '이바다').waitFor()
  await rowOf('고객명단', '이바다').waitFor()
})
