/*
 * Runs the care dialogs in a browser and checks what ends up in the server's records, often under
 * bad conditions: a refused load, a lost response, or a colleague who changes the same record
 * meanwhile. The tests fill in fields by their labels, save, and read the records directly. They
 * share one page and one server, so a notice of one test can still be visible in the next.
 * Failures are set up with `server.next` and `page.route`, and printed pages are caught by
 * replacing the desktop bridge.
 */
import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'
import { dayText } from '../../server/engine'

const { page, server, open, button, dialog, field, notice } = await startPage()
const { records } = server.as()
/** A dialog does not close while it saves. Uses the keyboard, as a toast may cover the button. */
async function close() {
  // This also passes at once if nothing is being saved, as an absent element counts as hidden.
  await page.locator('[role=dialog] [aria-busy=true]').first().waitFor({ state: 'hidden' })
  await button('닫기').last().press('Enter')
}

/** The server executes the request, but the response is lost. */
const lose = async (route: Route) => {
  // The order matters: the fetch lets the server store the data first, and the abort then looks
  // like a network error to the page.
  await route.fetch()
  await route.abort()
}

/** Clicks the button and returns the pages that the host would make a PDF of. */
async function printedBy(name: string) {
  await page.evaluate(() => {
    const printToPDF = async ({ htmlContent }: { htmlContent: string }) => {
      Object.assign(window, { printed: htmlContent })
      return { success: true, data: '' }
    }
    const saveFile = async (filePath: string) => ({ success: true, filePath })
    // Emptying `printed` keeps the wait below from ending on the pages of an earlier call.
    Object.assign(window, { printed: '', DesktopBridge: { printToPDF, saveFile } })
  })
  await button(name).click()
  await page.waitForFunction(() => (window as unknown as { printed: string }).printed)
  return page.evaluate(() => {
    const { printed } = window as unknown as { printed: string }
    Object.assign(window, { DesktopBridge: undefined })
    // Parsing into a separate document keeps the printed sheets apart from those that the dialog
    // itself shows.
    const sheets = new DOMParser().parseFromString(printed, 'text/html').querySelectorAll('.Sheet')
    // `textContent` includes text that styles hide, so a text missing here is missing from the
    // markup. `slice(2)` cuts the two characters in front of a ticked label, which leaves "팜케어",
    // for example.
    return Array.from(sheets, (sheet) => ({
      text: sheet.textContent!,
      ticked: Array.from(sheet.querySelectorAll('[aria-checked=true]'), (tick) => tick.textContent!.slice(2)),
    }))
  })
}

/** A patient with two devices. Each device gets its own card. */
function addPatient(patientName: string) {
  const { num: orderId } = records.add('orders', {
    name: patientName,
    number: '2803042000001',
    kind: 'oxygen',
  })
  // Both units share the order, so their cards differ by unit number alone.
  const unit = { orderId, productName: '', startDate: '2026-04-01', endDate: '2027-03-31' }
  const units = [
    { ...unit, number: 'H-1', type: 'home' },
    { ...unit, number: 'M-1', type: 'portable' },
  ]
  const patient = { patientName, birthDate: '1928-03-04', phone: '01011112222' }
  // A function, so that each call reads the current records. The filter by order keeps out cards
  // of other tests.
  const cards = () => records.list('care_cards', { patient_id: orderId })
  return { orderId, card: { patient, units }, cards }
}

