/*
 * Drives the order form in a browser against a real server and checks both what the user sees and
 * what is stored. The tests share one page and one server, so stored orders remain for later
 * tests; those that read orders pick them by customer name. Before each test, open dialogs and
 * kept drafts are removed. Storing and drawing take time, so the tests wait with locators and
 * `expect.poll` before they go on.
 */
import type { Route } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { registerUnit } from '../../../server/effects'
import { pastePicture } from '@/testing/paste'
import { startPage } from '@/testing/start-page'

/** The order form with a real server. */
const { page, server, origin, open, signIn, button, field, notice, scan } = await startPage()
const dialog = (title: string) => page.getByRole('dialog', { name: title })

beforeEach(async () => {
  // Some tests end with the form still open, as the one about scans does. Loading the page anew
  // closes it.
  if (await page.locator('.modal-overlay').count()) await page.goto(`${origin}/order`)
  // A kept draft would make the next form ask whether to resume it. The rest of the storage stays,
  // because it holds the sign-in token.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage))
      if (key.startsWith('orderForm_')) localStorage.removeItem(key)
  })
})

const lines = () => page.locator('.OrderUpProductTable .main-row')
/**
 * Asks the server, so that a test sees what was stored and not what the page shows.
 */
const orders = async () => (await server.ask('GET /orders', { contentsSize: 100 }, 'admin')).body.orders

async function openForm() {
  await button('주문서 입력').click()
  // The double click must open a single form: `waitFor` fails if its locator matches two elements.
  await page.getByText('단건 입력').dblclick()
  await page.locator('.OrderUpDiv').waitFor()
}
async function pickClient(number: string) {
  await button('고객 불러오기').click()
  await page.getByRole('row').filter({ hasText: number }).click()
  await dialog('고객 선택 완료').waitFor()
  // The message goes away by itself. Later steps wait for that, so that it does not get in their
  // way.
  await dialog('고객 선택 완료').waitFor({ state: 'detached' })
}

test('a general order with client, item, memo and picture is stored once', async () => {
  await openForm()
  // An order without lines is refused. Escape then closes the message and not the form, which the
  // next steps still use.
  await button(/일반 주문/).click()
  await page.getByText('주문할 품목이 없습니다. 품목을 추가해주세요.').waitFor()
  await page.keyboard.press('Escape')

  await pickClient('700505-2000004')
  expect(await field('고객성함').inputValue()).toBe('최누리')
  await button('품목추가').click()
  const item = page.getByRole('row').filter({ hasText: '혈당측정검사지' }).last()
  await item.click()
  await notice('품목이 추가되었습니다').waitFor()
  // A second click on the same item raises the quantity, which gives one line of 2 and not two
  // lines.
  await item.click()
  await notice('수량이 증가되었습니다').waitFor()
  await page.locator('.close-button').last().click()
  await expect.poll(() => lines().count()).toBe(1)
  expect(await field('수량').inputValue()).toBe('2')

  // More than the stock. While "130" is typed, the field holds 1 and 13.
  await field('수량').fill('')
  await field('수량').pressSequentially('130')
  // 130 pieces at 15,000 won are 1,950,000 won. `[^]*` also matches the line breaks in between.
  expect(await page.locator('.SummaryRightContainer').innerText()).toMatch(/130\s*개[^]*1,950,000\s*원/)

  // After Enter, the price has the focus.
  await page.getByTitle('단가 수정').press('Enter')
  // A separator and the currency sign are accepted in a typed price.
  await field('단가').fill('14,000원')
  await field('단가').press('Enter')
  await page.locator('button:focus', { hasText: '14,000원' }).waitFor()
  await page.keyboard.press('Enter')
  // A phone number is no price. The field stays open with the text, and the order button sends
  // nothing until this is settled. Escape brings back the last valid price, 14,000.
  await field('단가').fill('010-1234-5678')
  await field('단가').press('Enter')
  await button(/일반 주문/).click()
  expect(await field('단가').inputValue()).toBe('010-1234-5678')
  await field('단가').press('Escape')
  await page.locator('button:focus', { hasText: '14,000원' }).waitFor()

  await field('메모').fill('문 앞에 두세요')
  await field('메모').press('Enter')
  // Not confirmed with Enter, yet it must be stored as the second memo line.
  await field('메모').fill('벨 누르지 마세요')
  // A screenshot serves as a real PNG, so that a thumbnail can be drawn from it.
  const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } })
  await page.locator('.CommentContainer input[type=file]').setInputFiles([
    { name: '현관.png', mimeType: 'image/png', buffer },
    { name: '명판.heic', mimeType: 'image/heic', buffer: Buffer.from('ftypheic') },
  ])
  await dialog('첨부할 수 없는 사진').getByText('명판.heic').waitFor()
  await dialog('첨부할 수 없는 사진').getByText('확인').click()
  await field('메모').focus()
  await pastePicture(page, buffer)
  // The chosen PNG and the pasted one; the refused file is not among them.
  await expect.poll(() => page.getByAltText('썸네일').count()).toBe(2)
  // The second click must not store another order; `more.length` below has to be 0.
  await button(/일반 주문/).dblclick()
  // 130 ordered with 120 in stock leaves 10 short. This is a notice and does not stop the order.
  await notice('혈당측정검사지 50매 10개 부족 (재고 120개 · 주문 130개)').waitFor()
  await dialog('주문 성공').getByText('확인').click()
  await page.locator('.OrderUpDiv').waitFor({ state: 'detached' })

  const [order, ...more] = (await orders()).filter((one: any) => one.name === '최누리')
  expect([more.length, order.comment]).toEqual([
    0,
    expect.stringMatching(/^문 앞에 두세요\s+벨 누르지 마세요$/),
  ])
  await page.getByRole('row').filter({ hasText: '최누리' }).waitFor()
  const { body } = await server.ask(`GET /comment/${order.num}`, {}, 'admin')
  // One entry in the array means that both pictures belong to a single comment. The pasted one is
  // called image.png, and the Korean file name is stored URL-encoded.
  expect(body.comment).toMatchObject([
    { files: [expect.stringContaining('image.png'), expect.stringContaining(encodeURI('현관.png'))] },
  ])
})

