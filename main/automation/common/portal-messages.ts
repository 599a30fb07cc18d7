import type { Page } from 'playwright-core'
import { CALM } from './activity'
import type { FlowLog } from './flow-log'
import { heed, isDuplicate, PortalRefusal, wouldLoseWork, type Asked } from './portal-answers'
import { ALERT_BUTTONS, findPopup, type Popup } from './popups'
import { TIMEOUTS } from './until'

const QUESTION = '#btn_Yes'
export const MESSAGES = [QUESTION, ...ALERT_BUTTONS]

/** As long as the portal works on it, a save or a send is waited for. */
const ANSWER_LIMIT = 120_000
/** A portal that has nothing to do and says nothing will not answer any more. */
const SILENCE = 1500
const MOST_MESSAGES = 5

/** Goes on with "예" or "확인". Throws when the portal refuses, or asks whether the same is to be claimed twice. */
async function answer(popup: Popup, asked: Asked, log: FlowLog, decline?: RegExp) {
  const text = popup.text || '(내용 없음)'
  log('info', `공단 알림: ${text}`)
  if (popup.selector !== QUESTION) {
    await popup.click()
    return heed(text, asked)
  }
  const isOut = isDuplicate(text) || wouldLoseWork(text)
  await (isOut || decline?.test(text) ? popup.decline() : popup.click())
  if (isOut) throw new PortalRefusal(text)
  return 'unclear'
}

interface MessageOptions {
  /** How long to look for it, and how long a portal that has nothing to do is waited for. */
  appear?: number
  quiet?: number
  /** Questions whose answer is "아니오". */
  decline?: RegExp
}

/** Answers the message that the portal may show about what was just entered; false when there is none. */
export async function answerMessage(
  page: Page,
  log: FlowLog,
  { appear = TIMEOUTS.POPUP, quiet = CALM, decline }: MessageOptions = {},
): Promise<boolean> {
  const popup = await findPopup(page, MESSAGES, { appear, quiet, settle: 300, perFrame: 3000 })
  if (popup) await answer(popup, 'enter', log, decline)
  return popup !== null
}

/**
 * Follows the portal's questions and messages after a save or a send: confirmed only by its own word. An unknown message
 * or silence is no confirmation; `text` is the last thing that it said. Throws when it refuses.
 */
export async function followAnswers(page: Page, log: FlowLog, asked: 'save' | 'send') {
  let text = ''
  for (let count = 0; count < MOST_MESSAGES; count++) {
    const popup = await findPopup(page, MESSAGES, {
      appear: ANSWER_LIMIT,
      quiet: SILENCE,
      settle: 300,
      perFrame: 3000,
    })
    if (!popup) break
    text = popup.text
    if ((await answer(popup, asked, log)) === 'confirmed') return { confirmed: true, text }
  }
  return { confirmed: false, text }
}
