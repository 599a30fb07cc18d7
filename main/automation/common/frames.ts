import type { Frame, FrameLocator, Locator, Page } from 'playwright-core'
import { TIMEOUTS, until, within } from './until'

/** Where an element is looked for. */
export type Scope = Page | Frame | FrameLocator

/** The frame that holds the portal's work screen. */
export const MAIN_FRAME = '#windowContainer_subWindow1_iframe'

export const mainFrame = (page: Page, selector = MAIN_FRAME): FrameLocator => page.frameLocator(selector)

/** Waits that look again and again must end when the user closes the window. */
export function assertOpen(page: Page) {
  if (page.isClosed()) throw new Error('Target page has been closed')
}

function findFrame(page: Page, matches: (frame: Frame) => boolean, timeout: number): Promise<Frame | null> {
  return until(async () => {
    assertOpen(page)
    return page.frames().find(matches)
  }, timeout)
}

/** The frame of a pop-up, found by a part of its address. */
export const popupFrame = (page: Page, urlPart: string, timeout = TIMEOUTS.LONG) =>
  findFrame(page, (frame) => frame.url().includes(urlPart), timeout)

export const frameByName = (page: Page, name: string, timeout = TIMEOUTS.POPUP) =>
  findFrame(page, (frame) => frame.name() === name, timeout)

export interface Sight {
  frame: Frame
  selector: string
  locator: Locator
}

/** The first of these elements that can be seen right now in any frame; earlier selectors win. */
export async function visibleAnywhere(frames: Frame[], selectors: string[]): Promise<Sight | null> {
  const looks = selectors.flatMap((selector) =>
    frames.map(async (frame) => {
      const locator = frame.locator(selector).filter({ visible: true }).first()
      return (await within(locator.isVisible(), 500, false)) && { frame, selector, locator }
    }),
  )
  return (await Promise.all(looks)).find((sight) => sight !== false) ?? null
}

/** Whether the portal is working: a document is loading or the progress bar covers the page. */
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

/** True once the portal was idle in two looks in a row. */
export async function waitForIdle(page: Page, timeout = TIMEOUTS.MEDIUM): Promise<boolean> {
  let idle = 0
  const rested = await until(async () => {
    idle = (await isPageBusy(page)) ? 0 : idle + 1
    return idle >= 2
  }, timeout)
  return rested === true
}

/** One line for each frame with what can be pressed in it; for the log, when a screen is not as expected. */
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
