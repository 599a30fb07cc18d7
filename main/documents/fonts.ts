import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { ownFont } from '../platform/fonts'

const WEIGHTS = { 400: 'Regular', 700: 'Bold' }
let faces: [weight: string, base64: string][] | undefined

const brought = new WeakMap<Page, Promise<void>>()

/**
 * Gives a window the program's own font: a document may name it without carrying it, and looks on paper as it does on the
 * screen. It stays when a document is written into the window; read by each document anew, it took longer than the printing.
 */
export function bringOwnFont(page: Page): Promise<void> {
  const bringing = brought.get(page) ?? bring(page)
  brought.set(page, bringing)
  return bringing
}

async function bring(page: Page) {
  faces ??= Object.entries(WEIGHTS).map(([weight, name]) => {
    const file = ownFont(`web/static/woff2-subset/Pretendard-${name}.subset.woff2`)
    return [weight, readFileSync(file).toString('base64')]
  })
  await page.evaluate(async (faces) => {
    for (const [weight, base64] of faces) {
      const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
      document.fonts.add(await new FontFace('Pretendard', bytes, { weight }).load())
    }
  }, faces)
}
