/*
 * Runs whole orders and balance readings in a real browser against local demo shops, and compares
 * the results with what those shops received. The tests build on each other: the order window, its
 * tabs, the stored sessions and the askUser answer outlive a test, while carts, visits and shop
 * behaviour are reset before each one. They must therefore run in the written order. The second
 * test, for instance, expects the first one's order form to be still open, and the session test
 * expects cookies left by earlier orders.
 */
import type { CatalogOrderItem } from '@bridge'
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { hideAutomationWindows } from '../common/browser'
import { closeAutomationBrowsers } from '../flows'
import { startShops, type ShopSites } from '../demo/shops'
import { runCatalogDeposit } from './deposit'
import { purchaseItems } from './purchase-items'
import { runCatalog, shopWindow, stopOrdering } from './run-catalog'

/**
 * vi.mock is moved above the imports, so the mock it uses must be hoisted as well. In these tests
 * response 0 goes ahead and 1, the initial answer, declines.
 */
const askUser = vi.hoisted(() => vi.fn(async (_question: { detail?: string }) => ({ response: 1 })))
vi.mock('../../ask-user', () => ({ askUser }))

const folder = mkdtempSync(join(tmpdir(), 'shops-'))
const kept = (file: string) => join(folder, 'catalog-pw', file)
let shops: ShopSites

beforeAll(async () => {
  shops = await startShops()
  process.env.CORVANTA_USER_DATA = folder
  process.env.CORVANTA_SETTINGS = join(folder, 'settings.json')
  // Points the shop settings at the demo servers; this has to be in place before the first test
  // opens a shop.
  writeFileSync(process.env.CORVANTA_SETTINGS, JSON.stringify({ shops: shops.settings }))
  hideAutomationWindows()
})
// Browsers go first, since they use the shops and keep files in the folder open. The retries help
// where a file is released late.
afterAll(async () => {
  await closeAutomationBrowsers()
  await shops.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})
beforeEach(() => {
  shops.setBehaviour()
  // Emptying by length keeps the same arrays, so references held elsewhere stay valid.
  for (const cart of Object.values(shops.carts)) cart.length = 0
  shops.visits.length = shops.bought.length = 0
})

const account = (id: string) => ({ login_id: id, login_pw: `${id}-pw` })
const orderer = {
  name: '김하늘',
  phone: '01012345678',
  email: 'sky@example.com',
  zip: '06236',
  addr1: '서울 강남구 테헤란로 1',
  addr2: '101호',
}
/**
 * The date text is the delivery request, which the tests look for in the memo field.
 */
const order = (items: CatalogOrderItem[], id: string) =>
  runCatalog(purchaseItems(items), account(id), '2024-05-01 오후', orderer)

/** Path of the last tab, and the field changes that the shop's scripts received. */
async function inFront() {
  const page = shopWindow()!.pages().at(-1)!
  // As a string, "changes" is evaluated in the page, where it is a global variable of the demo
  // shop.
  return { path: new URL(page.url()).pathname, changes: await page.evaluate('changes') }
}
/**
 * Expected from haimedi and kaha alike. The receiver's data come from the same customer as the
 * orderer's.
 */
const filledForm = {
  orderName: '김하늘',
  orderCellPhone: '01012345678',
  orderEmail: 'sky@example.com',
  receiverName: '김하늘',
  receiverCellPhone: '01012345678',
  receiverZonecode: '06236',
  receiverAddress: '서울 강남구 테헤란로 1',
  receiverAddressSub: '101호',
  orderMemo: '2024-05-01 오후',
  useDepositAll: true,
  settleKind: 'pc',
  termAgree_privateProvider: true,
  termAgree_orderCheck: true,
}

test('one product: option, quantity and order form are filled in; nothing is ordered', async () => {
  const url = shops.address('haimedi', '/goods/goods_view.php?goodsNo=1001')
  const result = await order([{ url, option: '색상: 블루', name: '센서 패치', quantity: 3 }], 'firm')

  // Product number, option and quantity. The option has its surcharge, although the order says
  // "색상: 블루".
  expect(shops.bought).toEqual(['1001|블루 (+1,000원)|3'])
  expect(await inFront()).toEqual({ path: '/order/order.php', changes: filledForm })
  expect(shops.placedOrders()).toBe(0)
  expect(result).toMatchObject({ success: true, loggedIn: true, buyNowClicked: true, site: 'haimedi' })
  expect(result).not.toHaveProperty('warning')
  expect(result).toMatchObject({
    deliveries: [{ productName: '연속혈당측정기 센서 패치', status: '배송중' }, { status: '입금대기' }],
    matchedDeliveries: [
      {
        orderedName: '센서 패치',
        courier: 'CJ대한통운',
        invoiceNo: '123456789012',
        trackingLink: expect.stringMatching(/wblNo=123456789012$/),
      },
    ],
  })
})