test('a scan adds a line and changes no typed text', async () => {
  await openForm()
  await button('스캔 OFF').click()
  await button('스캔 ON').waitFor()
  // The short code must neither add a line nor spoil the full code that follows.
  await scan('88000')
  await scan('8800000000028')
  await notice('바코드 스캔 성공').waitFor()
  await expect.poll(() => lines().count()).toBe(1)

  // Digits that end with Enter resemble a scan. At 60 ms per key they must count as typing: the
  // field formats them, and there is still one line.
  await field('연락처1').pressSequentially('0101234', { delay: 60 })
  await field('연락처1').press('Enter')
  expect([await field('연락처1').inputValue(), await lines().count()]).toEqual(['010-1234', 1])
  // A scan counts even while a field has the focus. With the scanner off, the field still ignores the code.
  await field('수량').click()
  await scan('8800000000028')
  await expect.poll(() => field('수량').inputValue()).toBe('2')
  // A notice stays while the pointer is on it.
  await page.mouse.move(0, 0)
  await button('스캔 ON').click()
  await field('수량').pressSequentially('8800000000028')
  await field('수량').press('Enter')
  expect(await field('수량').inputValue()).toBe('2')
  await button('스캔 OFF').click()

  // Opening and closing a picker must not leave the form deaf to the scanner: the next scan raises
  // the quantity from 2 to 3.
  await button('거래처 불러오기').click()
  const search = page.getByPlaceholder('거래처명을 입력하세요')
  await search.fill('병원')
  await page.locator('.close-button').last().click()
  await search.waitFor({ state: 'detached' })
  await scan('8800000000028')
  await expect.poll(() => field('수량').inputValue()).toBe('3')

  // The message about a rented device is one that a scan has opened.
  await scan('OXY-H-0001')
  await dialog('거래 유형 혼합 불가').waitFor()
  // Counts although the message is still open: 3 becomes 4.
  await scan('8800000000028')
  await expect.poll(() => field('수량').inputValue()).toBe('4')
  await dialog('거래 유형 혼합 불가').getByText('확인').click()

  // The product picker: only after a pick, and not in its search box.
  await button('품목추가').click()
  const picker = dialog('품목 선택')
  const item = picker.getByRole('row').filter({ hasText: '혈당측정검사지' }).last()
  await item.waitFor()
  await picker.focus()
  // Nothing has been picked yet, so this scan must be ignored. If it counted, the quantity after
  // the next scan would be 6 and not 5.
  await scan('8800000000028')
  await item.click()
  await notice('품목이 추가되었습니다').waitFor()
  await scan('8800000000028')
  // `first()` is needed because the pick has added another line.
  await expect.poll(() => field('수량').first().inputValue()).toBe('5')
  await picker.getByRole('searchbox').focus()
  await scan('8800000000028')
  // In the search box, the code is search text: it filters the item out of the list and leaves the
  // quantity at 5.
  await expect.poll(() => picker.getByRole('searchbox').inputValue()).toBe('8800000000028')
  await item.waitFor({ state: 'detached' })
  expect(await field('수량').first().inputValue()).toBe('5')
})

