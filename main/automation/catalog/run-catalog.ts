import type { CatalogCredentials, CatalogOrderer, CatalogOrderResult, Failed, ShopKey } from '@bridge'
import type { BrowserContext, Page } from 'playwright-core'
import { askUser } from '../../ask-user'
import { showMainWindow } from '../../window/current'
import { openProfileWindow } from '../common/browser'
import { errorForUser } from '../common/errors'
import { createLogger } from '../common/flow-log'
import { messageOf } from '../common/redact'
import { isFormOpen, prepareOrder, shopName, type PurchaseOrder } from './ordering'
import { isUrlOnly, type PurchaseOrderItem } from './purchase-items'
import { saveSession, shopSessions, storedState } from './shop-sessions'
import { usableAccount } from './sign-in'
import { CATALOG_SITES, detectSite } from './sites'

/** The window in which the user finishes orders, shared by all shops. */
interface ShopWindow {
  context: BrowserContext
  /**
   * Account that this window signed in with, by shop. Unknown for sessions of earlier windows. If a shop refused the
   * sign-in, the user is expected to sign in by hand with this account.
   */
  accounts: Map<ShopKey, string>
  /** State of each tab when the program left it. */
  tabs: Map<Page, LeftTab>
}

interface LeftTab {
  url: string
  /** The order whose form the user must finish in this tab. */
  form?: { key: string; customer?: string; result: Filled }
}

type Filled = { success: true } & CatalogOrderResult
type Outcome = Filled | Failed

const log = createLogger('카탈로그')
const CLOSED = new Error('Target page has been closed')
const ALREADY_OPEN =
  '같은 발주의 주문서가 이미 열려 있어 다시 채우지 않았습니다. 새로 채우려면 쇼핑몰 창에서 그 탭을 닫고 다시 발주해 주세요.'
let current: ShopWindow | null = null
let queue: Promise<unknown> = Promise.resolve()

/** Runs requests for the window one after the other, also after a failure. */
function runInTurn<T>(work: () => Promise<T>): Promise<T> {
  const mine = queue.then(work)
  queue = mine.catch(() => {})
  return mine
}

export const shopWindow = () => current?.context

/** URLs of the page after a completed order. */
const ORDERED = /order_?end|orderinquiryview/

/** Only tabs that the user has not touched are reused. */
function isFree({ tabs }: ShopWindow, tab: Page) {
  const url = tab.url()
  const left = tabs.get(tab)
  return !/^https?:/.test(url) || ORDERED.test(url) || (left?.url === url && !left.form)
}

/** Forms that the user must still finish, with their tabs. */
const openForms = ({ tabs }: ShopWindow) =>
  [...tabs].flatMap(([tab, { url, form }]) =>
    form && !tab.isClosed() && tab.url() === url ? { tab, ...form } : [],
  )

/** Deletes the old session if the account has changed. False if the user wants to keep its open forms. */
async function discardOtherAccount(site: ShopKey | null, account: CatalogCredentials | null) {
  const before = site && shopSessions.readStoredLoginId(site)
  if (!site || !account || !before || before === account.login_id) return true
  const window = current
  if (window?.context.pages().some((tab) => !isFree(window, tab)) && !(await confirmClosingForms()))
    return false
  const close = () => window?.context.close()
  await shopSessions.invalidateSessionIfAccountChanged(site, account.login_id, close)
  log('info', `${shopName(site)} 계정 변경 감지 — 이전 세션 폐기 후 새 계정으로 로그인합니다.`)
  return true
}

async function confirmClosingForms() {
  const { response } = await askUser({
    type: 'question',
    buttons: ['닫고 계속', '취소'],
    defaultId: 1,
    cancelId: 1,
    title: '주문하지 않은 주문서',
    message: '다른 쇼핑몰 계정으로 채운 주문서가 열려 있습니다.',
    detail: '계속하면 그 주문서가 닫힙니다. 아직 주문하지 않았다면 먼저 주문해 주세요.',
  })
  return response === 0
}

async function openWindow(site: ShopKey | null): Promise<ShopWindow> {
  if (current) return current
  const context = await openProfileWindow(shopSessions.profileDirFor(site ?? undefined))
  const opened: ShopWindow = { context, accounts: new Map(), tabs: new Map() }
  // After signing out by hand, the user may sign in with another account.
  context.on('request', (request) => {
    const shop = request.isNavigationRequest() && detectSite(request.url())
    if (shop && new URL(request.url()).pathname === CATALOG_SITES[shop].logout) opened.accounts.delete(shop)
  })
  context.once('close', () => {
    if (current === opened) current = null
  })
  const cookies = (site && storedState(site)?.cookies) || []
  if (cookies.length) await context.addCookies(cookies).catch(() => {})
  return (current = opened)
}

async function takeFreeTab(window: ShopWindow) {
  const { context } = window
  const page = context.pages().find((tab) => isFree(window, tab)) ?? (await context.newPage())
  await page.bringToFront()
  return page
}

