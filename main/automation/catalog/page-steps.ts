import type { Locator, Page } from 'playwright-core'
import { activityOf, waitForOptional } from '../common/activity'
import { UserFacingError } from '../common/classify-message'
import { assertOpen } from '../common/frames'
import { until } from '../common/until'

/** Time limits for loading a page and for an action on an element. */
const NAV = 30_000
export const ACTION = 15_000

export async function open(page: Page, address: string) {
  const answer = await page.goto(address, { waitUntil: 'domcontentloaded', timeout: NAV })
  const status = answer?.status() ?? 200
  if (status >= 400)
    throw new UserFacingError(`쇼핑몰 페이지가 열리지 않습니다 (오류 ${status}). 잠시 후 다시 시도해 주세요.`)
}

/** Shops hide the buttons of sold-out products. */
export const visibleButton = (page: Page, selector: string) =>
  page.locator(selector).filter({ visible: true }).first()

/** Presses a button once, by script if an advertisement covers it. */
export async function click(page: Page, selector: string) {
  const button = visibleButton(page, selector)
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

/** Runs an action on the page and waits until all requests that it causes have ended. */
export async function actAndSettle<T>(page: Page, act: () => Promise<T>): Promise<T> {
  const activity = activityOf(page)
  const result = await act()
  const done = performance.now()
  const isCalm = async () => {
    assertOpen(page)
    return Math.min(activity.idleFor, performance.now() - done) >= CALM
  }
  if (!(await until(isCalm, ACTION))) activity.ignorePendingReads()
  await page.waitForLoadState('domcontentloaded', { timeout: ACTION }).catch(() => {})
  return result
}

/** Waits until an element is visible. False once the page is idle without it. */
export const waitForVisible = async (page: Page, element: Locator): Promise<boolean> =>
  Boolean(await waitForOptional(page, () => element.isVisible(), { limit: ACTION, quiet: 1000 }))

/** Sets a field and informs the shop's scripts. False if the field doesn't exist. */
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

/** Ticks a check box by its label, like a user, else by script. */
export async function ensureChecked(page: Page, id: string): Promise<boolean> {
  const box = page.locator(`[id="${id}"]`).first()
  if (!(await box.count())) return false
  if (await box.isChecked()) return true
  const label = `label[for="${id}"]`
  if (await exists(page, label)) await actAndSettle(page, () => click(page, label))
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

/** 0 keeps the shop's default quantity. False if the shop doesn't accept the number. */
export async function setQuantity(page: Page, quantity: number): Promise<boolean> {
  const pieces = Math.trunc(quantity)
  if (!(pieces > 0)) return true
  const field = page.locator(QUANTITY).first()
  await waitForVisible(page, field)
  await actAndSettle(page, () => setField(page, QUANTITY, String(pieces)))
  return (await field.count()) > 0 && Number(await field.inputValue()) === pieces
}
