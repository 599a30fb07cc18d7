import type { Locator, Page } from 'playwright-core'
import { activityOf, ifItComes } from '../common/activity'
import { TellUser } from '../common/portal-answers'
import { assertOpen } from '../common/frames'
import { until } from '../common/until'

/** How long a page may take to load, and an element to take a click or a text. */
const NAV = 30_000
export const ACTION = 15_000

export async function open(page: Page, address: string) {
  const answer = await page.goto(address, { waitUntil: 'domcontentloaded', timeout: NAV })
  const status = answer?.status() ?? 200
  if (status >= 400)
    throw new TellUser(`쇼핑몰 페이지가 열리지 않습니다 (오류 ${status}). 잠시 후 다시 시도해 주세요.`)
}

/** A button that the user could press now; shops hide those of sold-out products. */
export const buttonOf = (page: Page, selector: string) =>
  page.locator(selector).filter({ visible: true }).first()

/** Presses a button, through the page where an advertisement lies over it. Never presses it twice. */
export async function click(page: Page, selector: string) {
  const button = buttonOf(page, selector)
  await button.waitFor({ timeout: ACTION })
  const isCovered = await button.click({ trial: true, timeout: 1000 }).then(
    () => false,
    () => true,
  )
  if (isCovered) await button.evaluate((element) => (element as HTMLElement).click())
  else await button.click({ timeout: ACTION })
}

export const fill = (page: Page, selector: string, value: string) =>
  page.locator(selector).first().fill(value, { timeout: ACTION })

export const exists = async (page: Page, selector: string) => (await page.locator(selector).count()) > 0

const CALM = 100

/** Does something on the page and waits until the page has received the answers to whatever that set off. */
export async function quietAfter<T>(page: Page, act: () => Promise<T>): Promise<T> {
  const activity = activityOf(page)
  const result = await act()
  const done = performance.now()
  const isCalm = async () => {
    assertOpen(page)
    return Math.min(activity.calmFor, performance.now() - done) >= CALM
  }
  if (!(await until(isCalm, ACTION))) activity.giveUpReading()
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

export const QUANTITY = 'input[name="goodsCnt[]"]'

/** Sets how many pieces are wanted; 0 leaves what the shop has chosen. False when the shop does not take the number. */
export async function setQuantity(page: Page, quantity: number): Promise<boolean> {
  const pieces = Math.trunc(quantity)
  if (!(pieces > 0)) return true
  const field = page.locator(QUANTITY).first()
  await appears(page, field)
  await quietAfter(page, () => setField(page, QUANTITY, String(pieces)))
  return (await field.count()) > 0 && Number(await field.inputValue()) === pieces
}
