import { rm } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { loadBundledFont } from './fonts'
import { writePrintFile } from './print-files'

/** Maximum length of the percent-encoded document. Larger ones are sent as a file, or they would block other windows. */
const MAX_MESSAGE_LENGTH = 1.5 * 1024 * 1024
const HEAD = 'data:text/html;charset=utf-8,'
/** Images that take longer are left out. */
const PICTURE_TIME = 30_000
/** Time for a document's own scripts. */
const SCRIPT_TIME = 1000

export const isSentAsFile = (html: string) =>
  HEAD.length + encodeURIComponent(Buffer.from(html).toString()).length > MAX_MESSAGE_LENGTH

/**
 * Writes a document into a window and waits for its images and fonts. A document opened as a file could read other files
 * on this computer.
 */
export async function loadPrintHtml(page: Page, html: string) {
  if (/Pretendard/.test(html)) await loadBundledFont(page)
  if (isSentAsFile(html)) await writeFromFile(page, html)
  await waitUntilComplete(page, { html: isSentAsFile(html) ? '' : html })
  if (/<script/i.test(html)) await page.waitForTimeout(SCRIPT_TIME)
}

async function writeFromFile(page: Page, html: string) {
  const file = await writePrintFile(html)
  try {
    const input = await page.evaluateHandle(() =>
      Object.assign(document.createElement('input'), { type: 'file' }),
    )
    await input.setInputFiles(file)
    await input.evaluate(async ({ files }) => {
      const text = await files![0].text()
      document.open()
      document.write(text)
      document.close()
    })
  } finally {
    await rm(file, { force: true }).catch(() => {})
  }
}

/** Waits for styles, images and fonts. If `html` is given, writes it into the page first. */
export async function waitUntilComplete(page: Page, { html = '', limit = PICTURE_TIME } = {}) {
  await page.evaluate(
    async ({ html, limit }) => {
      if (html) {
        document.open()
        document.write(html)
        document.close()
      }
      const event = (target: EventTarget, ...names: string[]) =>
        new Promise<unknown>((resolve) => names.forEach((name) => target.addEventListener(name, resolve)))
      const late = new Promise((resolve) => setTimeout(resolve, limit))
      if (document.readyState === 'loading') await event(document, 'DOMContentLoaded')
      const pictures = [...document.images].map((image) => {
        image.loading = 'eager'
        return image.complete || event(image, 'load', 'error')
      })
      const page = document.readyState === 'complete' || event(window, 'load')
      await Promise.race([Promise.all([page, ...pictures]).then(() => document.fonts.ready), late])
    },
    { html, limit },
  )
}
