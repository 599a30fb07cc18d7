/*
 * Operates the document screens in a page against a test server and compares what users see with
 * what the server has recorded. The tests share one page, one order and the `claim` object, and
 * they depend on their order: many begin by closing the dialog or screen that the one before left
 * open. The server's journal also keeps growing, so tests compare it with an earlier state or look
 * at the newest entry.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

const { page, server, open: openScreen } = await startPage()
const { records } = server.as()
const orderId: number = records.add('orders', { name: '김하늘', number: '500101-1000000' }).num
/**
 * The order has no products, so the lines get the tariffs, 108,000 and 180,000 after the patient's
 * share. The two periods end a day apart, which makes the invoices distinguishable by date.
 */
const addClaim = (): number =>
  records.add('oxygen_claims', {
    order_id: orderId,
    name: '김하늘',
    receipt_type: '동시접수',
    patient_type: '일반',
    home_start_date: '2026-01-01',
    home_end_date: '2026-01-31',
    mobile_start_date: '2026-01-01',
    mobile_end_date: '2026-01-30',
  }).num
/**
 * Later tests replace `claimId` in this object, and `open` then shows the new claim.
 */
const claim = { orderId, claimId: addClaim(), kind: 'oxygen' }

/**
 * A dialog can have a button of the same name as the screen below it. The last match is the one in
 * the dialog, so pressing "분리발행" twice opens the question and then confirms it.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
async function open() {
  await openScreen('document-issuance', claim)
  await page.getByText('전자세금계산서', { exact: true }).waitFor()
}
/**
 * Reduces each journal entry to its action, date and total, oldest first.
 */
const sent = () =>
  records
    .list('journal', { kind: 'taxinvoice' }, { sort: 'id' })
    .map(({ text, content }) => [text, content.writeDate, content.totalAmount])

test('two devices get separate invoices, and one of them is cancelled', async () => {
  await open()
  await page.getByText('가정용·휴대용', { exact: true }).waitFor()
  await press('분리발행')
  // The question names the total of each invoice; this is the portable device's 90 percent of
  // 200,000.
  await page.getByText('합계 180,000원').waitFor()
  await press('분리발행')
  await page.getByText('(가정용)가 성공적으로').waitFor()
  // The second invoice follows once the question about sending the first one is answered, so each
  // needs its own press.
  await press('나중에 자동 전송')
  await page.getByText('(휴대용)가 성공적으로').waitFor()
  await press('나중에 자동 전송')
  // Each invoice is dated to the last day of its own device and not to a common day.
  const both = [
    ['발행', '20260131', 108_000],
    ['발행', '20260130', 180_000],
  ]
  expect(sent()).toEqual(both)

  // Opening the screen again makes it show what was stored, not what it remembers from issuing.
  await press('닫기')
  await open()
  await page.getByText('발행 내역 (휴대용)').waitFor()
  // Both devices are invoiced by now, so one invoice for the two must not be possible.
  expect(await page.getByRole('button', { name: '동시발행' }).isDisabled()).toBe(true)
  await page.getByRole('button', { name: '발행 취소', exact: true }).first().click()
  await press('세금계산서(2) 취소')
  await press('취소 진행')
  await page.getByText('발행이 취소되었습니다').waitFor()
  await press('확인')
  // Cancelling adds an entry and leaves the first two untouched. In the claim, the first slot
  // keeps its 24-digit number and the second is emptied.
  expect(sent()).toEqual([...both, ['발행 취소', '20260130', 180_000]])
  expect(records.get('oxygen_claims', claim.claimId)).toMatchObject({
    tax_invoice: expect.stringMatching(/^\d{24}$/),
    tax_invoice2: '',
  })
})

test('a receipt shows the phone number with hyphens and sends only digits', async () => {
  await press('닫기')
  const { num } = records.add('orders', { name: '박누리', phone1: '01012345678' })
  const claimId = records.add('oxygen_claims', { order_id: num, name: '박누리', receipt_type: '가정용' }).num
  await openScreen('document-issuance', { orderId: num, claimId, kind: 'oxygen' })
  const field = page.getByLabel('식별번호')
  // Polls because the number appears after the order has been loaded.
  await expect.poll(() => field.inputValue()).toBe('010-1234-5678')
  await field.fill('01098765432')
  expect(await field.inputValue()).toBe('010-9876-5432')
  await page.getByRole('button', { name: '발행', exact: true }).last().click()
  await page.getByText('성공적으로').waitFor()
  await press('확인')
  // The edited number must arrive, not the one stored with the order.
  expect(records.list('journal', { kind: 'cashbill' })[0].content.identityNum).toBe('01098765432')
})

