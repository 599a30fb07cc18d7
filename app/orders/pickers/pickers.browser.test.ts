/*
 * Drives the pickers in a browser page against the mock server, from opening to the events they
 * emit. One page and one server are started for all tests here. `fillPickers` supplies the
 * records, and `beforeEach` clears the routes and dialogs that a test leaves behind. `open` starts
 * a picker through the app's own `openScreen` and collects its events on the page's `window`, from
 * where `picked` reads them back. Tests mostly poll for results, because responses and events
 * arrive some time after a click or key.
 */
import type { JSHandle } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { registerUnit } from '../../../server/effects'
import type { TestServer } from '../../../server/testing/server'
import { startPage } from '@/testing/start-page'

/** The pickers, with the mock server. */
const { page, server, button, dialog, notice } = await startPage({ records: fillPickers })

/**
 * Fourteen clients share one name and differ only in number, 700111 to 700124, so a search for the
 * name fills more than one page.
 */
async function fillPickers(server: TestServer) {
  const scope = server.as()
  for (let number = 1; number <= 14; number++) {
    scope.records.add('clients', {
      name: '한이름',
      number: `7001${10 + number}-2000000`,
      phone1: '01000000000',
    })
  }
  const units = [1, 2, 3].map((number) => {
    registerUnit(scope, { number: `R-${number}`, name: `발생기 ${number}호`, kind: '가정용' })
    return scope.records.first('stock_items', { bcode: `R-${number}` })!.num
  })
  // Only R-1 and R-2 go into the order; R-3 stays free for the case where the rental check fails.
  const products = [0, 1].map((at) => ({
    id: units[at],
    quantity: 1,
    selected_target: '대여',
    rentprice: 100_000,
    options: { bcode: [`R-${at + 1}`] },
  }))
  // Both units belong to one rental, so that returning R-1 alone can be shown to leave R-2 with
  // its renter.
  const rental = { name: '이바다', rental_type: 'o', rental_start: '2026-01-01', rental_end: '2026-12-31' }
  await server.ask('POST /order', { ...rental, products }, 'admin')
}

// Routes go first, so that no delayed or aborted request of the last test affects this one. Escape
// closes one dialog at a time, hence the loop.
beforeEach(async () => {
  await page.unrouteAll()
  while (await page.getByRole('dialog').count()) await page.keyboard.press('Escape')
})

type Picked = [event: string, ...payload: any[]][]

/** The page's own modules. */
const core = (): Promise<JSHandle<any>> => page.evaluateHandle(`import('/core/index.ts')`)

/** Opens a picker as another screen would. `picked()` returns its events. */
const open = async (name: string, props = {}) =>
  (await core()).evaluate(
    ({ openScreen }, [name, props]) => {
      // A new array at every opening, so events of an earlier picker are not counted.
      const picked: Picked = ((window as any).picked = [])
      const lines: unknown[] = []
      const note =
        (event: string) =>
        (...payload: unknown[]) =>
          void picked.push([event, ...payload])
      // Not awaited: the promise is about the pick, and waiting for it here would keep `open` from
      // returning while the picker is still open.
      void openScreen(name, {
        ...props,
        existingProducts: lines,
        onClientDetail: note('client'),
        onClientMultiDetail: note('clients'),
        onClientOrderDetail: note('order'),
        onUpdateProduct: note('raised'),
        // The line joins `lines`, the same array the picker got as `existingProducts`, before it
        // is noted. Without this a second pick of the product would find no line to raise.
        onProductDetail: (line: unknown) => {
          lines.push(line)
          note('line')(line)
        },
      })
    },
    [name, props] as const,
  )
/**
 * Returns a copy of the events as they are at the time of the call. A line that was raised in
 * place therefore shows its new quantity in its first event too.
 */
const picked = (): Promise<Picked> => page.evaluate(() => (window as any).picked)

/**
 * A count of 0 means that the picker has closed.
 */
const frame = () => page.locator('.modal-content')
const rows = () => frame().locator('tbody tr')
const row = (text: string) => rows().filter({ hasText: text })

async function search(text: string) {
  await frame().getByRole('searchbox').fill(text)
  await page.keyboard.press('Enter')
}