test('a URL alone only opens the product page, next to the form that is still open', async () => {
  const page = purchaseItems(shops.address('haimedi', '/goods/goods_view.php?goodsNo=1002'))
  // The account of another shop is not used.
  await runCatalog(page, { ...account('other'), site_id: 'kaha' })
  expect(await inFront()).toEqual({ path: '/goods/goods_view.php', changes: {} })
  expect(shops.bought).toEqual([])
  expect(
    shopWindow()!
      .pages()
      .map((page) => new URL(page.url()).pathname),
  ).toContain('/order/order.php')
})

test('several products go through the cart; refused ones are reported', async () => {
  // Only 스왑 gets a request and an option, to check that both are reported in the warning.
  const line = (goodsNo: number, name: string) => ({
    url: shops.address('kaha', `/goods/goods_view.php?goodsNo=${goodsNo}`),
    name,
    quantity: 2,
    ...(name === '스왑' && { memo: '개별 포장', option: '대형' }),
  })
  const lines = [line(1002, '스왑'), line(1004, '채혈침'), line(1001, '센서'), line(5, '거즈')]
  const result = await order([...lines, { url: shops.address('medall', '/x'), name: '침대' }], 'firm')

  // Numbers 1004 and 1001 are refused, and the medall line belongs to another shop, so two entries
  // remain. The option between the bars is empty, because it wasn't selected.
  expect(shops.carts.kaha).toEqual(['1002||2', '5||2'])
  expect(await inFront()).toEqual({ path: '/order/order.php', changes: filledForm })
  expect(shops.placedOrders()).toBe(0)
  expect(result).toMatchObject({
    cartCount: 2,
    message: '가하 2건 장바구니 담기 후 장바구니로 이동했습니다.',
    warning: [
      '다른 쇼핑몰의 품목 1건은 담지 않았습니다.',
      '제품별 요청사항은 가하 주문서에 적는 곳이 없습니다. 필요하면 배송 메모에 적어 주세요: 스왑 (개별 포장)',
      "'스왑'의 옵션 '대형'은(는) 이 쇼핑몰에서 자동으로 선택되지 않습니다. 옵션을 확인해 주세요.",
      '가하 안내: 옵션을 선택해 주세요.',
      "'채혈침'을(를) 장바구니에 담지 못했습니다.",
      "'센서'을(를) 장바구니에 담지 못했습니다.",
    ].join('\n'),
  })
})

test('other items in the cart need a confirmation, and a repeated order adds nothing twice', async () => {
  const line = (goodsNo: number, option = '') => ({
    url: shops.address('haimedi', `/goods/goods_view.php?goodsNo=${goodsNo}`),
    name: `상품 ${goodsNo}`,
    option,
    quantity: 2,
  })
  const lines = [line(1001, '색상: 블루'), line(5)]
  // The first entry is the same product with another option: 블루그레이 must not count as the ordered
  // 블루.
  shops.carts.haimedi.push('1001|블루그레이|1', '77||4')
  expect(await order(lines, 'firm')).toMatchObject({
    cartCount: 0,
    warning: expect.stringContaining('상품 77'),
  })
  expect(askUser.mock.lastCall?.[0].detail).toContain(
    '연속혈당측정기 센서 패치 블루그레이 (1개)\n상품 77 (4개)',
  )
  expect(shops.carts.haimedi).toHaveLength(2)

  // This answer stays in force for later orders and tests until it is set again.
  askUser.mockResolvedValue({ response: 0 })
  expect(await order(lines, 'firm')).toMatchObject({ cartCount: 2 })
  const full = ['1001|블루그레이|1', '77||4', '1001|블루 (+1,000원)|2', '5||2']
  expect(shops.carts.haimedi).toEqual(full)
  const tabs = shopWindow()!.pages()
  // The same order again finds its form still open: no tab and no cart entry is added.
  expect(await order(lines, 'firm')).toMatchObject({
    cartCount: 2,
    warning: expect.stringContaining('이미 열려 있어'),
  })
  expect(shopWindow()!.pages()).toHaveLength(tabs.length)
  await tabs.at(-1)!.close()
  // With the form closed, the content of the cart decides. It already has 2 of product 5, so
  // nothing is added and the form opens again.
  expect(await order(lines, 'firm')).toMatchObject({
    cartCount: 2,
    warning: expect.stringContaining("'상품 5'은(는) 장바구니에 이미 2개 있어"),
  })
  expect(shops.carts.haimedi).toEqual(full)
  expect((await inFront()).path).toBe('/order/order.php')

  // The cart belongs to the first customer's form, so the same products for another customer need a confirmation.
  askUser.mockResolvedValueOnce({ response: 1 })
  // The answer 1 holds for a single question; later ones get 0 again.
  const other = { ...orderer, name: '박바다' }
  expect(await runCatalog(purchaseItems(lines), account('firm'), '', other)).toMatchObject({ cartCount: 0 })
})