test('an invoice for a period that has not ended asks for its date', async () => {
  await press('닫기')
  const { num } = records.add('orders', { name: '이바다' })
  // Far enough ahead that the end of use lies after the day on which the test runs.
  const use = { home_start_date: '2099-02-01', home_end_date: '2099-02-27' }
  const claimId = records.add('oxygen_claims', {
    order_id: num,
    name: '이바다',
    receipt_type: '가정용',
    ...use,
  }).num
  await openScreen('document-issuance', { orderId: num, claimId, kind: 'oxygen' })
  await page.getByRole('button', { name: '발행', exact: true }).first().click()
  await page.getByText('작성일자가 2099-02-27입니다.').waitFor()
  await press('오늘 날짜로 발행')
  await page.getByText('성공적으로').waitFor()
  await press('나중에 자동 전송')
  // Earlier tests have left invoices in the journal, so the newest comes first here.
  const [{ content }] = records.list('journal', { kind: 'taxinvoice' }, { sort: 'id desc' })
  // The text comparison shows that the date is no longer in 2099. The line's day must have moved
  // along with it, since an invoice can't contain later days than its own.
  expect([content.writeDate < '2099', content.detailList[0].purchaseDT]).toEqual([true, content.writeDate])
})

test('devices that a colleague has invoiced together meanwhile are not invoiced separately', async () => {
  await press('닫기')
  // A claim without documents, as the earlier one already has an invoice.
  claim.claimId = addClaim()
  await open()
  await page.getByText('가정용·휴대용', { exact: true }).waitFor()
  const { records } = server.as()
  const detailList = ['가정용', '휴대용'].map((place) => ({ itemName: `${place} 산소발생기 임대료` }))
  const record = { mgtKey: 'TI7', ntsConfirmNum: '7'.repeat(24), totalAmount: 288_000, detailList }
  // Stored behind the back of the open screen, which still offers both devices. The item names
  // show that this invoice covers the two.
  records.add('e_documents', { kind: 'taxinvoice', mgt_key: 'TI7', state: 'issued', record })
  records.change('oxygen_claims', claim.claimId, { mgt_key: 'TI7', tax_invoice: record.ntsConfirmNum })
  // The journal holds entries of earlier tests, so the check is that nothing gets added.
  const before = sent()

  await press('한 건 발행')
  await press('휴대용만 발행')
  await press('발행')
  // The refusal proves that the stored documents are consulted again before sending.
  await page.getByText('휴대용 품목을 찾을 수 없습니다.').waitFor()
  expect(sent()).toEqual(before)
})

test('separate invoices name the lines that they leave out, and ask if the order has its own invoice', async () => {
  await press('확인')
  await press('닫기')
  const { records } = server.as()
  claim.claimId = addClaim()
  // The name mentions neither place of use, and the invoice is linked to the order instead of the
  // claim. It can't be assigned to a device, so the user has to decide.
  const detailList = [{ itemName: '산소발생기' }]
  const record = { mgtKey: 'TI8', ntsConfirmNum: '8'.repeat(24), totalAmount: 55_000, detailList }
  records.add('e_documents', { kind: 'taxinvoice', mgt_key: 'TI8', state: 'issued', record })
  records.change('orders', orderId, { mgt_key: 'TI8', tax_invoice: record.ntsConfirmNum })
  await open()
  await page.getByText('가정용·휴대용', { exact: true }).waitFor()
  // An added line belongs to no device, so separate invoices have no place for it and the question
  // must name it.
  await press('품목 추가')
  const before = sent()
  await press('분리발행')
  await page.getByText('빠지는 품목').waitFor()
  await press('분리발행')
  await page.getByText('이 주문에서 따로 발행한 전자세금계산서가 있습니다').waitFor()
  // Declining stops the whole operation before the first invoice, as the unchanged journal shows.
  await press('닫기')
  await page.getByText('분리발행 중단').waitFor()
  expect(sent()).toEqual(before)
})

