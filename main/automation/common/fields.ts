import type { Locator } from 'playwright-core'
import type { FlowLog } from './flow-log'
import type { Scope } from './frames'
import { messageOf } from './redact'
import { TIMEOUTS } from './until'

const first = (scope: Scope, selector: string): Locator => scope.locator(selector).first()
const asText = (value: unknown) => String(value ?? '')

export const click = (scope: Scope, selector: string, timeout = TIMEOUTS.ELEMENT) =>
  first(scope, selector).click({ timeout })

export const fill = (scope: Scope, selector: string, value: unknown, timeout = TIMEOUTS.ELEMENT) =>
  first(scope, selector).fill(asText(value), { timeout })

/** Types key by key, for fields that listen to the keyboard. */
export const type = (scope: Scope, selector: string, value: unknown, timeout = TIMEOUTS.ELEMENT) =>
  first(scope, selector).pressSequentially(asText(value), { timeout })

/** Fills and leaves the field, which makes the portal check it. */
export async function typeTab(scope: Scope, selector: string, value: unknown, timeout = TIMEOUTS.ELEMENT) {
  await fill(scope, selector, value, timeout)
  await first(scope, selector).press('Tab', { timeout })
}

/** Fills a field unless it already shows the value, whatever separators it shows; true when it was filled. */
export async function fillIfChanged(scope: Scope, selector: string, value: unknown): Promise<boolean> {
  const shown = await first(scope, selector).inputValue({ timeout: TIMEOUTS.ELEMENT })
  if (shown.replace(/[.\-/]/g, '').trim() === asText(value)) return false
  await fill(scope, selector, value)
  return true
}

/** The option that is called so, or whose code in front of the name is so; -1 without one. */
export function pickOptionIndex(texts: string[], wanted: string): number {
  const name = wanted.trim()
  if (!name) return -1
  return texts
    .map((text) => text.trim())
    .findIndex((text) => !text.startsWith('[선택]') && (text === name || text.startsWith(name + ' ')))
}

/** Chooses an option by its text, in a native list or in the portal's own combo box. */
export async function selectByText(
  scope: Scope,
  selector: string,
  wanted: string,
  timeout = TIMEOUTS.ELEMENT,
) {
  const control = first(scope, selector)
  await control.waitFor({ state: 'visible', timeout })
  const pick = (texts: string[]) => {
    const index = pickOptionIndex(texts, wanted)
    if (index >= 0) return index
    const offered = texts.map((text) => text.trim()).filter(Boolean)
    throw new Error(`옵션을 찾을 수 없습니다: '${wanted}' (있는 것: ${offered.join(' | ')})`)
  }

  const options = control.locator('option')
  if (await options.count()) {
    await control.selectOption({ index: pick(await options.allTextContents()) }, { timeout })
    return
  }
  const id = await control.getAttribute('id')
  const items = scope.locator(`[id^="${id}_itemTable_"]`)
  const opened = () =>
    items
      .first()
      .waitFor({ state: 'visible', timeout: TIMEOUTS.LONG })
      .then(
        () => true,
        () => false,
      )
  await control.click({ timeout })
  if (!(await opened())) {
    await click(scope, `#${id}_button`, timeout)
    await opened()
  }
  await items.nth(pick(await items.allTextContents())).click({ timeout })
}

export async function checkRadio(scope: Scope, selector: string, timeout = TIMEOUTS.ELEMENT) {
  const radio = first(scope, selector)
  if (!(await radio.isChecked({ timeout }))) await radio.check({ timeout })
}

/** Ticks a box, if need be behind the back of the picture that covers it; true when it is ticked in the end. */
export async function ensureChecked(
  scope: Scope,
  selector: string,
  timeout = TIMEOUTS.ELEMENT,
): Promise<boolean> {
  const box = first(scope, selector)
  if (await box.isChecked({ timeout })) return true
  await box.check({ timeout: TIMEOUTS.LONG }).catch(() => {})
  if (await box.isChecked({ timeout })) return true
  await box.evaluate((element: HTMLInputElement) => {
    element.checked = true
    element.dispatchEvent(new Event('change', { bubbles: true }))
    element.dispatchEvent(new Event('click', { bubbles: true }))
  })
  return box.isChecked({ timeout })
}

/** Clicks like a user, else by force, else through the page; true at the first that works. */
export async function clickSturdily(
  locator: Locator,
  timeout = TIMEOUTS.LONG,
  onFallback?: (why: string) => void,
) {
  const ways = [
    () => locator.click({ timeout }),
    () => locator.click({ timeout, force: true }),
    () => locator.evaluate((element) => (element as HTMLElement).click(), undefined, { timeout }),
  ]
  for (const way of ways) {
    try {
      await way()
      return true
    } catch (error) {
      onFallback?.(messageOf(error))
    }
  }
  return false
}

export async function tryClick(scope: Scope, selector: string): Promise<boolean> {
  const target = first(scope, selector)
  return (await target.count()) > 0 && clickSturdily(target)
}

/** Clicks the first of these elements that can be clicked and answers its selector. */
export async function clickAnyOf(
  scope: Scope,
  selectors: string[],
  label: string,
  log?: FlowLog,
): Promise<string> {
  for (const selector of selectors) {
    if (!(await tryClick(scope, selector))) continue
    log?.('debug', `${label} 클릭: ${selector}`)
    return selector
  }
  throw new Error(`${label} 버튼을 누르지 못했습니다 — 시도: ${selectors.join(', ')}`)
}
