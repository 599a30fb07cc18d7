import {
  SHOPS,
  type CatalogCredentials,
  type CatalogOrderer,
  type CatalogOrderResult,
  type Failed,
  type ShopKey,
} from '@bridge'
import type { Page } from 'playwright-core'
import { armDialogHandler } from '../common/browser'
import { within } from '../common/until'
import { addToCartAll, clickBuyNow } from './cart-shops'
import { extractEroumDeliveries, extractHaimediDeliveries } from './deliveries'
import { matchDeliveriesToOrder } from './delivery-match'
import { addEroumSimpleOrder } from './eroum'
import { open } from './page-steps'
import { NO_FORM } from './order-form'
import { isUrlOnly, type PurchaseOrderItem } from './purchase-items'
import { openSignedIn } from './sign-in'
import { detectSite, shopPage } from './sites'

export interface PurchaseOrder {
  items: PurchaseOrderItem[]
  /** The account to order with. Null uses the shop's current session. */
  account: CatalogCredentials | null
  deliveryRequest: string
  orderer: CatalogOrderer | null
  /** The cart belongs to the order form of another customer, which is still open. */
  isCartTaken?: boolean
}

/** The shop's message after a product was added to the cart. */
const ADDED_TO_CART = /담(았|겼|기었)습니다/

const SIGN_IN = '계정을 확인하거나, 쇼핑몰 창에서 직접 로그인한 뒤 다시 발주해 주세요.'

export const shopName = (site: ShopKey | null) => (site ? SHOPS[site] : '외부 사이트')

/**
 * Fills in the shop's order form, which stays open for the user to check and pay. Never presses an order or payment
 * button. `signedInAs` is the account of the window's session.
 */
export async function prepareOrder(
  page: Page,
  { items, account, ...request }: PurchaseOrder,
  signedInAs?: string,
): Promise<({ success: true } & CatalogOrderResult) | Failed> {
  if (!items.length) return { success: false, error: 'URL이 필요합니다.' }
  const site = detectSite(items[0].url)
  const lines = items.filter((item) => detectSite(item.url) === site)
  const result: CatalogOrderResult = {
    site,
    loggedIn: false,
    buyNowClicked: false,
    cartCount: 0,
    simpleOrderCount: 0,
    movedToMypage: false,
    movedToOrderInquiry: false,
    deliveries: [],
    matchedDeliveries: [],
    productCount: items.length,
    message: '',
  }
  const notes = new Set<string>()
  const addNote = (note: string) => void notes.add(note)
  const dialogs = armDialogHandler(page, {
    accept: () => false,
    onDialog: (text) => ADDED_TO_CART.test(text) || addNote(`${shopName(site)} 안내: ${text}`),
  })
  try {
    result.loggedIn = await openSignedIn(page, lines[0].url, site, account, signedInAs)
    const isOrder = !items.every(isUrlOnly) || request.deliveryRequest.trim() || request.orderer
    if (isOrder) {
      if (site && !result.loggedIn) addNote(`${shopName(site)}에 로그인되지 않았습니다. ${SIGN_IN}`)
      if (lines.length < items.length)
        addNote(`다른 쇼핑몰의 품목 ${items.length - lines.length}건은 담지 않았습니다.`)
      await fillOrder(page, site, lines, request, result, addNote)
    }
  } finally {
    dialogs.dispose()
  }
  result.message = `${shopName(site)} ${outcome(result)}`
  if (notes.size) result.warning = [...notes].join('\n')
  return { success: true, ...result }
}

async function fillOrder(
  page: Page,
  site: ShopKey | null,
  lines: PurchaseOrderItem[],
  request: Omit<PurchaseOrder, 'items' | 'account'>,
  result: CatalogOrderResult,
  addNote: (note: string) => void,
) {
  if (site === 'haimedi' || site === 'kaha') {
    const asked = lines.filter(({ memo }) => memo.trim()).map(({ name, memo }) => `${name} (${memo.trim()})`)
    if (asked.length)
      addNote(
        `제품별 요청사항은 ${SHOPS[site]} 주문서에 적는 곳이 없습니다. 필요하면 배송 메모에 적어 주세요: ${asked.join(', ')}`,
      )
    if (lines.length > 1) result.cartCount = await addToCartAll(page, site, lines, request, addNote)
    else result.buyNowClicked = await clickBuyNow(page, site, lines[0], request, addNote)
  } else if (site === 'eroum') {
    result.simpleOrderCount = await addEroumSimpleOrder(page, lines, request, addNote)
  }
  if (!isFormOpen(result)) addNote(NO_FORM)

  if (site === 'haimedi') {
    const address = shopPage(site, '/mypage/index.php', lines[0].url)
    result.deliveries = await readInNewTab(page, address, extractHaimediDeliveries)
    result.matchedDeliveries = matchDeliveriesToOrder(lines, result.deliveries)
    result.movedToMypage = true
  } else if (site === 'eroum') {
    const address = shopPage(site, '/shop/orderinquiry.php', lines[0].url)
    result.deliveries = await readInNewTab(page, address, extractEroumDeliveries)
    result.movedToOrderInquiry = true
  }
}

/** The user is waiting for the order form, not for the deliveries of earlier orders. */
const DELIVERY_TIMEOUT_MS = 10_000

/** Reads another page of the shop in a new tab, so that the order form stays open and in front. */
async function readInNewTab<T>(
  page: Page,
  address: string,
  read: (page: Page) => Promise<T[]>,
): Promise<T[]> {
  const tab = await page.context().newPage()
  const look = async () => {
    await open(tab, address)
    return read(tab)
  }
  try {
    return await within(look(), DELIVERY_TIMEOUT_MS, [])
  } finally {
    await tab.close().catch(() => {})
    await page.bringToFront().catch(() => {})
  }
}

/** Whether the shop's window has a form that the user must finish. */
export const isFormOpen = ({ buyNowClicked, cartCount, simpleOrderCount }: CatalogOrderResult) =>
  buyNowClicked || cartCount + simpleOrderCount > 0

function outcome({ buyNowClicked, cartCount, simpleOrderCount }: CatalogOrderResult) {
  if (cartCount) return `${cartCount}건 장바구니 담기 후 장바구니로 이동했습니다.`
  if (simpleOrderCount) return `간편주문에 ${simpleOrderCount}건 입력했습니다.`
  if (buyNowClicked) return '주문서를 채웠습니다. 내용을 확인하고 쇼핑몰 창에서 주문해 주세요.'
  return '상품 페이지로 이동했습니다.'
}
