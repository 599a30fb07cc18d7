import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { bundledFont } from '../platform/fonts'

const WEIGHTS = { 400: 'Regular', 700: 'Bold' }
/**
 * Common Korean letters, and symbols of documents such as ◇ ◆ ㎡. If one symbol came from the system's large Korean font,
 * printing would take seconds.
 */
const PARTS = [
  'woff2-subset/Pretendard-*.subset.woff2',
  ...[75, 77, 78].map((part) => `woff2-dynamic-subset/Pretendard-*.subset.${part}.woff2`),
]
let faces: [weight: string, base64: string][] | undefined

const loading = new WeakMap<Page, Promise<void>>()

/**
 * Loads Pretendard into a window, because documents use it without embedding it. The font stays when a document is written
 * into the window. Loading it for each document took longer than printing.
 */
export function loadBundledFont(page: Page): Promise<void> {
  const loaded = loading.get(page) ?? loadFaces(page)
  loading.set(page, loaded)
  return loaded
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
