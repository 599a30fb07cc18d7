import type { ShopKey } from '@bridge'
import type { Page } from 'playwright-core'
import { activityOf } from '../common/activity'
import { confirmOtherItems, findInCart, readCart } from './cart'
import { selectHaimediOption } from './shop-option'
import { NO_FORM, openOrderForm, type AddNote, type OrderRequest } from './order-form'
import { actAndSettle, click, open, QUANTITY, setQuantity, visibleButton, waitForVisible } from './page-steps'
import type { PurchaseOrderItem } from './purchase-items'
import { shopPage } from './sites'

/** A shop that sells directly or through a cart. */
interface CartShop {
  /** Selects an option and returns the shop's name for it. */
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

/** Selects the option and returns the shop's name for it, or an empty text if the product needs none. */
async function chooseOption(
  page: Page,
  shop: CartShop,
  { name, option }: PurchaseOrderItem,
  addNote: AddNote,
) {
  if (!option.trim()) return ''
  if (!shop.chooseOption) {
    addNote(
      `'${name}'의 옵션 '${option}'은(는) 이 쇼핑몰에서 자동으로 선택되지 않습니다. 옵션을 확인해 주세요.`,
    )
    return ''
  }
  const chosen = await shop.chooseOption(page, option)
  if (chosen) return chosen
  addNote(`'${name}'의 옵션 '${option}'을(를) 쇼핑몰에서 찾지 못했습니다. 옵션을 확인해 주세요.`)
  return (await visibleButton(page, QUANTITY).isVisible()) ? '' : option
}

/** Buys the product on the page directly. True if the order form is open and filled. */
export async function clickBuyNow(
  page: Page,
  site: CartShopKey,
  line: PurchaseOrderItem,
  request: OrderRequest,
  addNote: AddNote,
): Promise<boolean> {
  const shop: CartShop = CART_SHOPS[site]
  try {
    await chooseOption(page, shop, line, addNote)
    if (!(await setQuantity(page, line.quantity)))
      addNote(
        `'${line.name}'의 수량을 ${line.quantity}개로 바꾸지 못했습니다. 주문서에서 수량을 확인해 주세요.`,
      )
    return await openOrderForm(page, shop.buyNow, request, addNote)
  } catch (error) {
    if (page.isClosed()) throw error
    return false
  }
}

/** Adds the product on the page to the cart. Only the cart page shows for certain whether it worked. */
async function addToCart(page: Page, shop: CartShop, { quantity }: PurchaseOrderItem): Promise<boolean> {
  await setQuantity(page, quantity)
  if (!(await visibleButton(page, shop.addToCart).isVisible())) return false
  const address = page.url()
  await actAndSettle(page, () => click(page, shop.addToCart))
  if (activityOf(page).isWaiting) throw new Error('Timeout: the shop does not answer')
  if (page.url() !== address) return true
  const confirm = visibleButton(page, shop.confirmCart)
  if (!(await waitForVisible(page, confirm))) return false
  await actAndSettle(page, () => click(page, shop.confirmCart).catch(() => {}))
  return true
}

/**
 * Adds all lines to the cart, and opens and fills the order form for the whole cart. Lines from an earlier attempt stay
 * unchanged. Returns how many of the lines are in the cart.
 */
export async function addToCartAll(
  page: Page,
  site: CartShopKey,
  lines: PurchaseOrderItem[],
  { isCartTaken, ...request }: OrderRequest & { isCartTaken?: boolean },
  addNote: AddNote,
): Promise<number> {
  const shop: CartShop = CART_SHOPS[site]
  const cart = shopPage(site, shop.cart, lines[0].url)
  await open(page, cart)
  const before = await readCart(page)
  const known = new Map(
    lines.map((line) => [line, findInCart(before, line, shop.chooseOption ? line.option : '')]),
  )
  const others = before.filter((row) => isCartTaken || ![...known.values()].includes(row))
  if (others.length && !(await confirmOtherItems(page, others))) {
    addNote(`장바구니에 다른 상품이 있어 담지 않았습니다: ${others.map(({ name }) => name).join(', ')}`)
    return 0
  }

  const added = new Map<PurchaseOrderItem, { option: string; seemsIn: boolean }>()
  for (const line of lines) {
    let earlier = known.get(line)
    if (!earlier) {
      await open(page, line.url)
      const option = await chooseOption(page, shop, line, addNote)
      // The shop's name for the option is only known now.
      earlier = findInCart(before, line, option)
      if (!earlier) added.set(line, { option, seemsIn: await addToCart(page, shop, line) })
    }
    const pieces = earlier?.quantity ? ` ${earlier.quantity}개` : ''
    if (earlier)
      addNote(
        `'${line.name}'은(는) 장바구니에 이미${pieces} 있어 다시 담지 않았습니다. 수량을 확인해 주세요.`,
      )
  }

  await open(page, cart)
  const after = await readCart(page)
  let count = lines.length - added.size
  for (const [line, { option, seemsIn }] of added) {
    const row = findInCart(after, line, option)
    const wanted = Math.trunc(line.quantity)
    if (row || (seemsIn && !after.length)) count++
    else addNote(`'${line.name}'을(를) 장바구니에 담지 못했습니다.`)
    if (row?.quantity && wanted > 0 && row.quantity !== wanted)
      addNote(`'${line.name}'은(는) ${wanted}개 중 ${row.quantity}개만 담겼습니다. 수량을 확인해 주세요.`)
  }
  // Otherwise the order would contain only items from an earlier visit.
  if (!count) return 0
  if (!after.length) addNote('장바구니의 내용을 읽지 못했습니다. 다른 상품이 섞였는지 확인해 주세요.')
  if (!(await openOrderForm(page, shop.orderAll, request, addNote))) addNote(NO_FORM)
  return count
}
