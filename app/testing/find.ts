import type { Page } from 'playwright-core'

/** What a user calls things by: `const { button, dialog } = findIn(page)`. */
export const findIn = (page: Page) => ({
  button: (name: string | RegExp) => page.getByRole('button', { name, exact: true }),
  field: (name: string | RegExp) => page.getByLabel(name, { exact: true }),
  dialog: (title: string | RegExp) => page.getByRole('dialog', { name: title, exact: true }),
  row: (text: string | RegExp) => page.getByRole('row').filter({ hasText: text }),
  notice: (text: string | RegExp) => page.locator('[data-sonner-toast]', { hasText: text }).last(),
})
