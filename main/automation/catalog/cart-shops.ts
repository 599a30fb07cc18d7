import type { ShopKey } from '@bridge'
import type { Page } from 'playwright-core'
import { inCart, mayGoAlong, readCart } from './cart'
import { selectHaimediOption } from './shop-option'
import { openOrderForm, type OrderRequest } from './order-form'
import { ACTION, appears, click, exists, open, quietAfter, setQuantity } from './page-steps'
import type { PurchaseOrderItem } from './purchase-items'
import { shopPage } from './sites'

/** A shop whose products are bought at once or through its cart. */
interface CartShop {
  chooseOption?: (page: Page, option: string) => Promise<boolean>
  buyNow: string
  addToCart: string
  confirmCart: string
  cart: string
  orderAll: string
}

export const CART_SHOPS = {
  haimedi: {
    chooseOption: selectHaimediOption,
    buyNow: 'button.btn_add_order',
    addToCart: '#cartBtn',
    confirmCart: 'button.btn_confirm.btn_move_cart',
    cart: '/order/cart.php',
    orderAll: 'button.btn_order_whole_buy',
  },
  kaha: {
    buyNow: 'a.btn-add-order',
    addToCart: 'a.btn-add-cart',
    confirmCart: 'button.layer-cartaddconfirm',
    cart: '/order/cart.php',
    orderAll: 'button.cart-orderall',
  },
} satisfies Partial<Record<ShopKey, CartShop>>
export type CartShopKey = keyof typeof CART_SHOPS

/** Hears what the user must still do by hand. */
export type Tell = (note: string) => void

async function prepare(
  page: Page,
  shop: CartShop,
  { name, option, quantity }: PurchaseOrderItem,
  tell: Tell,
) {
  if (option && shop.chooseOption && !(await shop.chooseOption(page, option)))
    tell(`'${name}'의 옵션 '${option}'을(를) 쇼핑몰에서 찾지 못했습니다. 옵션을 확인해 주세요.`)
  await setQuantity(page, quantity)
}

/** Orders the product on the page at once; true when the order form is open and filled. */
export async function clickBuyNow(
  page: Page,
  site: CartShopKey,
  line: PurchaseOrderItem,
  request: OrderRequest,
  tell: Tell,
): Promise<boolean> {
  const shop: CartShop = CART_SHOPS[site]
  try {
    await prepare(page, shop, line, tell)
    return (await exists(page, shop.buyNow)) && (await openOrderForm(page, shop.buyNow, request))
  } catch {
    return false
  }
}

/** Puts the product on the page into the cart; false when the shop offers no cart for it or refuses. */
async function addToCart(page: Page, shop: CartShop, line: PurchaseOrderItem, tell: Tell): Promise<boolean> {
  await prepare(page, shop, line, tell)
  if (!(await exists(page, shop.addToCart))) return false
  const address = page.url()
  let refused = false
  const notice = () => (refused = true)
  page.on('dialog', notice)
  try {
    await quietAfter(page, () => click(page, shop.addToCart))
    const confirm = page.locator(shop.confirmCart).first()
    if (page.url() === address && (await appears(page, confirm)))
      await quietAfter(page, () => confirm.click({ timeout: ACTION }).catch(() => {}))
    else if (refused) return false
    return true
  } finally {
    page.off('dialog', notice)
  }
}

/**
 * Puts every line into the cart, orders the whole cart and fills the order form. Answers how many of the lines are in it:
 * one that an earlier attempt has put there stays as it is.
 */
export async function addToCartAll(
  page: Page,
  site: CartShopKey,
  lines: PurchaseOrderItem[],
  request: OrderRequest,
  tell: Tell,
): Promise<number> {
  const shop: CartShop = CART_SHOPS[site]
  const cart = shopPage(site, shop.cart, lines[0].url)
  await open(page, cart)
  const before = await readCart(page)
  const known = new Map(lines.map((line) => [line, inCart(before, line)]))
  const others = before.filter((row) => ![...known.values()].includes(row))
  if (others.length && !(await mayGoAlong(others))) {
    tell(`장바구니에 다른 상품이 있어 담지 않았습니다: ${others.map(({ name }) => name).join(', ')}`)
    return 0
  }

  let count = 0
  for (const line of lines) {
    const earlier = known.get(line)
    if (earlier) {
      const pieces = earlier.quantity ? ` ${earlier.quantity}개` : ''
      tell(`'${line.name}'은(는) 장바구니에 이미${pieces} 있어 다시 담지 않았습니다. 수량을 확인해 주세요.`)
    } else {
      await open(page, line.url)
      if (!(await addToCart(page, shop, line, tell))) {
        tell(`'${line.name}'을(를) 장바구니에 담지 못했습니다.`)
        continue
      }
    }
    count++
  }
  // An empty hand must not order what an earlier visit left in the cart.
  if (!count) return 0
  await open(page, cart)
  if (!(await readCart(page)).length)
    tell('장바구니의 내용을 읽지 못했습니다. 다른 상품이 섞였는지 확인해 주세요.')
  if (await exists(page, shop.orderAll)) await openOrderForm(page, shop.orderAll, request)
  return count
}
