import type { Locator, Page } from 'playwright-core'
import { matchHaimediOptionIndex, stripOptionLabel, withoutSurcharge } from './option-match'
import { click, exists, quietAfter } from './page-steps'

/** Chooses the option that the catalogue names and answers the shop's own name for it; empty when the list has none. */
export async function chooseInList(page: Page, list: Locator, option: string): Promise<string> {
  const offered = await list.evaluate((element) =>
    [...(element as HTMLSelectElement).options]
      .filter((entry) => !entry.disabled && entry.value)
      .map((entry) => ({ value: entry.value, text: entry.text })),
  )
  const texts = offered.map(({ text }) => text)
  const chosen = offered[matchHaimediOptionIndex(option, texts)]
  if (!chosen) return ''
  await quietAfter(page, () =>
    list.evaluate((element, value) => {
      ;(element as HTMLSelectElement).value = value
      element.dispatchEvent(new Event('change', { bubbles: true }))
      // A list dressed by the shop's widget repaints itself only on this event.
      const library = (window as { jQuery?: (element: Element) => { trigger(event: string): void } }).jQuery
      library?.(element).trigger('chosen:updated')
    }, chosen.value),
  )
  return withoutSurcharge(chosen.text)
}

async function chooseInWidget(page: Page, option: string) {
  if (!(await exists(page, 'a.chosen-single'))) return ''
  await click(page, 'a.chosen-single')
  const entries = page.locator('ul.chosen-results li.active-result')
  const entry = entries.filter({ hasText: stripOptionLabel(option) }).first()
  if (!(await entry.count())) return ''
  const name = withoutSurcharge(await entry.innerText())
  await quietAfter(page, () => entry.click())
  return name
}

/** Chooses the option in whichever list of the product page offers it, and answers the shop's name for it. */
export async function selectHaimediOption(page: Page, option: string): Promise<string> {
  if (!option.trim()) return ''
  try {
    for (const list of await page.locator('select').all()) {
      const chosen = await chooseInList(page, list, option)
      if (chosen) return chosen
    }
    return await chooseInWidget(page, option)
  } catch {
    return ''
  }
}