test('input survives Escape, the end of the session and a restart', async () => {
  await openForm()
  // An untouched form closes without a question. The one below has input and asks first.
  await page.keyboard.press('Escape')
  await page.locator('.OrderUpDiv').waitFor({ state: 'detached' })

  await openForm()
  await field('이메일').fill('one@example.com')
  await page.keyboard.press('Escape')
  await dialog('작성 중인 주문서를 닫을까요?').getByText('계속 작성').click()
  expect(await field('이메일').inputValue()).toBe('one@example.com')

  const isKept = () => page.evaluate(() => Object.keys(localStorage).some((key) => /^orderForm_/.test(key)))
  // The draft may be written a little after the typing, hence the polling.
  await expect.poll(isKept).toBe(true)
  await button('로그아웃').click()
  await dialog('저장하지 않은 내용이 있습니다.').getByText('계속 작성').click()
  expect(await field('이메일').inputValue()).toBe('one@example.com')
  // Ends the session without the question that the logout button asks. Loading the login page then
  // clears the memory, so the draft has to come from `localStorage`.
  await page.evaluate(() => localStorage.removeItem('token'))
  await page.goto(new URL('/login', page.url()).href)
  await signIn()
  await openForm()
  await dialog('작성하던 주문서가 있습니다').getByRole('button', { name: '이어서 작성' }).click()
  await expect.poll(() => field('이메일').inputValue()).toBe('one@example.com')

  const kept = () => page.evaluate(() => JSON.stringify(localStorage))
  // The draft's key exists already, so just a change in the stored text shows that the phone
  // number was written before the page reloads.
  const before = await kept()
  await field('연락처1').fill('01012345678')
  await expect.poll(kept).not.toBe(before)
  await page.reload()
  await openForm()
  // Closing the dialog keeps the draft.
  await dialog('작성하던 주문서가 있습니다').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('.OrderUpDiv').waitFor({ state: 'detached' })
  await openForm()
  await dialog('작성하던 주문서가 있습니다').getByRole('button', { name: '이어서 작성' }).click()
  await expect.poll(() => field('연락처1').inputValue()).toBe('01012345678')
  await page.keyboard.press('Escape')
  // Closing the form itself discards the draft, unlike closing the question whether to resume it.
  await dialog('작성 중인 주문서를 닫을까요?').getByText('닫기').last().click()
  await expect.poll(isKept).toBe(false)
})

test('another client of the same name inherits no data of the first', async () => {
  await openForm()
  await pickClient('520314-2000001')
  // Typed after the pick, so these values belong to the first client and must disappear with that
  // one.
  await field('이메일').fill('first@example.com')
  await field('동명이인 구분').fill('A')
  await button('고객 불러오기').click()
  // The name fits both clients, so the row is found by the number that it lacks. This client has
  // none, hence the empty field below.
  await page.getByRole('row').filter({ hasText: '김하늘' }).filter({ hasNotText: '520314' }).click()
  await expect.poll(() => field('인정번호 / 주민등록번호').inputValue()).toBe('')
  expect([await field('이메일').inputValue(), await field('동명이인 구분').inputValue()]).toEqual(['', ''])
})

