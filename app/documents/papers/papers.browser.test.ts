/*
 * Prints documents of growing length in a real browser and reads the PDFs back, because line and
 * page breaks need real layout. One page loads the app's modules and turns an order into print
 * HTML, and a second page displays and prints that HTML. The gallery must be opened before the
 * import, whose path is resolved against its origin.
 */
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import { startDevPage } from '@/testing/start-page'
import type { PaperOrder } from '../screens'

const { browser, origin } = await startDevPage()
const page = await browser.newPage()
await page.goto(`${origin}/gallery`)
const papers = await page.evaluateHandle<typeof import('./paper')>(`import('/documents/papers/paper.ts')`)
const sheet = await browser.newPage()

/**
 * Each amount is 25,000,000 × 30 = 750,000,000, wide enough to strain its column. The number in
 * angle brackets identifies the row in the PDF text.
 */
const order = (lines: number) =>
  ({
    customer: { name: '김하늘' },
    lines: Array.from({ length: lines }, (_, at) => ({
      item: { name: `욕창예방 매트리스 교대부양형 프리미엄 <${at + 1}>`, insuranceCode: '' },
      price: 25_000_000,
      quantity: 30,
      units: [{ size: '900 x 1900 x 120 mm', note: '사은품 포함' }],
    })),
  }) as unknown as PaperOrder

test.each(['estimate', 'transaction'] as const)(
  'on each %s, amounts stay on one line and the last sheet has the last product with the total',
  async (kind) => {
    // Statements are padded to 18 rows, so this range covers padded, exactly full and longer ones.
    for (let lines = 8; lines < 24; lines++) {
      const html = await papers.evaluate(
        async ({ makePaper, renderForPrint }, [kind, order]) => {
          const paper = await makePaper(kind, { order, stamp: '', isBlurred: false })
          return renderForPrint(paper, paper.body)
        },
        [kind, order(lines)] as const,
      )
      await sheet.setContent(html)
      const broken = sheet.locator('.amount span')
      // An inline element has one client rectangle per line, so more than one means that the
      // amount was wrapped.
      expect(await broken.evaluateAll((all) => all.filter((one) => one.getClientRects().length > 1))).toEqual(
        [],
      )
      const data = new Uint8Array(await sheet.pdf({ preferCSSPageSize: true }))
      const pdf = await getDocument({ data, verbosity: 0 }).promise
      const { items } = await (await pdf.getPage(pdf.numPages)).getTextContent()
      const text = items.map((item) => ('str' in item ? item.str : '')).join('')
      // The total must follow the last product on the same sheet, never stand there alone.
      expect(text).toMatch(new RegExp(`<${lines}>.*합 계`))
    }
  },
)
