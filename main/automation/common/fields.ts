import type { Locator, Page } from 'playwright-core'
import { activityOf, waitForOptional, waitUntilSettled } from './activity'
import type { FlowLog } from './flow-log'
import { assertOpen, type Scope } from './frames'
import { messageOf } from './redact'
import { TIMEOUTS } from './until'

const first = (scope: Scope, selector: string): Locator => scope.locator(selector).first()
const pageOf = (scope: Scope): Page => ('page' in scope ? scope.page() : scope)
const asText = (value: unknown) => String(value ?? '')
const WAIT = { timeout: TIMEOUTS.ELEMENT }

/**
 * Runs in the page. The centre of an element in window coordinates, or null if its page is loading or something covers
 * it, such as the progress bar.
 */
function clickablePoint(element: Element): { x: number; y: number } | null {
  element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  const box = element.getBoundingClientRect()
  let [x, y] = [box.left + box.width / 2, box.top + box.height / 2]
  const isReady = element.ownerDocument.readyState === 'complete' && !element.matches(':disabled')
  if (!isReady || !box.width || !box.height) return null
  let target = element
  for (let view = element.ownerDocument.defaultView; view; view = view.parent as typeof view) {
    const hit = view.document.elementFromPoint(x, y)
    if (!hit || !target.contains(hit)) return null
    if (view === view.top) return { x, y }
    const frame = view.frameElement
    if (!frame) return null
    const { left, top } = frame.getBoundingClientRect()
    x += left + frame.clientLeft
    y += top + frame.clientTop
    target = frame
  }
  return null
}

interface PressOptions {
  timeout?: number
  clickCount?: number
  /** Called right before the click, once the element can be clicked. */
  before?(): Promise<void>
}

/** Clicks like a user, once nothing covers the element and the portal is idle. */
export async function press(
  locator: Locator,
  { timeout = TIMEOUTS.ELEMENT, clickCount = 1, before }: PressOptions = {},
) {
  const page = locator.page()
  const look = async () =>
    !activityOf(page).isWaiting && locator.evaluate(clickablePoint, undefined, { timeout })
  let middle = await waitForOptional(page, look, { limit: timeout, quiet: 300 })
  // Some elements are always covered by their own decoration. The automation library can click these.
  if (!middle) await locator.click({ timeout, trial: true })
  if (before) {
    await before()
    // Meanwhile something may have covered the element.
    middle &&= (await look()) || null
  }
  if (middle) await page.mouse.click(middle.x, middle.y, { clickCount })
  else await locator.click({ timeout, clickCount })
}

export const click = (scope: Scope, selector: string, timeout = TIMEOUTS.ELEMENT) =>
  press(first(scope, selector), { timeout })

export const fill = (scope: Scope, selector: string, value: unknown) =>
  first(scope, selector).fill(asText(value), WAIT)

/** Throws if the portal is idle and the screen has no such field. */
export async function assertExists(scope: Scope, selector: string) {
  const count = () => scope.locator(selector).count()
  if (!(await waitForOptional(pageOf(scope), count))) throw new Error('화면에 없는 항목입니다')
}

/** Leaving the field makes the portal check it. */
export async function fillAndLeave(scope: Scope, selector: string, value: unknown) {
  await fill(scope, selector, value)
  await first(scope, selector).press('Tab', WAIT)
}

/** Fills a field unless it already shows the value, ignoring separators. True if it was filled. */
export async function fillIfChanged(scope: Scope, selector: string, value: unknown): Promise<boolean> {
  const shown = await first(scope, selector).inputValue(WAIT)
  if (shown.replace(/[.\-/]/g, '').trim() === asText(value)) return false
  await fill(scope, selector, value)
  return true
}

/** Finds an option by its whole text or by the code in front of it, such as "02" for "02 미용". -1 if there is none. */
export function pickOptionIndex(texts: string[], wanted: string): number {
  const name = wanted.trim()
  if (!name) return -1
  return texts
    .map((text) => text.trim())
    .findIndex((text) => !text.startsWith('[선택]') && (text === name || text.startsWith(name + ' ')))
}

/** Chooses an option by its text, in a native list or in the portal's own combo box. */
export async function selectByText(scope: Scope, selector: string, wanted: string) {
  const control = first(scope, selector)
  await waitUntilSettled(pageOf(scope))
  const pick = (texts: string[]) => {
    const index = pickOptionIndex(texts, wanted)
    if (index >= 0) return index
    const offered = texts.map((text) => text.trim()).filter(Boolean)
    throw new Error(`옵션을 찾을 수 없습니다: '${wanted}' (있는 것: ${offered.join(' | ')})`)
  }

  const { id, options } = await control.evaluate(
    (element) => ({
      id: element.id,
      options: [...element.querySelectorAll('option')].map((option) => option.textContent ?? ''),
    }),
    undefined,
    WAIT,
  )
  if (options.length) {
    await control.selectOption({ index: pick(options) }, WAIT)
    return
  }
  const items = scope.locator(`[id^="${id}_itemTable_"]`)
  const opened = () =>
    items
      .first()
      .waitFor({ state: 'visible', timeout: TIMEOUTS.LONG })
      .then(
        () => true,
        () => false,
      )
  await press(control)
  if (!(await opened())) {
    await click(scope, `#${id}_button`)
    await opened()
  }
  await press(items.nth(pick(await items.allTextContents())))
}

export async function checkRadio(scope: Scope, selector: string) {
  const radio = first(scope, selector)
  if (!(await radio.isChecked(WAIT))) await radio.check(WAIT)
}

/** Ticks a box, by script if an image covers it. True if it is ticked afterwards. */
export async function ensureChecked(scope: Scope, selector: string): Promise<boolean> {
  const box = first(scope, selector)
  if (await box.isChecked(WAIT)) return true
  await box.check({ timeout: TIMEOUTS.LONG }).catch(() => {})
  if (await box.isChecked(WAIT)) return true
  await box.evaluate((element: HTMLInputElement) => {
    element.checked = true
    element.dispatchEvent(new Event('change', { bubbles: true }))
    element.dispatchEvent(new Event('click', { bubbles: true }))
  })
  return box.isChecked(WAIT)
}

/** Clicks like a user, else by script. False if both fail. A forced click would hit whatever covers the element. */
export async function clickWithFallback(
  locator: Locator,
  timeout = TIMEOUTS.LONG,
  onFallback?: (why: string) => void,
) {
  const ways = [
    () => press(locator, { timeout }),
    () => locator.evaluate((element) => (element as HTMLElement).click(), undefined, { timeout }),
  ]
  for (const way of ways) {
    try {
      await way()
      return true
    } catch (error) {
      assertOpen(locator.page())
      onFallback?.(messageOf(error))
    }
  }
  return false
}

export async function tryClick(scope: Scope, selector: string): Promise<boolean> {
  await waitUntilSettled(pageOf(scope))
  const target = first(scope, selector)
  return (await target.count()) > 0 && clickWithFallback(target)
}

/** Clicks the first element that can be clicked, and returns its selector. */
export async function clickAnyOf(
  scope: Scope,
  selectors: readonly string[],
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
