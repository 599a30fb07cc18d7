import type { Locator, Page } from 'playwright-core'
import { activityOf, ifItComes } from '../common/activity'
import { until } from '../common/until'

/** How long a page may take to load, and an element to take a click or a text. */
export const NAV = 30_000
export const ACTION = 15_000

export const open = (page: Page, address: string) =>
  page.goto(address, { waitUntil: 'domcontentloaded', timeout: NAV })

export const click = (page: Page, selector: string) =>
  page.locator(selector).first().click({ timeout: ACTION })

export const fill = (page: Page, selector: string, value: string) =>
  page.locator(selector).first().fill(value, { timeout: ACTION })

export const exists = async (page: Page, selector: string) => (await page.locator(selector).count()) > 0

const CALM = 100

/** Does something on the page and waits until the page has received the answers to whatever that set off. */
export async function quietAfter<T>(page: Page, act: () => Promise<T>): Promise<T> {
  const activity = activityOf(page)
  const result = await act()
  const done = performance.now()
  await until(async () => Math.min(activity.calmFor, performance.now() - done) >= CALM, ACTION)
  await page.waitForLoadState('domcontentloaded', { timeout: ACTION }).catch(() => {})
  return result
}

/** Waits for an element until it is there, or until the page has stopped doing anything that could bring it. */
export const appears = async (page: Page, element: Locator): Promise<boolean> =>
  Boolean(await ifItComes(page, () => element.isVisible(), { limit: ACTION, quiet: 1000 }))

/** Sets a field the way that the shop's own scripts notice; answers whether the field exists. */
export async function setField(
  page: Page,
  selector: string,
  value: string,
  which: 'first' | 'last' = 'first',
) {
  const field = page.locator(selector)[which]()
  if (!(await field.count())) return false
  await field.evaluate((element, text) => {
    ;(element as HTMLInputElement).value = text
    for (const type of ['input', 'change']) element.dispatchEvent(new Event(type, { bubbles: true }))
  }, value)
  return true
}

/** Makes sure that a check box is ticked: by its label, as a user would, else by script. */
export async function ensureChecked(page: Page, id: string): Promise<boolean> {
  const box = page.locator(`[id="${id}"]`).first()
  if (!(await box.count())) return false
  if (await box.isChecked()) return true
  const label = `label[for="${id}"]`
  if (await exists(page, label)) await quietAfter(page, () => click(page, label))
  return box.evaluate((element) => {
    const input = element as HTMLInputElement
    if (!input.checked) {
      input.checked = true
      input.dispatchEvent(new Event('change', { bubbles: true }))
    }
    return input.checked
  })
}

const QUANTITY = 'input[name="goodsCnt[]"]'

/** Sets how many pieces are wanted; 0 leaves what the shop has chosen. */
export async function setQuantity(page: Page, quantity: number) {
  const pieces = Math.trunc(quantity)
  if (!(pieces > 0)) return
  await appears(page, page.locator(QUANTITY).first())
  await quietAfter(page, () => setField(page, QUANTITY, String(pieces)))
}
