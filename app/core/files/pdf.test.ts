/*
 * Checks when a PDF page is drawn again and at what size: 0 keeps the present image, otherwise the
 * result is the needed edge plus a quarter, up to 5000.
 */
import { expect, test } from 'vitest'
import { nextPdfRenderEdge, pdfTargetEdge } from './pdf'

test.each([
  { rendered: 0, needed: 100, edge: 125, why: 'nothing is there yet' },
  { rendered: 2400, needed: 0, edge: 0, why: 'nothing is shown' },
  { rendered: 2400, needed: 2640, edge: 0, why: 'a tenth more is still sharp' },
  { rendered: 2400, needed: 3000, edge: 3750, why: 'with room for the next step' },
  { rendered: 2400, needed: 4500, edge: 5000, why: 'never above the largest' },
  { rendered: 5000, needed: 9000, edge: 0, why: 'there is none larger' },
])('drawn at $rendered, needed at $needed: $why', ({ rendered, needed, edge }) => {
  // For 2400 drawn and 4500 needed, 4500 * 1.25 = 5625 is capped at 5000.
  expect(nextPdfRenderEdge(rendered, needed)).toBe(edge)
})

test('a page that is not shown needs no pixels', () => {
  expect(pdfTargetEdge(null)).toBe(0)
})