test('an estimate keeps an entered total until a row is edited, and shows large amounts on one line', async () => {
  await press('확인')
  await press('닫기')
  await page.keyboard.press('Escape')
  const item = { name: '침대', insuranceCode: '', category: '', subcategory: '', kind: '' }
  const line = { item, quantity: 1, price: 12_345_678, units: [{}] }
  // Two equal rows add up to 24,691,356. The total entered below differs from that, so a
  // recalculation would be noticed.
  await openScreen('order-papers', {
    orderId,
    customer: { name: '김/하늘', phone1: '' },
    lines: [line, line],
  })
  const total = page.locator('#total-amount .editable-field')
  await total.fill('24,000,000')
  // Editing a field outside the rows must not bring back the calculated total.
  await page.locator('.client-name-cell .editable-field').fill('김하늘 귀하')
  await page.keyboard.press('Tab')
  expect(await total.innerText()).toBe('24,000,000')
  const amounts = page.locator('.item-row:not(.empty-row) .amount')
  // A wrapped amount makes its cell taller, and one that is too wide makes `scrollWidth` exceed
  // `clientWidth`. Either fails the check.
  const isOnOneLine = (cells: Element[]) =>
    cells.every((cell) => cell.clientHeight < 42 && cell.scrollWidth === cell.clientWidth)
  expect(await amounts.evaluateAll(isOnOneLine)).toBe(true)
  await amounts.first().locator('.editable-field').fill('1,000')
  await page.keyboard.press('Tab')
  // Editing a row replaces the entered total with the sum of the rows: 1,000 + 12,345,678.
  expect(await total.innerText()).toBe('12,346,678')

  const remarks = page.locator('.info-table textarea')
  await remarks.first().focus()
  await page.keyboard.press('Tab')
  await page.keyboard.type('12월 abc')
  expect(await remarks.last().inputValue()).toBe('12월 abc')

  // By keyboard: Tab leads from the tabs into the sheet, and fast typing is no scan.
  await page.getByRole('tab', { name: '견적서' }).focus()
  const issued = page.locator('.issue-date-cell .editable-field')
  for (let count = 0; count < 2; count++) await page.keyboard.press('Tab')
  expect(await issued.evaluate((field) => field.matches(':focus'))).toBe(true)
  // `dispatchEvent` returns false if a listener prevents the default of a cancelable event. Four
  // times true means that none of the quick keystrokes was swallowed.
  const isKept = await issued.evaluate((field) =>
    [...'2027'].map((key) =>
      field.dispatchEvent(
        new KeyboardEvent('keydown', { key, bubbles: true, composed: true, cancelable: true }),
      ),
    ),
  )
  expect(isKept).toEqual([true, true, true, true])
})

test('an unreadable photo is not sent with a message', async () => {
  // Passed as text so that the page itself resolves the import. The file claims to be a JPEG but
  // contains plain words, so decoding has to fail, and `catch` returns the message for the check.
  const said = await page.evaluate(`(async () => {
    const { compressForMessage } = await import('/documents/messages/pictures/convert.ts')
    const broken = new File(['no picture'], '사진.jpg', { type: 'image/jpeg' })
    return compressForMessage(broken).catch((error) => error.message)
  })()`)
  expect(said).toContain('읽을 수 없는 사진')
})

test("closing an order's documents with unsaved edits asks first", async () => {
  await openScreen('order-documents', {
    orderId,
    customer: { name: '김하늘', number: '', phone1: '', email: '', address: '' },
    lines: [],
  })
  const issue = page.getByRole('button', { name: '전자세금계산서 발행' })
  // The button is enabled once the screen is ready, so the edit below doesn't come too early.
  await issue.and(page.locator(':enabled')).waitFor()
  await press('품목 추가')
  await page.keyboard.press('Escape')
  await page.getByText('발행하지 않고 닫을까요?').waitFor()
  // The button is still there, so Escape has opened the question without closing the documents.
  expect(await issue.count()).toBe(1)
})