let running: AbortController | null = null

/** Stops filling in an order and closes its tab. False if none is in progress. */
export function stopOrdering(): boolean {
  running?.abort()
  return running !== null
}

/** Opens the shop, signs in and fills cart and order form. Throws only if no window can be opened. */
export const runCatalog = (
  items: PurchaseOrderItem[],
  credentials?: CatalogCredentials | null,
  deliveryRequest = '',
  orderer: CatalogOrderer | null = null,
) =>
  runInTurn(async (): Promise<Outcome> => {
    const { signal } = (running = new AbortController())
    const site = detectSite(items[0]?.url ?? '')
    const order = { items, account: usableAccount(credentials, site), deliveryRequest, orderer }
    if (!(await discardOtherAccount(site, order.account)))
      return { success: false, error: '열려 있는 주문서를 마친 뒤 다시 발주해 주세요.' }

    const window = await openWindow(site)
    const openForm = await showOpenForm(window, order)
    if (openForm) return openForm

    const result = await fillForm(window, site, order, signal)
    await saveAndReport(window, site, order, result)
    return result
  }).finally(() => (running = null))

const keyOf = ({ items, account, deliveryRequest, orderer }: PurchaseOrder) =>
  JSON.stringify([items, account?.login_id, deliveryRequest, orderer])

/** False if the tab has been closed. */
const showTab = (tab: Page) =>
  tab.bringToFront().then(
    () => true,
    () => false,
  )

/** If the user must still finish the form of the same order, shows that form instead of filling in another. */
async function showOpenForm(window: ShopWindow, order: PurchaseOrder): Promise<Filled | null> {
  const form = openForms(window).find(({ key }) => key === keyOf(order))
  return form && (await showTab(form.tab)) ? { ...form.result, warning: ALREADY_OPEN } : null
}

async function fillForm(
  window: ShopWindow,
  site: ShopKey | null,
  order: PurchaseOrder,
  signal: AbortSignal,
): Promise<Outcome> {
  const { items, account, orderer } = order
  let page: Page | undefined
  try {
    const tab = (page = await takeFreeTab(window))
    signal.addEventListener('abort', () => void tab.close())
    if (signal.aborted) throw CLOSED
    const signedInAs = site ? window.accounts.get(site) : undefined
    if (site) window.accounts.delete(site)
    const isCartTaken = openForms(window).some(
      ({ customer, result }) => result.site === site && result.cartCount > 0 && customer !== orderer?.name,
    )
    const result = await prepareOrder(tab, { ...order, isCartTaken }, signedInAs)
    // Throws if the user has closed the tab.
    await tab.bringToFront()
    const loginId = account?.login_id ?? signedInAs
    if (site && loginId) window.accounts.set(site, loginId)
    const url = tab.url()
    if (result.success && isFormOpen(result))
      window.tabs.set(tab, { url, form: { key: keyOf(order), customer: orderer?.name, result } })
    else if (result.success && url === items[0].url) window.tabs.set(tab, { url })
    return result
  } catch (error) {
    log('error', `발주 오류 site=${site} url=${items[0]?.url}: ${messageOf(error)}`)
    // A closing page reports a lost connection, so check whether it still exists.
    const isGone = page && !(await showTab(page))
    const fallback = '발주 사이트 접속에 실패했습니다. 잠시 후 다시 시도해 주세요.'
    return { success: false, error: errorForUser(isGone ? CLOSED : error, fallback) }
  }
}

async function saveAndReport(
  { context }: ShopWindow,
  site: ShopKey | null,
  { items, account }: PurchaseOrder,
  result: Outcome,
) {
  const isLoggedIn = result.success && result.loggedIn
  if (site) await saveSession(context, site, isLoggedIn ? account?.login_id : undefined)
  logOutcome(shopName(site), result)
  // The program shows failures and warnings in its own window, which the shop's window covers.
  const isShown = !items.every(isUrlOnly) && (!result.success || result.warning)
  if (isShown) await showMainWindow()
}

function logOutcome(name: string, result: Outcome) {
  if (!result.success) return log('info', `${name} 발주 실패 — ${result.error}`)
  const { deliveries, matchedDeliveries, loggedIn, warning } = result
  const tracked = deliveries.length
    ? `, 배송추적 ${deliveries.length}건 추출·발주품목 ${matchedDeliveries.length}건 매칭`
    : ''
  log('info', `${result.message} (${loggedIn ? '로그인' : '비로그인'} 상태${tracked})`)
  if (warning) log('warn', warning)
  deliveries.forEach((row, index) => {
    const known = (value: string) => value || '(없음)'
    log(
      'info',
      `${name} 배송정보 ${index + 1}/${deliveries.length} — 품목: ${row.productName || '(미상)'} | ` +
        `택배사: ${known(row.courier)} | 운송장번호: ${known(row.invoiceNo)} | ` +
        `배송상태: ${known(row.status)} | 배송추적링크: ${known(row.trackingLink)}`,
    )
  })
}