test('an order is not stored twice after a lost response, and failed parts are named', async () => {
  await openForm()
  await button('스캔 OFF').click()
  await scan('8800000000011')
  await expect.poll(() => lines().count()).toBe(1)
  await field('고객성함').fill('한결')
  await field('메모').fill('오전 배송')
  // The memo is stored by a request of its own. It fails here, while the order itself can succeed.
  await page.route('**/api/comment/*', (route) => route.fulfill({ status: 500, json: {} }))
  const lose = async (route: Route) => {
    // The server handles the request, but the page gets no answer: the order is stored, and the
    // form cannot know.
    await route.fetch()
    await route.abort()
  }
  // Applies once, so the second attempt gets its answer.
  await page.route('**/api/order', lose, { times: 1 })
  await button(/일반 주문/).click()
  await dialog('주문 저장 결과를 확인해주세요').getByRole('button').click()

  // Changed between the two attempts. The one stored order must have this number, which shows that
  // the retry updated it.
  await field('연락처1').fill('01012345678')
  await button(/일반 주문/).click()
  await notice('주문은 저장되었지만 일부가 저장되지 않았습니다').getByText('메모').waitFor()
  await dialog('주문 성공').getByText('확인').click()
  await page.locator('.OrderUpDiv').waitFor({ state: 'detached' })
  const stored = (await orders()).filter((one: any) => one.name === '한결')
  expect(stored.map((one: any) => one.phone1)).toEqual(['01012345678'])
})

test('a copied order includes its nearest claim, for the same patient only', async () => {
  const name = '김하늘'
  const [number, device] = ['520314-2000001', 'OXY-H-0001']
  const { body: stock } = await server.ask('GET /getAllProducts', {}, 'admin')
  // An order line refers to stock by its id, so the device's id is looked up by its code.
  const { num: id } = stock.data.b_productlist[0].products.find((item: any) => item.bcode === device)
  const products = [{ id, selected_target: '대여', quantity: 1, options: { bcode: [device] } }]
  const source = { name, number, rental_type: 'o', rental_start: '2024-03-01', products }
  const { orderId } = (await server.ask('POST /order', source, 'admin')).body
  const claim = { orderId, name, residentNumber: number, receiptType: '가정용', homeCount: '4차' }
  await server.ask('POST /oxygenClaimData', { ...claim, status: '청구완료' }, 'admin')
  const { body: detail } = await server.ask(`GET /orderDetail/${orderId}`, {}, 'admin')
  const { body: claims } = await server.ask(`GET /oxygenClaimData/${orderId}`, {}, 'admin')
  await open('order-form', { initialData: { ...detail, claimHistory: claims.data } })

  // The copied line still names the device that the source order has rented out, so the form
  // points this out and stays open.
  await button(/산소발생기 주문/).click()
  const rented = dialog('산소발생기 대여 안내')
  await rented.getByText(device).waitFor()
  await rented.getByText('확인').click()

  // The claim belongs to the copied customer. Another name takes it out of the copy, and the old
  // name brings it back.
  await field('고객성함').fill('이바다')
  await page.getByText('청구 이력 복사 (0건 선택)').waitFor()
  await field('고객성함').fill(name)
  await page.getByText('청구 이력 복사 (1건 선택)').waitFor()

  // A device that is not rented out.
  registerUnit(server.as(), { number: 'OXY-H-0002', name: '산소발생기', kind: '가정용' })
  // Without the line, the claim is not copied either. The device scanned next makes it count
  // again, as the success message shows.
  await button('품목 삭제').click()
  await page.getByText('청구 이력 복사 (0건 선택)').waitFor()
  await button('스캔 OFF').click()
  await scan('OXY-H-0002')
  await expect.poll(() => lines().count()).toBe(1)
  await button(/산소발생기 주문/).click()
  await dialog('주문 성공').getByText('주문 및 청구 이력 1건이 성공적으로 복사되었습니다.').waitFor()
  // The source order has the same customer name, so it is excluded by its number.
  const copy = (await orders()).find((one: any) => one.name === name && one.num !== orderId)
  const { body: copied } = await server.ask(`GET /oxygenClaimData/${copy.num}`, {}, 'admin')
  // The copied claim does not take over the status of its source, which was 청구완료.
  expect(copied.data).toMatchObject([{ name, status: '청구정보저장' }])
})
