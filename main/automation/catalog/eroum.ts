import type { Page } from 'playwright-core'
import type { OrderRequest, Tell } from './order-form'
import { ACTION, appears, exists, fill, open, quietAfter, setField } from './page-steps'
import type { PurchaseOrderItem } from './purchase-items'
import { chooseInList } from './shop-option'
import { shopPage } from './sites'

const SEARCH = '#ipt_so_sch-flexdatalist'
const QUANTITY = 'input[name="ct_qty[]"]'

/** Enters the lines into the shop's simple-order form and fills it; the order itself is never sent. */
export async function addEroumSimpleOrder(
  page: Page,
  lines: PurchaseOrderItem[],
  { deliveryRequest, orderer }: OrderRequest,
  tell: Tell,
): Promise<number> {
  await quietAfter(page, () => open(page, shopPage('eroum', '/shop/simple_order.php', lines[0]?.url)))
  let count = 0
  for (const line of lines) {
    if (!line.name.trim()) continue
    if (!(await exists(page, SEARCH))) break
    if (await addProduct(page, line.name, tell)) {
      count++
      await describeProduct(page, line, tell)
    } else tell(`'${line.name}'을(를) 간편주문에서 찾지 못했습니다.`)
  }

  const fields = {
    od_b_name: orderer?.name,
    od_b_tel: orderer?.phone,
    od_b_hp: orderer?.phone,
    od_b_zip: orderer?.zip,
    od_b_addr1: orderer?.addr1,
    od_b_addr2: orderer?.addr2,
    od_memo: deliveryRequest.trim() && deliveryRequest,
  }
  for (const [id, value] of Object.entries(fields))
    if (value && (await exists(page, `#${id}`))) await fill(page, `#${id}`, value)
  return count
}

/** Picks the product from the search box; true when the form has one row more. */
async function addProduct(page: Page, name: string, tell: Tell) {
  const search = page.locator(SEARCH).first()
  const rows = page.locator(QUANTITY)
  const before = await rows.count()
  const newRow = rows.nth(before)
  const suggestions = page.locator('li.item').filter({ hasText: name })

  await search.fill(name, { timeout: ACTION })
  await quietAfter(page, () => search.press('Enter', { timeout: ACTION }))
  await appears(page, suggestions.or(newRow).first())
  if ((await rows.count()) === before) {
    const names = (await suggestions.allInnerTexts()).map((text) => text.replace(/\s+/g, ' ').trim())
    if (!names.length) return false
    // "보행기 프리미엄" is found for "보행기" too: the shortest says the least besides.
    const best = names.reduce((least, text, index) => (text.length < names[least].length ? index : least), 0)
    if (names.length > 1 && names[best] !== name.replace(/\s+/g, ' ').trim())
      tell(`'${name}'과 비슷한 상품이 여럿이라 '${names[best]}'을(를) 넣었습니다. 상품을 확인해 주세요.`)
    if (names.length > 1) await quietAfter(page, () => suggestions.nth(best).click({ timeout: ACTION }))
    else await quietAfter(page, () => search.press('Enter', { timeout: ACTION }))
  }
  return appears(page, newRow)
}

/** Option, quantity and request of the row that was entered last. */
async function describeProduct(page: Page, { name, option, quantity, memo }: PurchaseOrderItem, tell: Tell) {
  if (option) {
    const list = page.locator('select[name="io_id[]"]').last()
    if (!(await list.count()) || !(await chooseInList(page, list, option)))
      tell(`'${name}'의 옵션 '${option}'을(를) 쇼핑몰에서 찾지 못했습니다. 옵션을 확인해 주세요.`)
  }
  const pieces = Math.trunc(quantity)
  if (pieces > 0) await quietAfter(page, () => setField(page, QUANTITY, String(pieces), 'last'))
  if (memo.trim()) await quietAfter(page, () => setField(page, 'input[name="prodMemo[]"]', memo, 'last'))
}
