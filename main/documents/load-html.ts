import { randomUUID } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { temporary } from '../paths'
import { withOwnFont } from './fonts'

/** Characters of the percent-encoded document. A larger one travels as a file: as a message it would hold up every other window. */
const LARGEST_MESSAGE = 1.5 * 1024 * 1024
const HEAD = 'data:text/html;charset=utf-8,'
/** A picture that has not come after this time is left out. */
const PICTURE_TIME = 30_000
/** What a document's own scripts get to draw. */
const SCRIPT_TIME = 1000

export const travelsAsFile = (html: string) =>
  HEAD.length + encodeURIComponent(Buffer.from(html).toString()).length > LARGEST_MESSAGE

async function writePrintFile(html: string) {
  const folder = join(temporary(), 'corvanta_print')
  await mkdir(folder, { recursive: true })
  const file = join(folder, `print_${Date.now()}_${randomUUID().slice(0, 6)}.html`)
  // The mark in front says that the text is UTF-8, whatever the document says itself.
  await writeFile(file, '\uFEFF' + html, { mode: 0o600 })
  return file
}

/** Puts a document into a window and waits until its pictures and fonts are there. */
export async function loadPrintHtml(page: Page, html: string) {
  const document = withOwnFont(html)
  if (travelsAsFile(html)) {
    const file = await writePrintFile(document)
    page.once('close', () => void rm(file, { force: true }).catch(() => {}))
    await page.goto(pathToFileURL(file).href, { waitUntil: 'commit', timeout: 0 })
    await untilComplete(page)
  } else {
    await untilComplete(page, { html: document })
  }
  if (/<script/i.test(html)) await page.waitForTimeout(SCRIPT_TIME)
}

/** Waits for styles, pictures and fonts; with `html` the window shows that document first. */
export async function untilComplete(page: Page, { html = '', limit = PICTURE_TIME } = {}) {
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
