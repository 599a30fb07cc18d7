/*
 * Turns HTML or an external page into a PDF, in a hidden window that is closed whether the work
 * succeeds or fails.
 */
import type { PdfRequestOptions } from '@bridge'
import { inHiddenWindow } from './hidden-window'
import { loadPrintHtml } from './load-html'
import { openAddress } from './open-address'
import { printOptions } from './print-options'
import { shrinkToOnePage } from './one-page'

/** Time for an external page's own scripts. */
const PAGE_TIME = 3000
const LOAD_TIME = 30_000

export function htmlToPdf(html: string, options?: PdfRequestOptions): Promise<Buffer> {
  return inHiddenWindow(async (page) => {
    await loadPrintHtml(page, html)
    return page.pdf(printOptions(options, 0.8))
  })
}

export function addressToPdf(address: string, options: PdfRequestOptions = {}): Promise<Buffer> {
  return inHiddenWindow(async (page) => {
    await openAddress(page, address, LOAD_TIME)
    await page.waitForTimeout(PAGE_TIME)
    // `shrinkToOnePage` calls this repeatedly with smaller scales, such as 0.966 and then 0.87. A
    // normal print uses 1.
    const print = (scale = 1) => page.pdf({ ...printOptions(options, 0.4), scale })
    // Without `itemCount` the count is 0, so the page prints normally.
    return options.fitToSinglePage && (options.itemCount ?? 0) > 1 ? shrinkToOnePage(page, print) : print()
  })
}