test('a card that failed to load cannot be saved; after a lost response it is stored once', async () => {
  const { card, cards } = addPatient('김영희')
  // Refusing one request is enough, since `readCards` fails as a whole.
  server.next('POST /getOxygenCareByDevices', { refused: 500 })
  await open('care-card', card)
  await button('다시 시도').waitFor()
  // `count()` doesn't wait. The retry button has to be there first, or this would also pass while
  // the card is still loading.
  expect(await button('저장').count()).toBe(0)
  // The focused button disappears, and the focus stays in the dialog.
  await button('다시 시도').press('Enter')
  await page.locator('[role=dialog]:is(:focus, :focus-within)').waitFor()

  await field('유량').first().fill('2')
  await field('방문일자').first().click()
  await dialog('달력').waitFor()
  await page.keyboard.type('20260405', { delay: 60 })
  await page.keyboard.press('Enter')
  // With `times: 1` just the first save loses its response, and a further request gets through.
  await page.route('**/saveOxygenCareList', lose, { times: 1 })
  await button('저장').click()
  await notice('저장 완료').waitFor()
  // Two units make two cards. A repeated save that added its cards again would leave four.
  expect(cards()).toHaveLength(2)

  // A colleague adds a visit while the card is open.
  const [home] = cards().filter(({ device_number }) => device_number === 'H-1')
  // The typed "2" is stored as "2L", because `withUnit` adds the unit to a plain number.
  expect(home.visit_rows).toMatchObject([{ visit_date: '2026-04-05', flow_rate: '2L' }])
  const visit_rows = [...home.visit_rows, { visit_date: '2026-05-05', inspection_result: '정상' }]
  // The change bypasses the page, whose copy of the card still has one visit when it saves next.
  records.change('care_cards', home.num, { visit_rows })
  await field('기타사항').first().fill('승강기 없음')
  await button('저장').click()
  // The notice of the first save may still be visible, so the test waits for the record instead.
  await expect.poll(() => cards().find(({ num }) => num === home.num)!.notes).toBe('승강기 없음')
  expect(cards()).toHaveLength(2)
  await page.getByText('2026-05-05').waitFor()
  expect(records.get('care_cards', home.num)!.visit_rows).toHaveLength(2)
  await close()
})

test('two users create the same card at the same moment: it is stored once, with the visits of both', async () => {
  const visit = (visit_date: string) => ({ visit_date, inspection_result: '정상' })
  const { orderId, card, cards } = addPatient('이영수')
  await open('care-card', card)
  await field('방문일자').first().click()
  await page.keyboard.type('20260701', { delay: 60 })
  await page.keyboard.press('Tab')
  // The colleague's card is added after the page has sent its save and before the server gets it.
  // The page therefore still takes the card for a new one.
  const colleague = async (route: Route) => {
    records.add('care_cards', {
      patient_id: orderId,
      patient_name: '이영수',
      device_number: 'H-1',
      visit_rows: [visit('2026-07-02')],
    })
    await route.continue()
  }
  await page.route('**/saveOxygenCareList', colleague, { times: 1 })
  await button('저장').click()
  await page.getByText('2026-07-02').waitFor()
  // One card for H-1, shared with the colleague, and one for M-1.
  expect(cards()).toHaveLength(2)

  // The title of the signature pad says who signs.
  await button('서명').first().click()
  await button('환자(가족) 서명').last().click()
  await dialog('환자(가족) 서명').getByRole('button', { name: '확인' }).waitFor()
  await page.keyboard.press('Escape')

  await page.getByRole('tab', { name: '통합' }).click()
  await page.getByText('통합하여').waitFor()
  // The screen and the PDF differ both ways: "(앞쪽)" is hidden here but printed, while "통합하여" is
  // shown here but not printed.
  expect(await page.getByText('(앞쪽)').isVisible()).toBe(false)
  const [front, ...more] = await printedBy('PDF 저장')
  // The combined form puts both units on a single sheet.
  expect(more).toEqual([])
  expect(front.text).toContain('(앞쪽)')
  expect(front.text).not.toContain('통합하여')
  await close()
})

