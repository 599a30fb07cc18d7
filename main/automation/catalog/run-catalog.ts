import type { CatalogCredentials, CatalogOrderer, CatalogOrderResult, Failed, ShopKey } from '@bridge'
import type { BrowserContext, Page } from 'playwright-core'
import { askUser } from '../../ask-user'
import { showMainWindow } from '../../window/current'
import { openProfileWindow } from '../common/browser'
import { errorForUser } from '../common/errors'
import { createLogger } from '../common/flow-log'
import { messageOf } from '../common/redact'
import { isFormOpen, run, shopName } from './ordering'
import { isBareAddress, type PurchaseOrderItem } from './purchase-items'
import { keepSession, shopSessions, storedState } from './shop-sessions'
import { usableAccount } from './sign-in'
import { CATALOG_SITES, detectSite } from './sites'

/** The one window in which the user finishes orders, whatever the shop. */
interface ShopWindow {
  context: BrowserContext
  /**
   * As whom this window signed in, by shop. Sessions from earlier windows may be anybody's. Where a shop would not let the
   * program in, whoever signs in by hand does so for this account.
   */
  accounts: Map<ShopKey, string>
  /** Tabs as the program left them. */
  tabs: Map<Page, LeftTab>
}

interface LeftTab {
  url: string
  /** The order whose form waits there for the user. */
  form?: { order: string; customer?: string; result: Filled }
}

type Filled = { success: true } & CatalogOrderResult
type Outcome = Filled | Failed

const log = createLogger('카탈로그')
const CLOSED = new Error('Target page has been closed')
const ALREADY_OPEN =
  '같은 발주의 주문서가 이미 열려 있어 다시 채우지 않았습니다. 새로 채우려면 쇼핑몰 창에서 그 탭을 닫고 다시 발주해 주세요.'
let current: ShopWindow | null = null
let turn: Promise<unknown> = Promise.resolve()

/** Requests for the window wait for each other; one that fails lets the next one begin. */
function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const mine = turn.then(work)
  turn = mine.catch(() => {})
  return mine
}

export const shopWindow = () => current?.context

/** Where a shop ends once the user has ordered. */
const ORDERED = /order_?end|orderinquiryview/

/** Whatever the user may have begun in a tab is his; only one that nobody has touched is used again. */
function isFree({ tabs }: ShopWindow, tab: Page) {
  const url = tab.url()
  const left = tabs.get(tab)
  return !/^https?:/.test(url) || ORDERED.test(url) || (left?.url === url && !left.form)
}

/** The forms that still wait for the user, with their tabs. */
const waitingForms = ({ tabs }: ShopWindow) =>
  [...tabs].flatMap(([tab, { url, form }]) =>
    form && !tab.isClosed() && tab.url() === url ? { tab, ...form } : [],
  )

/** With another account than last time, nothing of the old session stays. False when the user wants to keep its forms. */
async function dropOtherAccount(site: ShopKey | null, account: CatalogCredentials | null) {
  const before = site && shopSessions.readStoredLoginId(site)
  if (!site || !account || !before || before === account.login_id) return true
  const window = current
  if (window?.context.pages().some((tab) => !isFree(window, tab)) && !(await mayCloseForms())) return false
  const close = () => window?.context.close()
  await shopSessions.invalidateSessionIfAccountChanged(site, account.login_id, close)
  log('info', `${shopName(site)} 계정 변경 감지 — 이전 세션 폐기 후 새 계정으로 로그인합니다.`)
  return true
}

async function mayCloseForms() {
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
  // Who signs out by hand may sign in as somebody else.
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

async function freeTab(window: ShopWindow) {
  const { context } = window
  const page = context.pages().find((tab) => isFree(window, tab)) ?? (await context.newPage())
  await page.bringToFront()
  return page
}

let running: AbortController | null = null

/** Ends the order that is being filled in, with its tab; false when there is none. */
export function stopOrdering(): boolean {
  running?.abort()
  return running !== null
}

/** Opens the shop, signs in and fills cart and order form. Throws only when no window can be opened. */
export const runCatalog = (
  items: PurchaseOrderItem[],
  credentials?: CatalogCredentials | null,
  deliveryRequest = '',
  orderer: CatalogOrderer | null = null,
) =>
  inTurn(async (): Promise<Outcome> => {
    const { signal } = (running = new AbortController())
    const site = detectSite(items[0]?.url ?? '')
    const name = shopName(site)
    const account = usableAccount(credentials, site)
    if (!(await dropOtherAccount(site, account)))
      return { success: false, error: '열려 있는 주문서를 마친 뒤 다시 발주해 주세요.' }

    const window = await openWindow(site)
    const order = JSON.stringify([items, account?.login_id, deliveryRequest, orderer])
    let result: Outcome
    let page: Page | undefined
    try {
      const forms = waitingForms(window)
      const waiting = forms.find((form) => form.order === order)
      if (waiting) {
        await waiting.tab.bringToFront()
        return { ...waiting.result, warning: ALREADY_OPEN }
      }
      const tab = (page = await freeTab(window))
      signal.addEventListener('abort', () => void tab.close())
      if (signal.aborted) throw CLOSED
      const signedInAs = site ? window.accounts.get(site) : undefined
      if (site) window.accounts.delete(site)
      const isCartTaken = forms.some(
        ({ customer, result: { site: shop, cartCount } }) =>
          shop === site && cartCount > 0 && customer !== orderer?.name,
      )
      result = await run(page, { items, account, deliveryRequest, orderer, isCartTaken }, signedInAs)
      // Fails when the user has closed it meanwhile.
      await page.bringToFront()
      const loginId = account?.login_id ?? signedInAs
      if (site && loginId) window.accounts.set(site, loginId)
      const isUntouched = result.success && !isFormOpen(result) && page.url() === items[0].url
      if (isUntouched) window.tabs.set(page, { url: page.url() })
      else if (result.success && isFormOpen(result))
        window.tabs.set(page, { url: page.url(), form: { order, customer: orderer?.name, result } })
    } catch (error) {
      log('error', `발주 오류 site=${site} url=${items[0]?.url}: ${messageOf(error)}`)
      // A page that is just being closed tells of a lost connection.
      const isGone = await page?.bringToFront().then(
        () => false,
        () => true,
      )
      const fallback = '발주 사이트 접속에 실패했습니다. 잠시 후 다시 시도해 주세요.'
      result = { success: false, error: errorForUser(isGone ? CLOSED : error, fallback) }
    }
    if (site)
      await keepSession(
        window.context,
        site,
        result.success && result.loggedIn ? account?.login_id : undefined,
      )
    report(name, result)
    // The program tells of troubles in its own window, over which the shop's lies now.
    const isTold = !items.every(isBareAddress) && (!result.success || result.warning)
    if (isTold) await showMainWindow()
    return result
  }).finally(() => (running = null))

function report(name: string, result: Outcome) {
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
