import type { Locator, Page } from 'playwright-core'
import { matchHaimediOptionIndex, stripOptionLabel, withoutSurcharge } from './option-match'
import { actAndSettle, click, exists } from './page-steps'

/** Selects the option and returns the shop's name for it, or an empty text if the list doesn't have it. */
export async function chooseInList(page: Page, list: Locator, option: string): Promise<string> {
  const offered = await list.evaluate((element) =>
    [...(element as HTMLSelectElement).options]
      .filter((entry) => !entry.disabled && entry.value)
      .map((entry) => ({ value: entry.value, text: entry.text })),
  )
  const texts = offered.map(({ text }) => text)
  const chosen = offered[matchHaimediOptionIndex(option, texts)]
  if (!chosen) return ''
  await actAndSettle(page, () =>
    list.evaluate((element, value) => {
      ;(element as HTMLSelectElement).value = value
      element.dispatchEvent(new Event('change', { bubbles: true }))
      // The shop's list widget only updates on this event.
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
  await actAndSettle(page, () => entry.click())
  return name
}

/** Selects the option in the first list of the product page that has it, and returns the shop's name for it. */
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
