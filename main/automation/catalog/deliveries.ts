/*
 * Collects delivery states from the order pages of two shops. In each function a script in the
 * page gathers plain strings, and the code after it parses the courier text and builds the
 * tracking link. Nothing is opened or clicked here, so the page must already show the orders. An
 * error on the way, even in one row, gives an empty list.
 */
import type { CatalogDelivery } from '@bridge'
import type { Page } from 'playwright-core'
import { buildTrackingLink, parseCourierAndInvoice, parseEroumCourierInvoice } from './couriers'
import { extractGoodsNo } from './delivery-match'

const STATES = [
  '입금대기',
  '입금확인',
  '결제완료',
  '상품준비중',
  '배송준비중',
  '배송중',
  '배송완료',
  '배송보류',
  '구매확정',
  '취소',
  '교환',
  '반품',
  '접수',
]

/** Reads the delivery states on haimedi's my-page, one entry per product. Empty if the page is unreadable. */
export async function extractHaimediDeliveries(page: Page): Promise<CatalogDelivery[]> {
  try {
    // The callback runs in the browser, where this module's constants and helpers don't exist. The
    // states therefore come in as an argument, and the helpers are defined inside.
    const rows = await page.evaluate((states) => {
      const PRODUCT = '.pick_add_cont, .pick_add_info'
      const text = (element?: Element | null) => element?.textContent?.replace(/\s+/g, ' ').trim() ?? ''
      // Leaves out em elements inside the product block, because a product name could contain a
      // state such as "교환".
      const marks = (area?: Element | null) =>
        [...(area?.querySelectorAll('em') ?? [])].filter((em) => !em.closest(PRODUCT)).map(text)
      return [...document.querySelectorAll('td.td_left .pick_add_cont')].map((product) => {
        const row = product.closest('tr')
        const button = row?.querySelector('.js_btn_delivery_trace')
        const buttonCell = button?.closest('td')
        const isState = (mark: string) => states.some((state) => mark.includes(state))
        const cells = [...(row?.querySelectorAll('td.td_left') ?? [])]
        // The courier comes from the last cell that has a number in parentheses and no product.
        // The state is sought beside the tracking button, then in the whole row. If neither has a
        // known one, the first mark that isn't a date is taken, so "2024-05-01" is skipped but an
        // unlisted state still shows.
        return {
          name: text(product.querySelector('.pick_add_info em, em')),
          link: product.querySelector('a[href*="goodsNo="]')?.getAttribute('href') ?? '',
          courier: text(
            cells.findLast(
              (cell) => !cell.querySelector('.pick_add_cont') && /[(（][\d-]+[)）]/.test(text(cell)),
            ),
          ),
          company: button?.getAttribute('data-invoice-company-sno') ?? '',
          invoice: button?.getAttribute('data-invoice-no') ?? '',
          status:
            marks(buttonCell).find(isState) ??
            marks(row).find(isState) ??
            marks(buttonCell ?? row?.querySelector('.btn_gray_list')?.closest('td')).find(
              (mark) => mark && !/^\d{4}[-/.]\d{1,2}[-/.]\d{1,2}/.test(mark),
            ) ??
            '',
        }
      })
    }, STATES)
    return rows.map(({ name, link, courier: courierText, company, invoice, status }) => {
      const { courier, invoiceNo: parsed } = parseCourierAndInvoice(courierText)
      // The button's number wins; the one in the text is used if the button or its number is
      // missing.
      const invoiceNo = invoice || parsed
      return {
        goodsNo: extractGoodsNo(link),
        productName: name,
        invoiceCompanySno: company,
        invoiceNo,
        courier,
        status,
        trackingLink: buildTrackingLink(courier, invoiceNo),
      }
    })
  } catch {
    return []
  }
}

/** Reads the delivery states on eroum's order list. Product names are separate there, and are matched by position. */
export async function extractEroumDeliveries(page: Page): Promise<CatalogDelivery[]> {
  try {
    const { names, rows } = await page.evaluate(() => {
      const squeeze = (text?: string | null) => text?.replace(/\s+/g, ' ').trim() ?? ''
      const orders = [...document.querySelectorAll<HTMLAnchorElement>('a[href*="orderinquiryview.php"]')]
      // Takes the entry's direct text alone, so that the courier in the nested div doesn't get
      // into the state.
      const ownText = (element: Element) =>
        [...element.childNodes]
          .filter((node) => node.nodeType === Node.TEXT_NODE)
          .map((node) => node.textContent)
      // Links that show the order number, or digits alone, don't count as products. One extra name
      // would shift all later names to the wrong row.
      return {
        names: orders
          .filter((link) => squeeze(link.textContent) !== new URL(link.href).searchParams.get('od_id'))
          .map((link) => squeeze(link.textContent))
          .filter((name) => name && !/^\d+$/.test(name)),
        rows: [...document.querySelectorAll('li.delivery')].map((entry) => ({
          status: squeeze(ownText(entry).join(' ')),
          courier: squeeze(entry.querySelector('div')?.textContent),
        })),
      }
    })
    return rows.map(({ status, courier: courierText }, index) => {
      const { courier, invoiceNo } = parseEroumCourierInvoice(courierText)
      const productName = names[index] ?? ''
      return { productName, invoiceNo, courier, status, trackingLink: buildTrackingLink(courier, invoiceNo) }
    })
  } catch {
    return []
  }
}
