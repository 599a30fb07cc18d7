import type { Locator, Page } from 'playwright-core'
import { activityOf, CALM } from './activity'
import { clickSturdily } from './fields'
import { assertOpen, isPageBusy, visibleAnywhere, waitForIdle, type Sight } from './frames'
import { TIMEOUTS, until, within } from './until'

export interface PopupOptions {
  /** How long to look for the button at most. */
  appear?: number
  /** How long the pop-up may take to come to rest before it is clicked. */
  settle?: number
  /** Time limit of each way to click. */
  perFrame?: number
  /** Stop looking once the portal had nothing to do for so long; 0 looks on until `appear`. */
  quiet?: number
}
const STANDARD = { appear: TIMEOUTS.POPUP, settle: 300, perFrame: 3000, quiet: 1500 }

export interface Popup {
  selector: string
  /** What the portal says beside the button. */
  text: string
  click(): Promise<boolean>
}

/** The words around a button, without the names of the buttons themselves. */
const messageBeside = (button: Locator) =>
  within(
    button.evaluate((element) => {
      const names = /^(예|네|아니오|아니요|확인|취소|닫기|알림)?$/
      const texts = (root: Element) =>
        [...root.querySelectorAll<HTMLElement>('.w2textbox, .messageBox_text')]
          .filter((one) => !one.contains(element) && !element.contains(one))
          .map((one) => one.innerText.trim())
          .filter((text) => !names.test(text))
      for (let box = element.parentElement; box; box = box.parentElement) {
        const found = texts(box)
        if (found.length) return found.join(' ').slice(0, 500)
      }
      const all = document.body.innerText.split('\n').map((line) => line.trim())
      return all
        .filter((line) => !names.test(line))
        .join(' ')
        .slice(0, 500)
    }),
    TIMEOUTS.SHORT,
    '',
  )

/** Waits for a message of the portal with one of these buttons; null when none comes. */
export async function findPopup(
  page: Page,
  selectors: string | string[],
  { appear, settle, perFrame, quiet }: Required<PopupOptions>,
): Promise<Popup | null> {
  const wanted = [selectors].flat()
  const start = performance.now()
  const activity = activityOf(page)
  let sight: Sight | null = null
  await until(async () => {
    assertOpen(page)
    sight = await visibleAnywhere(page.frames(), wanted)
    if (sight || quiet <= 0) return sight
    const calm = Math.min(activity.calmFor, performance.now() - start)
    return calm >= quiet && !(await isPageBusy(page))
  }, appear)
  if (!sight) return null

  let { selector, locator } = sight as Sight
  let text = await messageBeside(locator)
  const rested = performance.now() + settle
  while (performance.now() < rested) {
    ;({ selector, locator } = (await visibleAnywhere(page.frames(), wanted)) ?? { selector, locator })
    const now = await messageBeside(locator)
    if (now === text && !(await isPageBusy(page))) break
    text = now
  }
  return { selector, text, click: () => clickSturdily(locator, perFrame) }
}

/** Clicks the button of a message and answers what the message said; null when none came or it could not be clicked. */
export async function answerPopup(page: Page, selectors: string | string[], options: PopupOptions = {}) {
  const popup = await findPopup(page, selectors, { ...STANDARD, ...options })
  return popup && (await popup.click()) ? popup : null
}

export const clickPopupButton = async (
  page: Page,
  selectors: string | string[],
  options: PopupOptions = {},
) => (await answerPopup(page, selectors, options)) !== null

export const confirmYesPopup = (
  page: Page,
  selectors: string | string[] = '#btn_Yes',
  appear = 10_000,
  options: PopupOptions = {},
) => clickPopupButton(page, selectors, { ...options, appear })

export const confirmAlertPopup = (
  page: Page,
  selectors: string | string[] = ALERT_BUTTONS,
  appear = 4000,
  options: PopupOptions = {},
) => clickPopupButton(page, selectors, { ...options, appear })

export const confirmMessageBox = (
  page: Page,
  selectors: string | string[] = ALERT_BUTTONS,
  appear = 3000,
  options: PopupOptions = {},
) => clickPopupButton(page, selectors, { ...options, appear })

/** The button "확인" of the portal's messages, in both its forms. */
export const ALERT_BUTTONS = ['#btn_Confirm', '#wq_uuid_14']

/** Clicks waiting messages away, one after the other; answers how many there were. */
export async function dismissAlertPopups(
  page: Page,
  selectors: string | string[] = ALERT_BUTTONS,
  { max = 5, appear = 4000, quiet = CALM }: { max?: number; appear?: number; quiet?: number } = {},
): Promise<number> {
  let count = 0
  while (count < max) {
    const options = { appear: count ? 800 : appear, settle: 400, quiet }
    if (!(await clickPopupButton(page, selectors, options))) break
    count++
    await waitForIdle(page, 1000)
  }
  return count
}

/** What the portal's first open alert says, or the empty text. */
export async function readAlertText(page: Page, selector = '.w2textbox, .messageBox_text', timeout = 2000) {
  for (const frame of page.frames()) {
    const owner = frame.parentFrame() && (await within(frame.frameElement(), TIMEOUTS.SHORT, null))
    const id = owner && (await within(owner.getAttribute('id'), TIMEOUTS.SHORT, ''))
    if (!id?.startsWith('alert_')) continue
    const text = await until(async () => {
      const texts = await within(frame.locator(selector).allInnerTexts(), TIMEOUTS.SHORT, [])
      return texts.map((one) => one.trim()).find(Boolean)
    }, timeout)
    if (text) return text
  }
  return ''
}
