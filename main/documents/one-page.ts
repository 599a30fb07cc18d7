import type { Page } from 'playwright-core'

/** Height of an A4 page at 96 dots per inch. */
const PAGE_HEIGHT = 1123
/** Share of the page height between margins of 5 mm. */
const BETWEEN_MARGINS = 287 / 297

const STYLE = `
@page { size: A4; margin: 5mm }
@media print {
  * { page-break-before: auto !important; page-break-after: auto !important; page-break-inside: auto !important;
      break-before: auto !important; break-after: auto !important; break-inside: auto !important }
  html, body { margin: 0 !important; padding: 0 !important; overflow: visible !important; height: auto !important }
}
::-webkit-scrollbar { width: 0 !important; height: 0 !important }`

export const pageZoom = (height: number) => (height > PAGE_HEIGHT ? PAGE_HEIGHT / height : 1)

/** Prints a document with several items on one A4 page instead of one page for each item. */
export async function shrinkToOnePage(
  page: Page,
  print: (scale: number) => Promise<Buffer>,
): Promise<Buffer> {
  await page.addStyleTag({ content: STYLE })
  await page.waitForTimeout(300)
  const zoom = pageZoom(await page.evaluate(() => document.body.scrollHeight))
  if (zoom < 1) await page.evaluate((zoom) => (document.body.style.zoom = String(zoom)), zoom)
  await page.waitForTimeout(500)
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  let scale = BETWEEN_MARGINS
  let pdf = await print(scale)
  // The print layout may be higher than the screen layout.
  while (scale > 0.3 && (await PDFDocument.load(pdf)).getPageCount() > 1) pdf = await print((scale *= 0.9))
  return pdf
}