test('people of one name can be picked separately, and ticks are kept across pages and searches', async () => {
  await open('client-picker', { multiSelect: true })
  await search('한이름')
  await row('700124-2000000').click()
  await row('700122-2000000').getByRole('checkbox').check()
  await frame().getByRole('button', { name: '다음 페이지' }).click()
  // The last row of the second page must be there before "select all" is ticked, or the tick could
  // apply to the first page.
  await row('700111-2000000').waitFor()
  await frame().getByLabel('모두 선택').check()
  await search('박가람')
  await expect.poll(() => rows().count()).toBe(1)
  // Two single ticks and the four rows of the second page make six, although the list now shows
  // only 박가람.
  await button('적용 (6명)').click()
  await dialog('고객 선택 완료').waitFor()
  expect(await frame().count()).toBe(0)
  const [[, clients]] = await picked()
  // Characters 4 and 5 tell the clients apart: "700124-2000000" gives "24". They come in the order
  // of ticking, and within "select all" in the order of the rows.
  expect(clients.map(({ number }: { number: string }) => number.slice(4, 6))).toEqual([
    ...['24', '22'],
    ...['14', '13', '12', '11'],
  ])
})

test('a click does not pick a row that does not match the typed search', async () => {
  let answer = () => {}
  const pressed = new Promise<void>((done) => (answer = done))
  // Holds back the search for the typed name until `answer` is called, so the old rows are still
  // listed when the click comes.
  await page.route(/getClients.*search=%EC%B5%9C/, (route) => pressed.then(() => route.continue()))
  await open('client-picker')
  await rows().nth(1).waitFor()
  await frame().getByRole('searchbox').fill('최누리')
  // `force` skips Playwright's checks that the row can receive the click; the click has to be made
  // even if the list is blocked meanwhile.
  await rows().first().click({ force: true })
  answer()
  await expect.poll(() => rows().count()).toBe(1)
  expect(await picked()).toEqual([])
  await row('최누리').click()
  await expect.poll(picked).toMatchObject([['client', { name: '최누리' }, {}]])
})

test('the newest search wins, even if an older response arrives last', async () => {
  // The reply is fetched at once but delivered 600 ms later, after that of the second search.
  await page.route(/getClients.*search=%EA%B9%80/, async (route) => {
    const reply = await route.fetch()
    await page.waitForTimeout(600)
    await route.fulfill({ response: reply })
  })
  await open('client-picker')
  await search('김하늘')
  await search('최누리')
  await row('최누리').waitFor()
  // Longer than the delay above, so the late reply has had time to arrive and would have replaced
  // the row.
  await page.waitForTimeout(700)
  expect(await rows().count()).toBe(1)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(picked).toMatchObject([['client', { name: '최누리' }, {}]])
})

test('a diabetes client comes with parts of an earlier order; Escape leads one step back', async () => {
  const strips = server.as().records.first('stock_items', { name0: '당뇨용품' })!
  const customer = { name: '박가람', number: '6511201000003', orderdate: '2026-01-05', rental_type: 'd' }
  const products = [{ id: strips.num, quantity: 3, selected_target: '구입', buyprice: 15_000 }]
  const { body } = await server.ask('POST /order', { ...customer, products }, 'admin')
  // The 90 days are looked for twice: as "90일" in the preview and as `payment_days` in the picked
  // claim.
  const claim = { orderId: body.orderId, name: '박가람', paymentDays: 90, diseaseCode: 'E11' }
  await server.ask('POST /diabetesClaimData', claim, 'admin')

  await open('client-picker', { withOrderHistory: true })
  await search('박가람')
  await row('박가람').click()
  await page.getByText('90일').waitFor()
  // Escape in the order preview returns to the client list with the row still active, so Enter
  // alone opens the preview again.
  await page.keyboard.press('Escape')
  await row('박가람').waitFor()
  await page.keyboard.press('Enter')
  // Unticking one part must show both in the summary line and as `doctor: false` in the pick.
  await frame().getByLabel('의사 정보').uncheck()
  await page.getByText('품목 1건 · 처방 조건', { exact: true }).waitFor()
  await button('주문서까지 불러오기').click()
  await expect.poll(picked).toMatchObject([
    [
      'order',
      {
        client: { name: '박가람' },
        order: { num: body.orderId, orderdate: '2026-01-05' },
        products: [{ b_product_id: strips.num, quantity: 3 }],
        claim: { payment_days: 90 },
        parts: { items: true, calc: true, doctor: false },
      },
    ],
  ])
  expect(await frame().count()).toBe(0)
})

test('categories that could not be read show an error and can be loaded again', async () => {
  // Only the next request is refused, so the retry gets a normal answer.
  server.next('GET /getAllCategories', { refused: 500 })
  await open('product-picker')
  await page.getByText('품목분류를 불러오지 못했습니다.').waitFor()
  await button('다시 시도').click()
  await button('당뇨용품').waitFor()
  server.next('GET /getNoninsuredCategories', { refused: 500 })
  await page.getByText('하이메디', { exact: true }).first().click()
  const failure = page.getByText('카테고리를 불러오지 못했습니다.')
  await failure.waitFor()
  await button('다시 시도').click()
  await failure.waitFor({ state: 'detached' })
})

