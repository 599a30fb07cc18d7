import type { ShopKey } from '@bridge'
import type { Page } from 'playwright-core'
import { activityOf } from '../common/activity'
import { inCart, mayGoAlong, readCart } from './cart'
import { selectHaimediOption } from './shop-option'
import { NO_FORM, openOrderForm, type OrderRequest, type Tell } from './order-form'
import { appears, buttonOf, click, open, QUANTITY, quietAfter, setQuantity } from './page-steps'
import type { PurchaseOrderItem } from './purchase-items'
import { shopPage } from './sites'

/** A shop whose products are bought at once or through its cart. */
interface CartShop {
  /** Answers the shop's own name of the option that it has chosen. */
  chooseOption?: (page: Page, option: string) => Promise<string>
  buyNow: string
  addToCart: string
  confirmCart: string
  cart: string
  orderAll: string
}

const CART_SHOPS = {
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
type CartShopKey = keyof typeof CART_SHOPS

/** Answers what the shop calls the wanted option; empty where its product needs none. */
async function chooseOption(page: Page, shop: CartShop, { name, option }: PurchaseOrderItem, tell: Tell) {
  if (!option.trim()) return ''
  if (!shop.chooseOption) {
    tell(`'${name}'의 옵션 '${option}'은(는) 이 쇼핑몰에서 자동으로 선택되지 않습니다. 옵션을 확인해 주세요.`)
    return ''
  }
  const chosen = await shop.chooseOption(page, option)
  if (chosen) return chosen
  tell(`'${name}'의 옵션 '${option}'을(를) 쇼핑몰에서 찾지 못했습니다. 옵션을 확인해 주세요.`)
  return (await buttonOf(page, QUANTITY).isVisible()) ? '' : option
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
    await chooseOption(page, shop, line, tell)
    if (!(await setQuantity(page, line.quantity)))
      tell(`'${line.name}'의 수량을 ${line.quantity}개로 바꾸지 못했습니다. 주문서에서 수량을 확인해 주세요.`)
    return await openOrderForm(page, shop.buyNow, request, tell)
  } catch (error) {
    if (page.isClosed()) throw error
    return false
  }
}

/** Puts the product on the page into the cart. Whether the shop has taken it is certain only from the cart itself. */
async function addToCart(page: Page, shop: CartShop, { quantity }: PurchaseOrderItem): Promise<boolean> {
  await setQuantity(page, quantity)
  if (!(await buttonOf(page, shop.addToCart).isVisible())) return false
  const address = page.url()
  await quietAfter(page, () => click(page, shop.addToCart))
  if (activityOf(page).waiting) throw new Error('Timeout: the shop does not answer')
  if (page.url() !== address) return true
  const confirm = buttonOf(page, shop.confirmCart)
  if (!(await appears(page, confirm))) return false
  await quietAfter(page, () => click(page, shop.confirmCart).catch(() => {}))
  return true
}

/**
 * Puts every line into the cart, orders the whole cart and fills the order form. Answers how many of the lines are in it:
 * one that an earlier attempt has put there stays as it is.
 */
export async function addToCartAll(
  page: Page,
  site: CartShopKey,
  lines: PurchaseOrderItem[],
  { isCartTaken, ...request }: OrderRequest & { isCartTaken?: boolean },
  tell: Tell,
): Promise<number> {
  const shop: CartShop = CART_SHOPS[site]
  const cart = shopPage(site, shop.cart, lines[0].url)
  await open(page, cart)
  const before = await readCart(page)
  const known = new Map(
    lines.map((line) => [line, inCart(before, line, shop.chooseOption ? line.option : '')]),
  )
  const others = before.filter((row) => isCartTaken || ![...known.values()].includes(row))
  if (others.length && !(await mayGoAlong(page, others))) {
    tell(`장바구니에 다른 상품이 있어 담지 않았습니다: ${others.map(({ name }) => name).join(', ')}`)
    return 0
  }

  const added = new Map<PurchaseOrderItem, { option: string; seemsIn: boolean }>()
  for (const line of lines) {
    let earlier = known.get(line)
    if (!earlier) {
      await open(page, line.url)
      const option = await chooseOption(page, shop, line, tell)
      // Only now it is known what the shop calls it.
      earlier = inCart(before, line, option)
      if (!earlier) added.set(line, { option, seemsIn: await addToCart(page, shop, line) })
    }
    const pieces = earlier?.quantity ? ` ${earlier.quantity}개` : ''
    if (earlier)
      tell(`'${line.name}'은(는) 장바구니에 이미${pieces} 있어 다시 담지 않았습니다. 수량을 확인해 주세요.`)
  }

  await open(page, cart)
  const after = await readCart(page)
  let count = lines.length - added.size
  for (const [line, { option, seemsIn }] of added) {
    const row = inCart(after, line, option)
    const wanted = Math.trunc(line.quantity)
    if (row || (seemsIn && !after.length)) count++
    else tell(`'${line.name}'을(를) 장바구니에 담지 못했습니다.`)
    if (row?.quantity && wanted > 0 && row.quantity !== wanted)
      tell(`'${line.name}'은(는) ${wanted}개 중 ${row.quantity}개만 담겼습니다. 수량을 확인해 주세요.`)
  }
  // An empty hand must not order what an earlier visit left in the cart.
  if (!count) return 0
  if (!after.length) tell('장바구니의 내용을 읽지 못했습니다. 다른 상품이 섞였는지 확인해 주세요.')
  if (!(await openOrderForm(page, shop.orderAll, request, tell))) tell(NO_FORM)
  return count
}
