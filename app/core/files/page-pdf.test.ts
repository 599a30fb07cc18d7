/*
 * Runs `pageMargins` on style texts and compares the sides in millimetres, ordered top, right,
 * bottom, left. A missing margin or one it cannot convert, such as `auto` or `10pt`, gives 10.16
 * on every side.
 */
import { expect, test } from 'vitest'
import { pageMargins } from './page-pdf'

const ALL = (margin: number) => [margin, margin, margin, margin]
test.each([
  ['', ALL(10.16)],
  ['@media print { @page { size: A4; margin: 8mm 10mm; marks: none } }', [8, 10, 8, 10]],
  ['@page { margin: 1in }', ALL(25.4)],
  ['@page { margin: 96px 2cm 5mm }', [25.4, 20, 5, 20]],
  ['@page{margin:1mm 2mm 3mm 4mm}', [1, 2, 3, 4]],
  ['@page { margin: 0 }', ALL(0)],
  ['@page { margin: auto }', ALL(10.16)],
  ['@page { margin-top: 5mm } p { margin: 5mm }', ALL(10.16)],
  ['@page { margin: 10pt }', ALL(10.16)],
])('the margins of "%s"', (style, margins) => {
  // Compared approximately, because converting from pixels divides by 96 / 25.4 in floating point.
  pageMargins(style).forEach((margin, at) => expect(margin).toBeCloseTo(margins[at]))
})