test('a product can be picked by keyboard: type, Enter, Down, Enter', async () => {
  await open('product-picker')
  await rows().nth(1).waitFor()
  // Typed without clicking the search box first, so this also needs the picker to take the focus
  // when it opens.
  await page.keyboard.type('혈당측정검사지')
  for (const key of ['Enter', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  await expect
    .poll(picked)
    .toMatchObject([['line', { item: { name: expect.stringContaining('혈당측정검사지') } }]])
})

test('picking a product again raises its quantity, and Escape closes only the top dialog', async () => {
  await open('product-picker')
  // The double click counts as one pick: three clicks in all give one new line and one raise,
  // hence quantity 2.
  await row('혈당측정검사지').dblclick()
  await row('혈당측정검사지').click()
  await expect.poll(async () => (await picked()).map(([event]) => event)).toEqual(['line', 'raised'])
  const units = [{ barcode: '8800000000011 (DM0001)' }]
  expect((await picked())[0][1]).toMatchObject({ quantity: 2, units })

  // The order now holds a purchase line, so renting is refused with a notice and no line is added.
  await row('수동 휠체어').getByRole('button', { name: '대여' }).click()
  await notice('현재 주문에는 구입 제품만 추가할 수 있습니다.').waitFor()

  await page.route('**/productImageUrl*', (route) => route.fulfill({ json: { url: '/icon.png' } }))
  await row('혈당측정검사지').getByRole('button', { name: '이미지 크게 보기' }).click()
  await dialog('혈당측정검사지 50매').waitFor()
  await page.keyboard.press('Escape')
  await dialog('혈당측정검사지 50매').waitFor({ state: 'detached' })
  expect(await frame().count()).toBe(1)
})

test('a rented concentrator can be ordered only after its return, which ends no other rental', async () => {
  // Reads the renters from the server's records, R-1 before R-2, instead of relying on what the
  // page shows.
  const renters = () =>
    server
      .as()
      .records.list('oxygen_devices', { oxy_number: ['R-1', 'R-2'] }, { sort: 'oxy_number' })
      .map((unit) => unit.oxy_rental_name)
  await open('product-picker')
  await search('R-1')
  await row('R-1').getByText('대여중').click()
  await dialog('이미 대여 중인 산소발생기').getByText('이미 이바다님이 대여 중입니다.').waitFor()

  // Without the list of units it is unknown what a stop would end.
  await page.route(/getOxygenList(?!.*search)/, (route) => route.fulfill({ json: { success: false } }))
  await button('대여 중지').click()
  await dialog('처리 실패').getByText('확인').click()
  await page.unroute(/getOxygenList(?!.*search)/)

  await row('R-1').click()
  await button('대여 중지').click()
  const form = dialog('회수등록 (부분 회수)')
  await form.getByLabel('회수 사유').selectOption({ label: '고장' })
  // The first attempt is refused to show that the form stays open and keeps the chosen reason for
  // another try.
  server.next('POST /partialStopRental', { refused: 400 })
  await form.getByRole('button', { name: '회수등록' }).click()
  await dialog('처리 실패').getByText('확인').click()
  expect(await form.getByLabel('회수 사유').locator('option:checked').innerText()).toBe('고장')
  await form.getByRole('button', { name: '회수등록' }).click()
  await dialog('회수등록 및 대여 중지 완료').getByText('R-1 산소발생기만 회수 등록되었습니다.').waitFor()
  // R-1 is back in the shop and R-2 is still rented. The return by itself picks nothing; the row
  // has to be clicked again.
  expect([renters(), await picked()]).toEqual([['매장', '이바다'], []])
  await page.keyboard.press('Escape')

  await row('R-1').click()
  await expect.poll(picked).toMatchObject([['line', { units: [{ barcode: 'R-1' }], quantity: 1 }]])
  await row('R-1').click()
  await notice('이미 주문에 있는 산소발생기입니다.').waitFor()

  await search('R-3')
  await row('R-3').waitFor()
  // Blocked only once R-3 is listed, so that the check made on the click is what fails.
  await page.route('**/getOxygenList*', (route) => route.abort())
  await row('R-3').click()
  await notice('대여 여부를 확인하지 못했습니다.').waitFor()
  // Two lines, R-1 and R-3: the repeated R-1 added none, while a failed rental check gives a
  // notice but does not stop the pick.
  await expect.poll(async () => (await picked()).length).toBe(2)
})
