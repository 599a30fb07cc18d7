import type { Frame, Page } from 'playwright-core'
import { activityOf, CALM, ifItComes } from './activity'
import { clickSturdily } from './fields'
import { isShown, waitForIdle } from './frames'
import { TIMEOUTS, until, within } from './until'

interface PopupOptions {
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
  /** Answers a question with "아니오". */
  decline(): Promise<boolean>
}

/** In the page: the first button that can be seen, with the words around it that are not names of buttons. */
function messageWith(selectors: string[]) {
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

async function messageNow(page: Page, selectors: string[]): Promise<Message | null> {
  const looks = page.frames().map(async (frame) => {
    const found = await within(frame.evaluate(messageWith, selectors), TIMEOUTS.SHORT, null)
    return found && { frame, ...found }
  })
  const messages = (await Promise.all(looks)).filter((one) => one !== null)
  return messages.sort((a, b) => selectors.indexOf(a.selector) - selectors.indexOf(b.selector))[0] ?? null
}

/** Waits for a message of the portal with one of these buttons; null when none comes. */
export async function findPopup(
  page: Page,
  selectors: string | string[],
  { appear, settle, perFrame, quiet }: Required<PopupOptions>,
): Promise<Popup | null> {
  const wanted = [selectors].flat()
  const look = () => messageNow(page, wanted)
  let message = await ifItComes(page, look, { limit: appear, quiet })
  if (!message) return null
  // A message may be drawn before its words.
  if (!message.text) message = (await until(async () => (await look())?.text && look(), settle)) || message
  const { frame, selector, text } = message
  const press = (button: string) => () => pressMessage(page, frame, button, perFrame)
  return { selector, text, click: press(selector), decline: press('#btn_No') }
}

/**
 * Presses the button through the page, because a message is a frame of its own that has only just opened. Only if the
 * portal does nothing at all about it, the button is clicked once more like a user would.
 */
async function pressMessage(page: Page, frame: Frame, selector: string, timeout: number): Promise<boolean> {
  const before = activityOf(page).asked
  const pressed = await within(
    frame.evaluate((css) => {
      const seen = [...document.querySelectorAll<HTMLElement>(css)].find(
        (one) => one.getClientRects().length > 0,
      )
      seen?.click()
      return seen !== undefined
    }, selector),
    timeout,
    true,
  )
  const isGone = async () => frame.isDetached() || !(await isShown(frame, selector))
  if (pressed && (await ifItComes(page, isGone, { quiet: 1000 }))) return true
  // A second press would ask the server for the same thing again.
  if ((pressed && activityOf(page).asked > before) || (await isGone())) return true
  return clickSturdily(frame.locator(selector).filter({ visible: true }).first(), timeout)
}

/** Clicks the button of a message and answers what the message said; null when none came or it could not be clicked. */
export async function clickPopupButton(page: Page, selectors: string | string[], options: PopupOptions = {}) {
  const popup = await findPopup(page, selectors, { ...STANDARD, ...options })
  return popup && (await popup.click()) ? popup : null
}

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

/** What an open alert of the portal says right now, or the empty text. */
export const readAlertText = async (page: Page) => (await messageNow(page, ['#btn_Confirm']))?.text ?? ''

/** The frame of a pop-up that the portal may or may not open, found by a part of its address. */
export const popupFrame = (page: Page, urlPart: string, limit = TIMEOUTS.PAGE): Promise<Frame | null> =>
  ifItComes(page, async () => openPopup(page, urlPart), { limit })

const hidden = new WeakSet<Frame>()
/** The frame of a pop-up that is open now. */
export const openPopup = (page: Page, urlPart: string) =>
  page.frames().find((frame) => frame.url().includes(urlPart) && !hidden.has(frame))

/**
 * Hides a pop-up that was left open, because nothing below it can be clicked. The answered function shows it again.
 */
export async function putAside(page: Page, urlPart: string): Promise<() => Promise<void>> {
  const frame = openPopup(page, urlPart)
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
