import type { Page } from 'playwright-core'
import { askUser } from '../../ask-user'
import { showMainWindow } from '../../window/current'
import { extractGoodsNo } from './delivery-match'
import { namesOption } from './option-match'
import type { PurchaseOrderItem } from './purchase-items'

/** A line in the shop's cart. */
interface CartLine {
  goodsNo: string
  /** The product's name in the cart, with its option. */
  name: string
  /** The whole text of the line. */
  text: string
  /** 0 if the cart doesn't show it. */
  quantity: number
}

/** Reads the open cart page. A line has a check box and a link to a product. */
export async function readCart(page: Page): Promise<CartLine[]> {
  const rows = await page.locator('tr, li').evaluateAll((all) =>
    all.flatMap((row) => {
      const links = [...row.querySelectorAll<HTMLAnchorElement>('a[href*="goodsNo="]')]
      const box = row.querySelector('input[type="checkbox"]')
      if (!links.length || !box || row.querySelector('tr, li input[type="checkbox"]')) return []
      const squeeze = (text?: string | null) => text?.replace(/\s+/g, ' ').trim() ?? ''
      const [link] = links.sort((a, b) => squeeze(b.textContent).length - squeeze(a.textContent).length)
      // The option is next to the product's name or below it.
      const name = squeeze(link.closest('td')?.innerText) || squeeze(link.textContent)
      const field = row.querySelector<HTMLInputElement>('input[name*="Cnt"]')
      const text = squeeze(row.textContent)
      return {
        address: link.href,
        name,
        text,
        quantity: field?.value ?? /(\d+) ?개/.exec(text)?.[1] ?? '',
      }
    }),
  )
  return rows.map(({ address, quantity, ...row }) => ({
    ...row,
    goodsNo: extractGoodsNo(address),
    quantity: Number(quantity) || 0,
  }))
}

/** Finds the cart line with the same product, and with the same option if one is given. */
export const findInCart = (cart: CartLine[], { url }: PurchaseOrderItem, option: string) =>
  cart.find(
    ({ goodsNo, text }) => goodsNo === extractGoodsNo(url) && (!option.trim() || namesOption(text, option)),
  )

const describe = ({ name, quantity }: CartLine) => (quantity ? `${name} (${quantity}개)` : name)

/** Asks the user whether to order the other items in the cart, too. They may be for another customer. */
export async function confirmOtherItems(page: Page, others: CartLine[]): Promise<boolean> {
  const gone = new AbortController()
  page.once('close', () => gone.abort())
  await showMainWindow()
  const { response } = await askUser(
    {
      type: 'question',
      buttons: ['함께 주문', '취소'],
      defaultId: 1,
      cancelId: 1,
      title: '장바구니에 담긴 상품',
      message: `쇼핑몰 장바구니에 다른 상품이 ${others.length}건 있습니다.`,
      detail: `${others.map(describe).join('\n')}\n다른 고객의 주문일 수 있습니다. 함께 주문하지 않으려면 장바구니를 정리한 뒤 다시 발주해 주세요.`,
    },
    gone.signal,
  )
  return response === 0
}
