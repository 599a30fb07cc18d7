import type { Page } from 'playwright-core'
import { IDLE_MS } from './activity'
import {
  throwIfRefused,
  isDuplicate,
  PortalRefusal,
  wouldLoseWork,
  type PortalAction,
} from './classify-message'
import type { FlowLog } from './flow-log'
import { ALERT_BUTTONS, findPopup, type Popup } from './popups'
import { TIMEOUTS } from './until'

const QUESTION = '#btn_Yes'
export const MESSAGES = [QUESTION, ...ALERT_BUTTONS]

/** Maximum time for a save or a send, while the portal is busy. */
const RESPONSE_TIMEOUT_MS = 120_000
/** After this idle time no message is expected. */
const SILENCE_MS = 1500
const MAX_MESSAGES = 5

/** Presses "예" or "확인". Throws if the portal refuses, or if "예" would claim twice or discard the claim. */
async function answer(popup: Popup, asked: PortalAction, log: FlowLog, decline?: RegExp) {
  const text = popup.text || '(내용 없음)'
  log('info', `공단 알림: ${text}`)
  if (popup.selector !== QUESTION) {
    await popup.click()
    return throwIfRefused(text, asked)
  }
  const mustDecline = isDuplicate(text) || wouldLoseWork(text)
  await (mustDecline || decline?.test(text) ? popup.decline() : popup.click())
  if (mustDecline) throw new PortalRefusal(text)
  return 'unclear'
}

interface MessageOptions {
  /** Maximum time to wait for a message. */
  appear?: number
  /** After this idle time no message is expected. */
  quiet?: number
  /** Questions to answer with "아니오". */
  decline?: RegExp
}

/** Answers the message that the portal may show after an input. False if there is none. */
export async function answerMessage(
  page: Page,
  log: FlowLog,
  { appear = TIMEOUTS.POPUP, quiet = IDLE_MS, decline }: MessageOptions = {},
): Promise<boolean> {
  const popup = await findPopup(page, MESSAGES, { appear, quiet })
  if (popup) await answer(popup, 'enter', log, decline)
  return popup !== null
}

/**
 * Answers the portal's messages after a save or a send, until one confirms the action. An unknown message or silence is
 * no confirmation. `text` is the last message. Throws if the portal refuses.
 */
export async function answerUntilConfirmed(page: Page, log: FlowLog, asked: 'save' | 'send') {
  let text = ''
  for (let count = 0; count < MAX_MESSAGES; count++) {
    const popup = await findPopup(page, MESSAGES, { appear: RESPONSE_TIMEOUT_MS, quiet: SILENCE_MS })
    if (!popup) break
    text = popup.text
    if ((await answer(popup, asked, log)) === 'confirmed') return { confirmed: true, text }
  }
  return { confirmed: false, text }
}
