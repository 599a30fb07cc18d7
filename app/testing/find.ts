import type { Page } from 'playwright-core'

/** Finds elements by the names that users see: `const { button, dialog } = findIn(page)`. */
export const findIn = (page: Page) => ({
  button: (name: string | RegExp) => page.getByRole('button', { name, exact: true }),
  field: (name: string | RegExp) => page.getByLabel(name, { exact: true }),
  dialog: (title: string | RegExp) => page.getByRole('dialog', { name: title, exact: true }),
  row: (text: string | RegExp) => page.getByRole('row').filter({ hasText: text }),
  notice: (text: string | RegExp) => page.locator('[data-sonner-toast]', { hasText: text }).last(),
  /**
   * Types like a barcode scanner: as events, since a busy machine takes real keys too slowly. Enter clicks the focused
   * button unless prevented.
   */
  scan: (code: string) =>
    page.evaluate(
      (keys) => {
        for (const key of keys) {
          const target = document.activeElement as HTMLElement
          const press = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
          if (!target.dispatchEvent(press)) continue
          if (key === 'Enter' && target.matches('button')) target.click()
          if (key !== 'Enter' && target.matches('input')) (target as HTMLInputElement).value += key
        }
      },
      [...code, 'Enter'],
    ),
})
