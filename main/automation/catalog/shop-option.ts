import type { Locator, Page } from 'playwright-core'
import { matchHaimediOptionIndex, stripOptionLabel } from './option-match'
import { click, exists, quietAfter } from './page-steps'

/** Chooses the option of a shop's list that the catalogue names; false when the list does not offer it. */
export async function chooseInList(page: Page, list: Locator, option: string): Promise<boolean> {
  const offered = await list.evaluate((element) =>
    [...(element as HTMLSelectElement).options]
      .filter((entry) => !entry.disabled && entry.value)
      .map((entry) => ({ value: entry.value, text: entry.text })),
  )
  const texts = offered.map(({ text }) => text)
  const chosen = offered[matchHaimediOptionIndex(option, texts)]
  if (!chosen) return false
  await quietAfter(page, () =>
    list.evaluate((element, value) => {
      ;(element as HTMLSelectElement).value = value
      element.dispatchEvent(new Event('change', { bubbles: true }))
      // A list dressed by the shop's widget repaints itself only on this event.
      const library = (window as { jQuery?: (element: Element) => { trigger(event: string): void } }).jQuery
      library?.(element).trigger('chosen:updated')
    }, chosen.value),
  )
  return true
}

async function chooseInWidget(page: Page, option: string) {
  if (!(await exists(page, 'a.chosen-single'))) return false
  await click(page, 'a.chosen-single')
  const entries = page.locator('ul.chosen-results li.active-result')
  const entry = entries.filter({ hasText: stripOptionLabel(option) }).first()
  if (!(await entry.count())) return false
  await quietAfter(page, () => entry.click())
  return true
}

/** Chooses the option in whichever list of the product page offers it. */
export async function selectHaimediOption(page: Page, option: string): Promise<boolean> {
  if (!option.trim()) return false
  try {
    for (const list of await page.locator('select').all())
      if (await chooseInList(page, list, option)) return true
    return await chooseInWidget(page, option)
  } catch {
    return false
  }
}