test('the content of the cart counts, not the messages of the shop', async () => {
  const lines = [5, 6].map((goodsNo) => ({
    url: shops.address('kaha', `/goods/goods_view.php?goodsNo=${goodsNo}`),
    name: `상품 ${goodsNo}`,
    quantity: 2,
  }))
  // The shop refuses both products, so none counts.
  shops.setBehaviour({ cartRefuses: '재고가 부족합니다.' })
  expect(await order(lines, 'firm')).toMatchObject({
    cartCount: 0,
    warning: expect.stringContaining("'상품 6'을(를) 장바구니에 담지 못했습니다."),
  })
  // The shop's message claims success, but a stock of 1 leaves one piece of the 2 ordered.
  // cartCount counts products, not pieces, so it is 2. The missing receiverAddress field is
  // reported by its label 주소.
  shops.setBehaviour({
    cartSays: '장바구니에 담았습니다.',
    stock: 1,
    cover: true,
    missing: ['receiverAddress'],
  })
  expect(await order(lines, 'firm')).toMatchObject({
    cartCount: 2,
    warning: [
      "'상품 5'은(는) 2개 중 1개만 담겼습니다. 수량을 확인해 주세요.",
      "'상품 6'은(는) 2개 중 1개만 담겼습니다. 수량을 확인해 주세요.",
      '주문서에 들어가지 않은 항목이 있습니다. 직접 입력해 주세요: 주소',
    ].join('\n'),
  })
})

test('eroum: the simple-order form gets each product with its own option, quantity and request', async () => {
  const url = shops.address('eroum', '/shop/item.php')
  // The unknown product causes a note and the nameless one is skipped without a note; neither
  // leaves a row.
  const result = await order(
    [
      { url, name: '실버카 보행기', option: '네이비', quantity: 2, memo: '오전 배송' },
      { url, name: '없는 상품', quantity: 9 },
      { url, name: ' ' },
      { url, name: '욕창예방 방석' },
    ],
    'firm',
  )
  const page = shopWindow()!
    .pages()
    .find((tab) => tab.url().includes('simple_order'))!
  const values = (selector: string) =>
    page.locator(selector).evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value))
  // The first three values belong to the first product, the last two to the second, which has
  // quantity 1 and no request.
  expect(await values('#rows input, #rows select')).toEqual(['2', '2', '오전 배송', '1', ''])
  expect(await values('[id^="od_"]')).toEqual([
    orderer.name,
    orderer.phone,
    orderer.phone,
    orderer.zip,
    orderer.addr1,
    orderer.addr2,
    '2024-05-01 오후',
  ])
  expect(shops.placedOrders()).toBe(0)
  expect(result).toMatchObject({
    simpleOrderCount: 2,
    message: '이로움 간편주문에 2건 입력했습니다.',
    warning: "'없는 상품'을(를) 간편주문에서 찾지 못했습니다.",
    deliveries: [
      { productName: '실버카 보행기', courier: '한진택배', invoiceNo: '401234567890', status: '배송완료' },
      { productName: '욕창예방 방석', courier: '', invoiceNo: '', status: '상품준비중' },
    ],
  })
})

