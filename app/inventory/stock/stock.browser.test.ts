/*
 * Drives the stock page in a browser against a test server and checks the outcome both on screen
 * and in the stored records. The tests share one page and the items added at the start, and
 * address them by name, so a test that renames an item has to restore the name before it uses it
 * again. `server.next` prepares how the next request to a route is answered, so it has to come
 * before the click that sends it. Changes made directly through `server.as()` play the part of a
 * colleague or an order.
 */
import { beforeEach, expect, test } from 'vitest'
import { moveStock } from '../../../server/effects'
import { cutTexts } from '@/testing/cut-texts'
import { startPage } from '@/testing/start-page'

/**
 * The price tests build on these values: a sale price of 1,500, no rent and a supply price of 900.
 */
const shared = { name0: '위생용품', type: '낱개', safety: 5, price: 1500, price2: 0, price3: 900 }

const { page, server, origin, button, field, dialog, row, scan } = await startPage({
  records: (server) => {
    const { records } = server.as()
    records.add('stock_items', { ...shared, name3: '거즈', bcode: '8800000000001', quantity: 20 })
    records.add('stock_items', { ...shared, name3: '붕대', bcode: '8800000000002', location: 'A-1-2' })
    const pictured = { image: '/favicon.ico', source_url: 'http://haimedi.localhost/1' }
    // The source is the shop's key on the server, `haimedi`, while the tab that shows this product
    // has the key `himedi`.
    records.add('catalogue_items', { source: 'haimedi', category: '당뇨', name: '채혈침', ...pictured })
  },
})
/**
 * Reads the record anew with each call, so it can be polled. It looks for the current name: after
 * a rename, the old name finds nothing.
 */
const stored = (name3: string) => server.as().records.first('stock_items', { name3 })!
const detail = page.locator('.ProductDetail')

// Loads the page again but resets no records; a count or price changed by one test is not restored
// here.
beforeEach(async () => {
  await page.goto(`${origin}/productlist`)
  await row('거즈').waitFor()
})

/** The count after the server has confirmed it. */
const count = () =>
  detail.getByRole('group', { name: '품목수량' }).locator('output[aria-busy=false]').innerText()

test('a tablet shows the whole stock list without sideways scrolling', async () => {
  await page.setViewportSize({ width: 780, height: 1000 })
  expect(await cutTexts(page.locator('.StockTable'))).toEqual([])
  // The page is shared, so the wide window has to be restored for the tests that follow.
  await page.setViewportSize({ width: 1920, height: 1080 })
})

test('ten quick clicks add ten, an order in between is kept, and a scan clicks nothing', async () => {
  await row('거즈').click()
  const more = button('품목수량 하나 더하기')
  await expect.poll(() => count()).toBe('20')
  // The order takes 3 while the page still shows 20. Clicks have to be added to the stored count:
  // 20 - 3 + 10 = 27. Storing the count seen on the page plus ten would give 30 and lose the
  // order.
  moveStock(server.as(), stored('거즈').num, { change: -3, reason: '주문' })
  for (let press = 0; press < 10; press++) await more.click()
  await expect.poll(() => stored('거즈').quantity).toBe(27)
  await expect.poll(() => count()).toBe('27')

  // Although this answer is lost, the click must count exactly once: 27 becomes 28, not 29.
  server.next('POST /updateProductQuantities', { lost: true })
  await more.click()
  await expect.poll(() => count()).toBe('28')
  // A refused change is reported, and the count returns to the stored 28.
  server.next('POST /updateProductQuantities', { refused: 409 })
  await more.click()
  await dialog('오류').getByText('확인').click()
  await expect.poll(() => count()).toBe('28')

  // With the focus on this button, scanned keys that got through to it could press it and raise
  // the count.
  await more.focus()
  await scan('8800000000002')
  await dialog('바코드 변경').getByText('변경', { exact: true }).click()
  // The scanned barcode belongs to 붕대, so 거즈 can't take it over.
  await dialog('등록할 수 없는 바코드')
    .getByText(/'붕대' 품목이 쓰고 있습니다/)
    .waitFor()
  await page.keyboard.press('Enter')
  await more.focus()
  await scan('8800000000003')
  // A scan does not change a price or count either, although these fields save on Enter.
  await button('일괄추가').first().click()
  await dialog('일괄추가 수량 입력').getByRole('textbox').focus()
  await scan('8800000000003')
  await page.keyboard.press('Escape')
  await button('가격 수정').first().click()
  await detail.locator('input:focus').waitFor()
  await scan('8800000000003')
  expect(await field('판매가').inputValue()).toBe('1,500')
  // The stored record proves that no scan got through: the quantity is 20 - 3 + 10 + 1 = 28, and
  // price and barcode are those from the start.
  expect(stored('거즈')).toMatchObject({ quantity: 28, price: 1500, bcode: '8800000000001' })
})

