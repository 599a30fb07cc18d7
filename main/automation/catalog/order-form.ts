import type { CatalogOrderer } from '@bridge'
import type { Page } from 'playwright-core'
import { detectSite } from './sites'
import { ACTION, appears, click, ensureChecked, exists, fill, quietAfter, setField } from './page-steps'

/** What the user wants on the order form, whatever the products are. */
export interface OrderRequest {
  deliveryRequest: string
  orderer: CatalogOrderer | null
}

const ORDER_FORM = 'input[name="orderName"], input[name="receiverName"], input[name="orderMemo"]'

/**
 * Presses a button that leads to the shop's order form and fills the form. False when the shop shows something
 * else: a notice, or its sign-in page.
 */
export async function openOrderForm(page: Page, button: string, request: OrderRequest): Promise<boolean> {
  await quietAfter(page, () => click(page, button))
  await appears(page, page.locator(ORDER_FORM).filter({ visible: true }).first())
  if (!detectSite(page.url()) || !(await exists(page, ORDER_FORM))) return false
  await selectHaimediPayment(page, request)
  return true
}

/** Fills the order form of haimedi and kaha. The order itself is never sent: the user checks and pays it. */
export async function selectHaimediPayment(page: Page, { deliveryRequest, orderer }: OrderRequest) {
  const fields = {
    orderName: orderer?.name,
    orderCellPhone: orderer?.phone,
    orderEmail: orderer?.email,
    receiverName: orderer?.name,
    receiverZonecode: orderer?.zip,
    receiverAddress: orderer?.addr1,
    receiverAddressSub: orderer?.addr2,
    receiverCellPhone: orderer?.phone,
  }
  for (const [name, value] of Object.entries(fields))
    if (value) await setField(page, `[name="${name}"]`, value)

  const memo = 'input[name="orderMemo"]'
  if (deliveryRequest.trim() && (await exists(page, memo))) await fill(page, memo, deliveryRequest)

  await ensureChecked(page, 'termAgree_privateProvider')
  const wholeDeposit = 'label[for="useDepositAll"]'
  if ((await exists(page, wholeDeposit)) && !(await exists(page, '#useDepositAll:checked')))
    await click(page, wholeDeposit)
  const byTransfer = page.locator('label[for="settleKind_pc"]').first()
  if (await byTransfer.isVisible()) await byTransfer.click({ timeout: ACTION }).catch(() => {})
  await ensureChecked(page, 'termAgree_orderCheck')
}
