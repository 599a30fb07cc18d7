/*
 * Fills the simple-order form product by product, then the recipient's data and the delivery
 * request, and returns how many products got a row. Each product is searched by name; once its row
 * exists, option, quantity and request go into the last row. The two steps must alternate, because
 * nothing but this position ties a row to its product. Products and options that can't be found
 * are reported through addNote and don't stop the others.
 */
import type { Page } from 'playwright-core'
import type { AddNote, OrderRequest } from './order-form'
import { actAndSettle, ACTION, exists, fill, open, setField, waitForVisible } from './page-steps'
import type { PurchaseOrderItem } from './purchase-items'
import { chooseInList } from './shop-option'
import { shopPage } from './sites'

const SEARCH = '#ipt_so_sch-flexdatalist'
const QUANTITY = 'input[name="ct_qty[]"]'

/** Fills in the shop's simple-order form. Never sends the order. */
export async function addEroumSimpleOrder(
  page: Page,
  lines: PurchaseOrderItem[],
  { deliveryRequest, orderer }: OrderRequest,
  addNote: AddNote,
): Promise<number> {
  await actAndSettle(page, () => open(page, shopPage('eroum', '/shop/simple_order.php', lines[0]?.url)))
  let count = 0
  for (const line of lines) {
    if (!line.name.trim()) continue
    // Without the search box no further product can be added, but the customer's data below are
    // still entered.
    if (!(await exists(page, SEARCH))) break
    if (await addProduct(page, line.name, addNote)) {
      count++
      await describeProduct(page, line, addNote)
    } else addNote(`'${line.name}'을(를) 간편주문에서 찾지 못했습니다.`)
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
  // Empty values are skipped, so that they don't clear what the page may already show.
  for (const [id, value] of Object.entries(fields))
    if (value && (await exists(page, `#${id}`))) await fill(page, `#${id}`, value)
  return count
}

/** Selects the product in the search box. True if the form has a new row. */
async function addProduct(page: Page, name: string, addNote: AddNote) {
  const search = page.locator(SEARCH).first()
  const rows = page.locator(QUANTITY)
  const before = await rows.count()
  // Counts from zero: with 2 rows before, nth(2) is the third row, which doesn't exist yet.
  const newRow = rows.nth(before)
  const suggestions = page.locator('li.item').filter({ hasText: name })

  await search.fill(name, { timeout: ACTION })
  await actAndSettle(page, () => search.press('Enter', { timeout: ACTION }))
  // Enter can add the product at once or show suggestions, so the wait ends with whichever comes
  // first.
  await waitForVisible(page, suggestions.or(newRow).first())
  if ((await rows.count()) === before) {
    const names = (await suggestions.allInnerTexts()).map((text) => text.replace(/\s+/g, ' ').trim())
    if (!names.length) return false
    // The search for "보행기" also finds "보행기 프리미엄", so the shortest name is the best match.
    const best = names.reduce((least, text, index) => (text.length < names[least].length ? index : least), 0)
    if (names.length > 1 && names[best] !== name.replace(/\s+/g, ' ').trim())
      addNote(`'${name}'과 비슷한 상품이 여럿이라 '${names[best]}'을(를) 넣었습니다. 상품을 확인해 주세요.`)
    // Several suggestions need a click on the chosen one; a single one is taken with Enter again.
    if (names.length > 1) await actAndSettle(page, () => suggestions.nth(best).click({ timeout: ACTION }))
    else await actAndSettle(page, () => search.press('Enter', { timeout: ACTION }))
  }
  return waitForVisible(page, newRow)
}

/** Enters option, quantity and request in the last row. */
async function describeProduct(
  page: Page,
  { name, option, quantity, memo }: PurchaseOrderItem,
  addNote: AddNote,
) {
  if (option) {
    const list = page.locator('select[name="io_id[]"]').last()
    if (!(await list.count()) || !(await chooseInList(page, list, option)))
      addNote(`'${name}'의 옵션 '${option}'을(를) 쇼핑몰에서 찾지 못했습니다. 옵션을 확인해 주세요.`)
  }
  // 2.7 becomes 2. Zero, a negative number or NaN leaves the quantity in the form unchanged.
  const pieces = Math.trunc(quantity)
  if (pieces > 0) await actAndSettle(page, () => setField(page, QUANTITY, String(pieces), 'last'))
  if (memo.trim()) await actAndSettle(page, () => setField(page, 'input[name="prodMemo[]"]', memo, 'last'))
}