test('an item is deleted after its last change of a count is stored', async () => {
  // The test deletes an item of its own, so 거즈 and 붕대 remain for the others.
  const { num } = server.as().records.add('stock_items', { ...shared, name3: '솜', quantity: 20 })
  await page.reload()
  await row('솜').click()
  await expect.poll(() => count()).toBe('20')
  const requests: string[] = []
  page.on('request', (request) => void requests.push(request.url()))
  server.next('POST /getProducts', { late: 1500 })
  // The deletion is started without waiting for this change to be confirmed, which is the case
  // under test.
  await button('품목수량 하나 더하기').click()
  await button('품목 삭제').click()
  await dialog('품목 삭제').getByText('삭제', { exact: true }).last().click()
  await expect.poll(() => button('품목 삭제').isDisabled()).toBe(true)
  await dialog('삭제 완료').getByText('확인').click()
  await detail.waitFor({ state: 'hidden' })
  expect(server.as().records.get('stock_items', num)).toBeUndefined()
  // Just these two kinds of request matter here. Their order shows that the count was sent before
  // the deletion.
  const changes = requests.filter((url) => /updateProductQuantities|deleteProducts/.test(url))
  expect(changes.map((url) => url.split('/').at(-1))).toEqual(['updateProductQuantities', 'deleteProducts'])
})

test('a save changes only the edited fields', async () => {
  await row('붕대').click()
  await button('정보 수정').click()
  // The space at the end must not be stored; the record is expected to have B-5.
  await field('모델명').fill('B-5 ')
  // A name of nothing but spaces counts as missing, so this save has to be refused.
  await field('품목명').fill(' ')
  await button('저장').click()
  await detail.getByText('필수 항목입니다.').waitFor()
  await field('품목명').fill('붕대')
  // The comma at the end must not create a third, empty tag.
  await field('해시태그').fill('소독, 멸균,')
  await page.keyboard.press('Enter')
  // The number stays the same when the name changes below, so it is read while 붕대 can still be
  // found.
  const { num } = stored('붕대')
  await field('비고').fill('내 메모')
  // A scan reaches no field, not even the one for the barcode.
  await field('바코드').focus()
  await scan('8800000000003')
  expect(await field('바코드').inputValue()).toBe('8800000000002')
  // The item is found again after its name and barcode have changed.
  const theirs = { name3: '탄력붕대', bcode: '8800000000009', note: '동료의 메모', price: 1800, quantity: 3 }
  // Both sides have changed the note, so it needs a decision. The colleague's name, barcode, price
  // and quantity meet no edit here and have to survive the save.
  server.as().records.change('stock_items', num, theirs)
  const conflict = dialog('다른 곳에서 먼저 수정된 항목이 있습니다')
  await button('저장').dblclick()
  await conflict.getByRole('row', { name: '비고 동료의 메모 내 메모' }).waitFor()
  await button('이 내용으로 저장').click()
  await dialog('성공').getByText('확인').click()
  expect(stored('탄력붕대')).toMatchObject({
    ...theirs,
    note: '내 메모',
    name4: 'B-5',
    hashtags: ['소독', '멸균'],
    location: 'A-1-2',
    price3: 900,
  })
  // Restores name and barcode, as the steps below look for 붕대 again.
  server.as().records.change('stock_items', num, { name3: '붕대', bcode: '8800000000002' })

  await detail.getByRole('button', { name: '가격 수정' }).nth(1).click()
  await field('대여가').fill('12,000')
  // Closing with an unsaved price has to ask first, and 계속 작성 has to keep the input.
  await page.keyboard.press('Escape')
  await dialog('저장하지 않고 닫을까요?').getByText('계속 작성').click()
  // The rent field was opened at 0 and now holds 12,000, while 11,000 is stored, so the two edits
  // collide. The sale price has no open field, so its new value of 1,900 must be kept.
  server.as().records.change('stock_items', num, { price: 1900, price2: 11_000 })
  await field('대여가').press('Enter')
  await conflict.getByRole('row', { name: '대여가 11000 12000' }).waitFor()
  await button('이 내용으로 저장').click()
  await dialog('성공').getByText('확인').click()
  expect(stored('붕대')).toMatchObject({ price: 1900, price2: 12_000, price3: 900 })
  await page.keyboard.press('Escape')
  // The list has to show the new model after the panel is closed, without a reload of the page.
  await row('붕대').getByText('(B-5)').waitFor()
})

