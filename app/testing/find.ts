import type { Page } from 'playwright-core'

/** Finds elements by the names that users see: `const { button, dialog } = findIn(page)`. */
export const findIn = (page: Page) => ({
  button: (name: string | RegExp) => page.getByRole('button', { name, exact: true }),
  field: (name: string | RegExp) => page.getByLabel(name, { exact: true }),
  dialog: (title: string | RegExp) => page.getByRole('dialog', { name: title, exact: true }),
  row: (text: string | RegExp) => page.getByRole('row').filter({ hasText: text }),
  notice: (text: string | RegExp) => page.locator('[data-sonner-toast]', { hasText: text }).last(),
  /**
   * Types like a barcode scanner, with 8 ms between the keys' own times: Playwright's keys are too slow on a busy machine.
   * `end`: the key after the code, or "" for a scanner without one.
   */
  async scan(code: string, end = 'Enter') {
    const keyboard = await page.context().newCDPSession(page)
    let timestamp = Date.now() / 1000
    const sent = [...code, end].filter(Boolean).flatMap((key) => {
      const text = key === 'Enter' ? '\r' : key
      const windowsVirtualKeyCode = text.toUpperCase().charCodeAt(0)
      const event = { key, windowsVirtualKeyCode, timestamp: (timestamp += 0.008) }
      return [
        keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', text, ...event }),
        keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...event }),
      ]
    })
    await Promise.all(sent)
    await keyboard.detach()
  },
})
