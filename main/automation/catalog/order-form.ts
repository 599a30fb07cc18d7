import type { CatalogOrderer } from '@bridge'
import type { Page } from 'playwright-core'
import { detectSite } from './sites'
import {
  actAndSettle,
  click,
  ensureChecked,
  exists,
  fill,
  setField,
  visibleButton,
  waitForVisible,
} from './page-steps'

/** Adds a note about something that the user must still do. */
export type AddNote = (note: string) => void
export const NO_FORM = '주문서를 채우지 못했습니다. 쇼핑몰 창에서 직접 주문해 주세요.'

/** Data for the order form that does not depend on the products. */
export interface OrderRequest {
  deliveryRequest: string
  orderer: CatalogOrderer | null
}

const ORDER_FORM = 'input[name="orderName"], input[name="receiverName"], input[name="orderMemo"]'

/**
 * Opens the shop's order form with a button and fills it. False if the shop shows a notice or its sign-in page instead.
 */
export async function openOrderForm(
  page: Page,
  button: string,
  request: OrderRequest,
  addNote: AddNote,
): Promise<boolean> {
  if (!(await visibleButton(page, button).isVisible())) return false
  await actAndSettle(page, () => click(page, button))
  await waitForVisible(page, page.locator(ORDER_FORM).filter({ visible: true }).first())
  if (!detectSite(page.url()) || !(await exists(page, ORDER_FORM))) return false
  await fillOrderForm(page, request)
  const missing = await findMissingFields(page, request)
  if (missing.length)
    addNote(`주문서에 들어가지 않은 항목이 있습니다. 직접 입력해 주세요: ${missing.join(', ')}`)
  return true
}

/** Labels of fields that don't show the entered value. The parcel could go to the wrong address. */
async function findMissingFields(page: Page, { deliveryRequest, orderer }: OrderRequest) {
  const wanted = {
    receiverName: ['받는 분', orderer?.name],
    receiverCellPhone: ['받는 분 연락처', orderer?.phone],
    receiverAddress: ['주소', orderer?.addr1],
    receiverAddressSub: ['상세주소', orderer?.addr2],
    orderMemo: ['배송 메모', deliveryRequest.trim()],
  }
  const shown = await page.evaluate(
    (names) => names.map((name) => document.querySelector<HTMLInputElement>(`[name="${name}"]`)?.value ?? ''),
    Object.keys(wanted),
  )
  const plain = (text: string) => text.replace(/[^\p{L}\p{N}]/gu, '')
  return Object.values(wanted).flatMap(([label = '', value], index) =>
    value && plain(shown[index]) !== plain(value) ? label : [],
  )
}

/** Fills the order form of haimedi and kaha. Never sends the order: the user checks and pays it. */
async function fillOrderForm(page: Page, { deliveryRequest, orderer }: OrderRequest) {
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
  const byTransfer = 'label[for="settleKind_pc"]'
  if (await visibleButton(page, byTransfer).isVisible()) await click(page, byTransfer).catch(() => {})
  await ensureChecked(page, 'termAgree_orderCheck')
}
