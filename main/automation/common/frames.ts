import type { Frame, Locator, Page } from 'playwright-core'
import { TIMEOUTS, until, within } from './until'

/** Where to look for an element. */
export type Scope = Page | Frame

/** The element whose frame holds the portal's work screen. */
const MAIN_FRAME = '#windowContainer_subWindow1_iframe'

export async function mainFrame(page: Page): Promise<Frame> {
  const known = workFrames.get(page)
  if (known && !known.isDetached()) return known
  const element = await page.locator(MAIN_FRAME).elementHandle({ timeout: TIMEOUTS.ELEMENT })
  const frame = await element?.contentFrame()
  if (!frame) throw new Error('작업 화면을 찾을 수 없습니다')
  workFrames.set(page, frame)
  return frame
}
/** Frames found earlier. The portal may redraw its screen at any time, which detaches them. */
const workFrames = new WeakMap<Page, Frame>()

/** Ends repeated checks when the user has closed the window. */
export function assertOpen(page: Page) {
  if (page.isClosed()) throw new Error('Target page has been closed')
}

export const frameByName = (page: Page, name: string): Promise<Frame | null> =>
  until(async () => {
    assertOpen(page)
    return page.frames().find((frame) => frame.name() === name)
  }, TIMEOUTS.POPUP)

export interface VisibleElement {
  frame: Frame
  selector: string
  locator: Locator
}

/** The first element that is visible in any frame now. Earlier selectors take precedence. Plain CSS only. */
export async function findVisible(
  frames: Frame[],
  selectors: readonly string[],
): Promise<VisibleElement | null> {
  const looks = frames.map((frame) =>
    within(
      frame.evaluate(
        (all) =>
          all.map((selector) =>
            [...document.querySelectorAll(selector)].findIndex(
              (one) => one.checkVisibility({ visibilityProperty: true }) && one.getClientRects().length > 0,
            ),
          ),
        [...selectors],
      ),
      TIMEOUTS.SHORT,
      [],
    ),
  )
  const seen = await Promise.all(looks)
  for (const [order, selector] of selectors.entries()) {
    const index = seen.findIndex((positions) => positions[order] >= 0)
    if (index < 0) continue
    const frame = frames[index]
    return { frame, selector, locator: frame.locator(selector).nth(seen[index][order]) }
  }
  return null
}

/** False, too, if the frame is gone. */
export const isShown = (frame: Frame, selector: string): Promise<boolean> =>
  within(frame.locator(selector).filter({ visible: true }).first().isVisible(), TIMEOUTS.SHORT, false)

/** Whether a document is loading or the progress bar covers the page. */
export async function isPageBusy(page: Page): Promise<boolean> {
  assertOpen(page)
  const probes = page.frames().map((frame) =>
    within(
      frame.evaluate(() => {
        const bar = document.querySelector('#___processbar2')
        const box = bar?.getBoundingClientRect()
        const shown = bar && getComputedStyle(bar)
        return (
          document.readyState !== 'complete' ||
          Boolean(
            box && box.width * box.height > 0 && shown?.display !== 'none' && shown?.visibility !== 'hidden',
          )
        )
      }),
      TIMEOUTS.SHORT,
      false,
    ),
  )
  return (await Promise.all(probes)).includes(true)
}

/** True once two checks in a row find the portal idle. */
export async function waitForIdle(page: Page, timeout = TIMEOUTS.MEDIUM): Promise<boolean> {
  let idle = 0
  const rested = await until(async () => {
    idle = (await isPageBusy(page)) ? 0 : idle + 1
    return idle >= 2
  }, timeout)
  return rested === true
}

/** Lists the buttons and links of each frame, for the log after an unexpected screen. */
export async function dumpFrameState(page: Page): Promise<string> {
  const lines = page.frames().map(async (frame) => {
    const buttons = await within(
      frame
        .locator('button, a, input[type="button"], [id^="btn"]')
        .filter({ visible: true })
        .evaluateAll((all) =>
          all
            .slice(0, 15)
            .map(
              (one) =>
                `${one.id || '-'}:${(one.textContent || one.getAttribute('value') || '').trim().slice(0, 20)}`,
            ),
        ),
      TIMEOUTS.SHORT,
      [],
    )
    return `${frame.url().split('?')[0]} (프레임 ${frame.childFrames().length}) ${buttons.join(', ')}`
  })
  return (await Promise.all(lines)).join('\n')
}