test("after a swap the new unit has its own card, from which the old unit's card opens", async () => {
  const { orderId, card, cards } = addPatient('박서준')
  const old = { patient_id: orderId, patient_name: '박서준', device_number: 'H-0', patient_sign: 'data:old' }
  // No current unit has the number H-0, so `storedOf` doesn't match this card to a device and
  // `earlierCards` lists it.
  const { num } = records.add('care_cards', { ...old, visit_rows: [{ visit_date: '2026-04-15' }] })
  await open('care-card', card)
  await field('기타사항').first().fill('새 기기')
  // The visit has an action but no date. It isn't blank, so it is kept, and the dialog warns that
  // it won't be printed.
  await field('조치사항').first().fill('필터 교체')
  await button('저장').click()
  await dialog('방문일자 없음').getByText('방문 기록 1건은 인쇄되지 않습니다.').waitFor()
  await button('확인').click()
  // The old card of H-0 plus new ones for H-1 and M-1.
  expect(cards()).toHaveLength(3)

  await button('이전 기기').click()
  await page.getByText('H-0').click()
  await page.getByText('2026-04-15').waitFor()
  // The old card opens on top of the new one, so `last()` picks the field of the upper dialog.
  await field('기타사항').last().fill('교체')
  await button('저장').last().click()
  // Comparing with `old` also shows that saving the notes left the signature and the unit number
  // as they were.
  await expect.poll(() => records.get('care_cards', num)).toMatchObject({ ...old, notes: '교체' })
  // Two dialogs are open, and each call closes the upper one.
  await close()
  await close()
})

test('an inspection sheet that failed to load cannot be saved; visits need a date; visits by colleagues stay', async () => {
  const target = records.add('inspection_targets', { patient_name: '김영희', visit_cycle: '3개월' })
  const visit = { visit_date: '2026-04-01', inspection_result: '정상' }
  const sheet = records.add('inspection_sheets', { target_num: target.num, rows: [visit] })
  const stored = () => records.get('inspection_sheets', sheet.num)!
  server.next('GET /getInspectionSheetDetail/:sheetNum', { refused: 500 })
  const shown = { name: '김영희', productName: '-', barcode: '-', visitCycle: '3개월' }
  await open('inspection-sheet', { target: { ...shown, num: target.num } })
  await button('다시 시도').waitFor()
  expect(await button('저장').count()).toBe(0)
  // The focused button disappears, and the focus stays in the dialog.
  await button('다시 시도').press('Enter')
  await page.locator('[role=dialog]:is(:focus, :focus-within)').waitFor()

  await button('행추가').click()
  await field('소음(db)').last().fill(' 41')
  await field('방문일자').last().fill('')
  await page.keyboard.press('Tab')
  await button('저장').click()
  await dialog('입력 오류').getByText('2행의 방문일자를 입력해주세요.').waitFor()
  await page.keyboard.press('Enter')
  // The refused save must not have stored the row without a date.
  expect(stored().rows).toHaveLength(1)

  await field('방문일자').last().fill('2026-07-01')
  // The colleague's visit arrives after the sheet was loaded, so the save has to merge it with the
  // row added here.
  records.change('inspection_sheets', sheet.num, { rows: [visit, { ...visit, visit_date: '2026-05-01' }] })
  await page.route('**/updateInspectionSheet', lose, { times: 1 })
  await button('저장').click()
  await notice('수정 완료').waitFor()
  const days = () => stored().rows.map((one: { visit_date: string }) => one.visit_date)
  // The user's new row comes before the colleague's, so the list isn't sorted by date. A second
  // "2026-07-01" would mean that the lost response led to a double entry.
  expect(days()).toEqual(['2026-04-01', '2026-07-01', '2026-05-01'])
})

