import type { Page } from 'playwright-core'

/** Pastes a text into the focused field, as from a spreadsheet or messenger. */
export async function pasteText(page: Page, text: string) {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate((text) => navigator.clipboard.writeText(text), text)
  await page.keyboard.press('Control+V')
}

/** Pastes a PNG, as after a screenshot. */
export async function pastePicture(page: Page, png: Buffer) {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate(async (base64) => {
    const { buffer } = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
    const picture = new Blob([buffer], { type: 'image/png' })
    await navigator.clipboard.write([new ClipboardItem({ [picture.type]: picture })])
  }, png.toString('base64'))
  await page.keyboard.press('Control+V')
}
