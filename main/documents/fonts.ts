import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { bundledFont } from '../platform/fonts'

const WEIGHTS = { 400: 'Regular', 700: 'Bold' }
/**
 * Everyday Korean, and marks that papers use beside it: ◇ ◆ ㎡. One such mark from the system's own Korean font, which
 * holds tens of thousands of letters, costs a document more than everything else on it.
 */
const PARTS = [
  'woff2-subset/Pretendard-*.subset.woff2',
  ...[75, 77, 78].map((part) => `woff2-dynamic-subset/Pretendard-*.subset.${part}.woff2`),
]
let faces: [weight: string, base64: string][] | undefined

const loading = new WeakMap<Page, Promise<void>>()

/**
 * Gives a window the program's own font: a document may name it without carrying it, and looks on paper as it does on the
 * screen. It stays when a document is written into the window; read by each document anew, it took longer than the printing.
 */
export function loadBundledFont(page: Page): Promise<void> {
  const bringing = loading.get(page) ?? loadFaces(page)
  loading.set(page, bringing)
  return bringing
}

async function loadFaces(page: Page) {
  faces ??= Object.entries(WEIGHTS).flatMap(([weight, name]) =>
    PARTS.map((part): [string, string] => {
      const file = bundledFont(`web/static/${part.replace('*', name)}`)
      return [weight, readFileSync(file).toString('base64')]
    }),
  )
  await page.evaluate(async (faces) => {
    const load = ([weight, base64]: (typeof faces)[number]) => {
      const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
      return new FontFace('Pretendard', bytes, { weight }).load()
    }
    for (const face of await Promise.all(faces.map(load))) document.fonts.add(face)
  }, faces)
}
