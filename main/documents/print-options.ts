/*
 * Translates a request into options for `page.pdf`, filling in a default where the request leaves
 * a field out.
 */
import type { PdfRequestOptions } from '@bridge'
import type { Page } from 'playwright-core'

type PrintOptions = NonNullable<Parameters<Page['pdf']>[0]>
type Sides = Record<'top' | 'bottom' | 'left' | 'right', number>

const PAPERS = /^(letter|legal|tabloid|ledger|a[0-6])$/i
const all = (inches: number): Sides => ({ top: inches, bottom: inches, left: inches, right: inches })

/** Margins in inches. A page rule in the document overrides them. */
function margins({ margins, marginsType }: PdfRequestOptions, standard: number): Sides {
  if (margins?.marginType) {
    const base = margins.marginType === 'default' ? all(0.4) : all(0)
    // Given sides override the base: `default` with `top: 1` yields 1 at the top and 0.4
    // elsewhere.
    return margins.marginType === 'none' ? base : { ...base, ...sides(margins) }
  }
  // Any other value, even 0, means no margins.
  return marginsType === undefined || marginsType === null ? all(standard) : all(0)
}

/**
 * Drops `marginType` and sizes that aren't finite numbers, which would otherwise replace the base.
 */
const sides = (given: object) =>
  Object.fromEntries(
    Object.entries(given).filter(([name, value]) => name in all(0) && Number.isFinite(value)),
  ) as Partial<Sides>

/** `standardMargin` is used if the request sets no margins. */
export function printOptions(options: PdfRequestOptions = {}, standardMargin: number): PrintOptions {
  // The unit is needed, since Playwright reads plain numbers as pixels.
  const inches = Object.entries(margins(options, standardMargin)).map(([side, size]) => [side, `${size}in`])
  return {
    format: PAPERS.test(options.pageSize ?? '') ? options.pageSize : 'A4',
    printBackground: options.printBackground !== false,
    landscape: options.landscape === true,
    margin: Object.fromEntries(inches),
  }
}
