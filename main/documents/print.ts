import { setTimeout as pause } from 'node:timers/promises'
import type { PdfRequestOptions } from '@bridge'
import { log } from '../log'
import { platform } from '../platform'
import { loadPrintHtml } from './load-html'

const TITLE = '인쇄'
const WITH_BACKGROUND =
  '* { -webkit-print-color-adjust: exact !important; print-color-adjust: exact !important }'

/** Opens the print dialog. Resolves before the user has answered it. */
export async function printHtml(html: string, options: Pick<PdfRequestOptions, 'printBackground'> = {}) {
  const window = await platform().openSmallWindow({ width: 960, height: 760, title: TITLE, html: '' })
  try {
    await loadPrintHtml(window.page, html)
    await window.page.evaluate((title) => (document.title ||= title), TITLE)
    if (options.printBackground !== false) await window.page.addStyleTag({ content: WITH_BACKGROUND })
  } catch (error) {
    await window.close()
    throw error
  }
  // `print` blocks the page while the dialog is open. The user may also close the window.
  const printed = window.page.evaluate(() => print())
  void Promise.race([printed, window.closed])
    .catch((error) => log.error('', '인쇄 실패:', error))
    .then(() => pause(1000))
    .then(() => window.close())
    .catch(() => {})
  return {}
}
