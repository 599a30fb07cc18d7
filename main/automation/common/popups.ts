import type { Frame, Page } from 'playwright-core'
import { activityOf, IDLE_MS, waitForOptional } from './activity'
import { clickWithFallback } from './fields'
import { isShown, waitForIdle } from './frames'
import { TIMEOUTS, until, within } from './until'

interface PopupOptions {
  /** Maximum time to wait for the button. */
  appear?: number
  /** After this idle time no pop-up is expected. 0 waits the full `appear` time. */
  quiet?: number
}
/** Maximum time to wait for the message's text. */
const SETTLE_MS = 400

export interface Popup {
  selector: string
  /** The portal's message, without button names. */
  text: string
  click(): Promise<boolean>
  /** Answers a question with "아니오". */
  decline(): Promise<boolean>
}

/** Runs in the page. Finds the first visible button and the message around it. */
function findMessage(selectors: string[]) {
  const visible = (one: Element) =>
    one.checkVisibility({ visibilityProperty: true }) && one.getClientRects().length > 0
  for (const selector of document.readyState === 'complete' ? selectors : []) {
    const button = [...document.querySelectorAll<HTMLElement>(selector)].find(visible)
    if (!button) continue
    const isName = /^(예|네|아니오|아니요|확인|취소|닫기|알림)?$/
    const words = (texts: string[]) => {
      const said = texts.map((text) => text.trim()).filter((text) => !isName.test(text))
      return said.join(' ').slice(0, 500)
    }
    for (let box = button.parentElement; box; box = box.parentElement) {
      const texts = [...box.querySelectorAll<HTMLElement>('.w2textbox, .messageBox_text')]
      const text = words(texts.filter((one) => !one.contains(button)).map((one) => one.innerText))
      if (text) return { selector, text }
    }
    return { selector, text: words(document.body.innerText.split('\n')) }
  }
  return null
}

interface Message {
  frame: Frame
  selector: string
  text: string
}

async function currentMessage(page: Page, selectors: string[]): Promise<Message | null> {
  const looks = page.frames().map(async (frame) => {
    const found = await within(frame.evaluate(findMessage, selectors), TIMEOUTS.SHORT, null)
    return found && { frame, ...found }
  })
  const messages = (await Promise.all(looks)).filter((one) => one !== null)
  return messages.sort((a, b) => selectors.indexOf(a.selector) - selectors.indexOf(b.selector))[0] ?? null
}

/** Waits for a message of the portal with one of these buttons; null when none comes. */
export async function findPopup(
  page: Page,
  selectors: string | string[],
  { appear = TIMEOUTS.POPUP, quiet = 1500 }: PopupOptions,
): Promise<Popup | null> {
  const wanted = [selectors].flat()
  const look = () => currentMessage(page, wanted)
  let message = await waitForOptional(page, look, { limit: appear, quiet })
  if (!message) return null
  // The button may appear before the text.
  if (!message.text) message = (await until(async () => (await look())?.text && look(), SETTLE_MS)) || message
  const { frame, selector, text } = message
  const press = (button: string) => () => pressMessageButton(page, frame, button)
  return { selector, text, click: press(selector), decline: press('#btn_No') }
}

/**
 * Presses the button by script, because the message's frame has only just opened. If the portal does not react at all,
 * it clicks the button once more like a user.
 */
async function pressMessageButton(page: Page, frame: Frame, selector: string): Promise<boolean> {
  const before = activityOf(page).requestCount
  const pressed = await within(
    frame.evaluate((css) => {
      const seen = [...document.querySelectorAll<HTMLElement>(css)].find(
        (one) => one.getClientRects().length > 0,
      )
      seen?.click()
      return seen !== undefined
    }, selector),
    TIMEOUTS.LONG,
    true,
  )
  const isGone = async () => frame.isDetached() || !(await isShown(frame, selector))
  if (pressed && (await waitForOptional(page, isGone, { quiet: 1000 }))) return true
  // A second press would repeat the request.
  if ((pressed && activityOf(page).requestCount > before) || (await isGone())) return true
  return clickWithFallback(frame.locator(selector).filter({ visible: true }).first())
}

/** Clicks the button of a message. Null if no message came or the click failed. */
export async function clickPopupButton(page: Page, selectors: string | string[], options: PopupOptions = {}) {
  const popup = await findPopup(page, selectors, options)
  return popup && (await popup.click()) ? popup : null
}

/** The button "확인" of the portal's messages, in both its forms. */
export const ALERT_BUTTONS = ['#btn_Confirm', '#wq_uuid_14']

/** Closes up to five messages and returns their number. */
export async function dismissAlertPopups(page: Page): Promise<number> {
  let count = 0
  while (count < 5) {
    if (!(await clickPopupButton(page, ALERT_BUTTONS, { appear: count ? 800 : 4000, quiet: IDLE_MS }))) break
    count++
    await waitForIdle(page, 1000)
  }
  return count
}

/** Text of the portal's open alert, or an empty text. */
export const readAlertText = async (page: Page) => (await currentMessage(page, ['#btn_Confirm']))?.text ?? ''

/** Waits for a pop-up that the portal may open. `urlPart` is a part of its URL. */
export const waitForPopup = (page: Page, urlPart: string): Promise<Frame | null> =>
  waitForOptional(page, async () => findOpenPopup(page, urlPart), { limit: TIMEOUTS.PAGE })

const hidden = new WeakSet<Frame>()
export const findOpenPopup = (page: Page, urlPart: string) =>
  page.frames().find((frame) => frame.url().includes(urlPart) && !hidden.has(frame))

/** Hides an open pop-up, because it blocks the screen below it. The returned function shows it again. */
export async function hidePopup(page: Page, urlPart: string): Promise<() => Promise<void>> {
  const frame = findOpenPopup(page, urlPart)
  const element = frame && (await within(frame.frameElement(), TIMEOUTS.SHORT, null))
  if (frame) hidden.add(frame)
  const show = async (display: string) => {
    await element
      ?.evaluate((own, value) => {
        const window = (own as HTMLElement).closest<HTMLElement>('[class*="popup"]') ?? (own as HTMLElement)
        window.style.display = value
      }, display)
      .catch(() => {})
  }
  await show('none')
  return () => show('')
}