test('a late response is not shown under another tab; the search is kept, the chips are reset', async () => {
  const search = page.getByPlaceholder('품목명·바코드로 검색')
  await search.fill('거즈')
  // The answer to this search is held back until after the change of tab, where it would show 거즈
  // in the wrong list.
  server.next('POST /getProducts', { late: 1500 })
  await search.press('Enter')
  await page.getByRole('tab', { name: '당뇨용품' }).click()
  await page.getByText('해당 조건에 맞는 재고가 없습니다.').waitFor()
  // Waiting longer than the delay of 1,500 ms makes sure that the late answer had its chance to
  // appear before the rows are counted.
  await page.waitForTimeout(1700)
  expect(await row('거즈').count()).toBe(0)
  // The search words are the one active filter, as they came along from the other tab. Clearing
  // them brings back the rows of this tab.
  await button('필터 1 해제').click()
  await row('혈당측정검사지').waitFor()
  // A scan anywhere on the page searches for the item.
  await page.getByRole('tab', { name: '전체' }).click()
  await row('거즈').waitFor()
  await scan('8800000000002')
  await row('거즈').waitFor({ state: 'detached' })
  await row('붕대').waitFor()
  await search.click()
  await scan('8800000000001')
  await row('거즈').waitFor()
  // The scan has to replace the previous barcode in the field, not be appended to it.
  expect(await search.inputValue()).toBe('8800000000001')
})

test('selection and input survive a new search; hidden rows are saved, too', async () => {
  await button(/재고위치 등록/).click()
  const places = dialog('재고위치 등록')
  await places.getByRole('row').filter({ hasText: '붕대' }).getByRole('checkbox').check()
  await places.getByRole('row').filter({ hasText: '붕대' }).getByLabel('재고위치 번호').focus()
  // The cursor is in a number field, yet the scan has to go to the search of this window and leave
  // 거즈 as the match.
  await scan('8800000000001')
  const gauze = places.getByRole('row').filter({ hasText: '거즈' })
  await gauze.getByLabel('재고위치 구역').fill('나')
  await gauze.getByLabel('재고위치 번호').fill('7')
  await places.getByText('(2 / 1)').waitFor()
  await places.getByRole('searchbox').fill('')
  // A colleague has moved both items. One of them has no input here.
  server.as().records.change('stock_items', stored('붕대').num, { location: 'B-2-1' })
  // 거즈 has the input 나-7, so this move to 다-1 collides with it and has to be shown before saving.
  server.as().records.change('stock_items', stored('거즈').num, { location: '다-1' })
  await places.getByRole('button', { name: '저장' }).click()
  await dialog('저장 확인').getByText('저장', { exact: true }).click()
  await page.getByRole('row', { name: '거즈 재고위치 다-1 나-7' }).waitFor()
  await button('이 내용으로 저장').click()
  await dialog('저장 완료').getByText('확인').click()
  // 붕대 was ticked but got no new location, so the save must leave the colleague's B-2-1 alone.
  expect([stored('거즈').location, stored('붕대').location]).toEqual(['나-7', 'B-2-1'])
  await page.keyboard.press('Escape')
  // The new location has to be offered as a chip at once. Choosing it hides 붕대, which is stored
  // elsewhere.
  await button('나-7').click()
  await row('붕대').waitFor({ state: 'detached' })
  await row('거즈').waitFor()
})

test('a category added without a new item can be selected', async () => {
  await page.getByText('신규 품목 등록').click()
  await button('카테고리 관리').first().click()
  await field('카테고리1 이름').fill('보행용품')
  await field('카테고리2 이름').fill('지팡이 고무')
  await page.keyboard.press('Enter')
  await dialog('성공').getByText('확인').click()
  // The window is closed without registering an item, so the chip below has to come from the new
  // category alone.
  await dialog('신규 품목 등록').getByRole('button', { name: '닫기' }).click()
  await button('보행용품').waitFor()
})

test('a click on the image of a shop product opens its details', async () => {
  await page.getByRole('tab', { name: '하이메디' }).click()
  // The button in the row holds the image. It has to open the details inside the app, from which
  // the shop's own page can be reached.
  await row('채혈침').getByRole('button').click()
  await dialog('채혈침').getByText('원본 상품 페이지 열기').waitFor()
})