test('inspections of a returned unit are added, deleted after a question, and refused without a date', async () => {
  const item = records.add('retrieval_inspections', { product_barcode: 'R-1', inspection_date: null })
  const stored = () => records.list('retrieval_inspections', { product_barcode: 'R-1' })
  await open('returned-device', { item })
  // That of an earlier test.
  await expect.poll(() => notice('저장 완료').count(), { timeout: 10_000 }).toBe(0)
  await field('O2농도').fill('93')
  await button('행추가').click()
  await field('점검일').last().fill('')
  await page.keyboard.press('Tab')
  await button('저장').click()
  await dialog('필수 항목 누락').getByText('2행의 점검일').waitFor()
  await page.keyboard.press('Enter')
  await field('점검일').last().fill('2026-05-01')
  await field('점검자').last().click()
  await page.getByText('직접입력').click()
  // Choosing direct input must move the focus into the field. Without the focus, `and` matches
  // nothing and the step times out.
  await field('점검자').last().and(page.locator(':focus')).fill('홍길동')
  await button('저장').click()
  await notice('저장 완료').waitFor()
  // The item has no product name, and the new row is stored with the barcode in that place.
  expect(stored()).toContainEqual(
    expect.objectContaining({ inspection_date: '2026-05-01', inspector: '홍길동', product_name: 'R-1' }),
  )
  // The item started without a date and is stored with today's.
  expect(stored()[0]).toMatchObject({ inspection_date: dayText(), o2_concentration: '93' })

  // The colleague changes two fields and the user just the notes. So the question lists the notes
  // alone, and the judgment "불합격" survives the save.
  records.change('retrieval_inspections', item.num, { judgment: '불합격', notes: '파손' })
  await field('비고').first().fill('세척')
  await button('저장').click()
  await dialog('다른 곳에서 먼저 수정된 항목이 있습니다')
    .getByRole('row', { name: '비고 파손 세척' })
    .waitFor()
  await button('이 내용으로 저장').click()
  await expect.poll(() => stored()[0]).toMatchObject({ judgment: '불합격', notes: '세척' })
  await notice('저장 완료').last().waitFor()
  // The first button only asks, and the second one confirms.
  await button('행삭제').click()
  await button('삭제').click()
  await expect.poll(() => stored().length).toBe(1)
  await close()
})

test('text and ticks on every page of a document are in its PDF, and the seal covers no text', async () => {
  const imageUrl = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'
  await page.route('**/getCompanyImage/**', (route) =>
    route.fulfill({ json: { success: true, data: { imageUrl } } }),
  )
  await open('care-papers', {
    kind: 'deviceReplacement',
    patients: [
      { name: '김영희', oxyNumber: 'OXY-H-0001, OXY-M-0001', oxyName: '발생기' },
      { name: '-', oxyNumber: '-' },
    ],
  })
  const address = (await field('갑 주소').first().boundingBox())!
  const seal = (await page.getByAltText('회사 도장').first().boundingBox())!
  // The seal must start at or beyond the right edge of the address field.
  expect(seal.x).toBeGreaterThanOrEqual(address.x + address.width)
  await field('비 고 1').first().fill('소음')
  await page.getByRole('checkbox', { name: '팜케어' }).click()
  // Goes to the second page. What was entered on the first has to be kept until printing, although
  // it is no longer on screen.
  await button('2').last().click()
  await field('을').fill('박<b>철수')
  await page.getByRole('checkbox', { name: '베드사이드' }).click()
  const pages = await printedBy('저장')
  await dialog('저장 완료').getByText('2명 대상 문서가 저장되었습니다.').waitFor()
  expect(pages.map(({ ticked }) => ticked)).toEqual([['팜케어'], ['베드사이드']])
  expect(pages[0].text).toContain('소음')
  // Numbers are not broken at their hyphens.
  expect(pages[0].text).toContain('OXY-H-0001,\nOXY-M-0001')
  // The tags must come out as typed. Had they been inserted as markup, `textContent` would read
  // "박철수".
  expect(pages[1].text).toContain('박<b>철수')
})

test('typing searches for a patient at once, and ticks stay during other searches', async () => {
  const patients = ['김영희', '박철수', '김영수'].map((name, at) => ({ name, productName: `발생기 ${at}` }))
  await open('document-patients', { patients })
  await dialog('대상자 선택').getByText('발생기 2').waitFor()
  // No field is clicked first, so this works only if the search has the focus once the dialog
  // opens.
  await page.keyboard.type('철수')
  await dialog('대상자 선택').getByText('발생기 1').click()
  // This search doesn't match the patient ticked before, whose tick must still count in the
  // answer.
  await page.getByRole('searchbox').last().fill('발생기 2')
  await dialog('대상자 선택').getByText('김영수').click()
  await button('출력').last().click()
  await page.waitForFunction(() => 'answer' in window && Array.isArray(window.answer))
  expect(await page.evaluate(() => (window as unknown as { answer: object[] }).answer)).toEqual([
    patients[1],
    patients[2],
  ])
})