test('each shop has its own session, and another account starts a new one', async () => {
  // Reads the file at each call, so the check sees the cookies that were saved last.
  const members = () =>
    JSON.parse(readFileSync(kept('haimedi.json'), 'utf8')).cookies.map(
      ({ domain, value }: { domain: string; value: string }) => `${domain} ${value}`,
    )
  expect(members()).toEqual(['haimedi.localhost firm'])
  // The bits 0o077 are the rights of group and others; 0 means that they have no access to the
  // session.
  expect(statSync(kept('haimedi.json')).mode & 0o077).toBe(0)
  const profile = readFileSync(kept('haimedi-profile/Default/Preferences'), 'utf8')
  expect(JSON.parse(profile)).toMatchObject({ credentials_enable_service: false })
  const before = shopWindow()

  const url = shops.address('haimedi', '/goods/goods_view.php?goodsNo=1002')
  askUser.mockResolvedValue({ response: 1 })
  expect(await order([{ url, name: '스왑' }], 'branch')).toMatchObject({ success: false })
  // Declining the change of account keeps the old window.
  expect(shopWindow()).toBe(before)
  askUser.mockResolvedValue({ response: 0 })
  expect(await order([{ url, name: '스왑' }], 'branch')).toMatchObject({ loggedIn: true })
  // Agreeing replaces the window, the stored session and the recorded account.
  expect(shopWindow()).not.toBe(before)
  expect(members()).toEqual(['haimedi.localhost branch'])
  expect(readFileSync(kept('haimedi.account'), 'utf8')).toBe('branch')
})

test('a session that the user signed in by hand is used; a stop ends an order at once', async () => {
  const line = {
    url: shops.address('medall', '/goods/goods_view.php?goodsNo=5'),
    name: '침대',
    quantity: 1,
  }
  shops.setBehaviour({ captcha: true })
  expect(await order([line], 'firm')).toMatchObject({
    loggedIn: false,
    warning: expect.stringContaining('직접 로그인'),
  })
  const page = await shopWindow()!.newPage()
  await page.goto(shops.address('medall', '/signed-in?by=hand'))
  await shopWindow()!.addCookies([{ name: 'member', value: 'firm', url: shops.address('medall', '/') }])
  // The captcha is still on, so the sign-in can only come from the cookie added above.
  expect(await order([line], 'firm')).toMatchObject({ loggedIn: true })

  const url = shops.address('kaha', '/goods/goods_view.php?goodsNo=5')
  shops.setBehaviour({ silent: '/order/cart_ps.php' })
  const ordering = order([{ url, name: '거즈' }], 'firm')
  // The stop comes only after the cart request has reached the shop, so the order is under way. It
  // must then end within 2 seconds with the error for a closed window, not with a timeout.
  await vi.waitUntil(() => shops.visits.some(({ path }) => path === '/order/cart_ps.php'), {
    timeout: 20_000,
  })
  const start = performance.now()
  expect(stopOrdering()).toBe(true)
  expect(await ordering).toMatchObject({ success: false, error: expect.stringContaining('창이 닫혀') })
  expect(performance.now() - start).toBeLessThan(2000)
})

test('a page that imitates a shop receives neither password nor customer data', async () => {
  // The host begins with the shop's name but is a different one, so site is null.
  const url = `http://haimedi.elsewhere.localhost:${shops.port}/goods/goods_view.php?goodsNo=1002`
  const result = await order([{ url, name: '스왑', quantity: 1 }], 'firm')
  expect(result).toMatchObject({ site: null, message: '외부 사이트 상품 페이지로 이동했습니다.' })
  // A password or an order form would go out as POST, so the list has to be empty.
  expect(shops.visits.filter(({ method }) => method === 'POST')).toEqual([])
})

test('the deposit is read in a hidden browser; a refused account is reported without its password', async () => {
  expect(await runCatalogDeposit(account('firm'), 'kaha')).toEqual({
    success: true,
    loggedIn: true,
    deposit: '987,000',
    message: '가하 예치금은 987,000원입니다.',
  })
  // An unknown ID falls back to haimedi, which is why the error names 하이메디.
  expect(await runCatalogDeposit({ login_id: 'firm', login_pw: 'wrong-secret' }, 'unknown')).toEqual({
    success: false,
    loggedIn: false,
    error: '하이메디 로그인이 필요합니다. 계정을 확인해 주세요.',
  })
  // Reading the balance of another account keeps the open forms.
  const before = shopWindow()!.pages().length
  // The stored account is firm, so this one signs in separately and kaha.account keeps its
  // content.
  expect(await runCatalogDeposit(account('other'), 'kaha')).toMatchObject({ success: true })
  expect(shopWindow()!.pages()).toHaveLength(before)
  expect(readFileSync(kept('kaha.account'), 'utf8')).toBe('firm')
  // medall is a known shop without a readable balance, so the request below ends before a page is
  // opened and the emptied list stays empty.
  shops.visits.length = 0
  expect(await runCatalogDeposit(account('firm'), 'medall')).toMatchObject({ success: false })
  expect(shops.visits).toEqual([])
  // The log holds the messages of the earlier tests too, so this covers their sign-ins as well as
  // the refused one above.
  expect(readFileSync(join(folder, 'logs/main.log'), 'utf8')).not.toMatch(/firm-pw|wrong-secret/)
})
