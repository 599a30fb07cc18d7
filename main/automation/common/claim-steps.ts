import type { Page } from 'playwright-core'
import type { CrawlResult } from '@bridge'
import { waitUntilSettled } from './activity'
import { answerMessage } from './answer-messages'
import { isSessionEnd, portalMessageError, PortalRefusal, UserFacingError } from './classify-message'
import { ClaimProcessError, friendlyError } from './errors'
import type { FlowLog } from './flow-log'
import { assertOpen } from './frames'
import { isSignedOut } from './nhis-login'
import { ALERT_BUTTONS, clickPopupButton, readAlertText } from './popups'
import { messageOf, redact } from './redact'
import { within } from './until'

export interface StepOptions {
  /** Input of the step, for the log. It may name the patient or the illness. */
  detail?: string
  /** A failure is logged, and the claim continues. */
  soft?: boolean
}

/** Runs a claim step by step, and reports which step failed and why. */
export class ClaimSteps {
  /** Name of the current step. */
  current = '시작'
  /** What is missing or wrong in the claim, in order. */
  private readonly faults: { step: string; text: string }[] = []
  /** Before the first input, the portal's messages are general notices. Afterwards they are responses to the input. */
  hasEntered = false

  constructor(
    private readonly page: Page,
    private readonly log: FlowLog,
    private readonly messages: Record<string, string>,
  ) {}

  async run<T>(label: string, work: () => Promise<T>, { detail, soft }: StepOptions = {}): Promise<T | null> {
    this.current = label
    const start = performance.now()
    try {
      await waitUntilSettled(this.page)
      await this.answerOpenMessages()
      const value = await work()
      this.log('info', `단계 완료: ${label} (${Math.round(performance.now() - start)}ms)`)
      return value
    } catch (error) {
      if (error instanceof ClaimProcessError) throw error
      const message = messageOf(error)
      if (soft && !(error instanceof UserFacingError)) {
        this.log('warn', `${label} 중 오류 (계속 진행): ${message}`)
        return null
      }
      if (detail) this.log('personal', detail)
      const reason = await reasonOf(this.page, error)
      throw this.createError(label, reason.message, message, {
        ...(reason.portalSaid && { portalSaid: reason.portalSaid }),
        ...(reason instanceof PortalRefusal && { outcome: 'refused' }),
      })
    }
  }

  /** Records something missing or wrong. The other steps continue, but the claim must not be sent. */
  addFault(text: string) {
    this.faults.push({ step: this.current, text })
    this.log('warn', text)
  }

  /** Enters a part of the claim. A failure is recorded, and the next parts can still be entered. */
  async attempt(failure: string, work: () => Promise<unknown>) {
    try {
      await work()
    } catch (error) {
      if (this.page.isClosed() || error instanceof UserFacingError) throw error
      const said = await readAlertText(this.page).catch(() => '')
      if (said && isSessionEnd(said)) throw portalMessageError(said)
      const reason = messageOf(error)
      if (/[가-힣]/.test(reason)) return this.addFault(`${failure}: ${reason}`)
      this.log('warn', reason)
      this.addFault(failure)
    }
  }

  /** Null if nothing is missing or wrong. */
  incompleteError(advice: string): ClaimProcessError | null {
    const [first] = this.faults
    if (!first) return null
    const all = this.faults.map(({ text }) => text)
    return this.createError(first.step, `${all.slice(0, 3).join(', ')}. ${advice}`, all.join('\n'))
  }

  /** Messages that are still open cover the fields. */
  private async answerOpenMessages() {
    const { page, log } = this
    for (let count = 0; count < 5; count++) {
      if (this.hasEntered) {
        if (!(await answerMessage(page, log, { appear: 0, quiet: 0 }))) return
        continue
      }
      const notice = await clickPopupButton(page, ALERT_BUTTONS, { appear: 0, quiet: 0 })
      if (!notice) return
      log('warn', `공단 알림: ${notice.text}`)
      if (isSessionEnd(notice.text)) throw portalMessageError(notice.text)
    }
  }

  createError(label: string, reason: string, details?: string, answer?: ClaimProcessError['answer']) {
    const message = this.messages[label] ?? `${label} 중 오류가 발생했습니다.`
    return new ClaimProcessError(label, redact(reason ? `${message} ${reason}` : message), details, answer)
  }

  /** The result of a claim that ended with this error. */
  toResult(error: unknown, fallback: string): CrawlResult {
    const own = error instanceof ClaimProcessError
    const message = own ? error.getUserMessage() : messageOf(error) || fallback
    this.log('error', `청구등록 실패 — ${message}`)
    const details = own ? error.technicalDetails : error instanceof Error && redact(error.stack ?? '')
    if (details) this.log('error', `상세: ${details}`)
    const failure = { success: false, message, error: message }
    return own ? { ...failure, step: error.step, ...error.answer } : { ...failure, step: this.current }
  }
}

/** Finds the reason in the error or on the portal's screen. Its message may be empty. */
async function reasonOf(page: Page, error: unknown): Promise<UserFacingError> {
  for (let cause = error; cause instanceof Error; cause = cause.cause)
    if (cause instanceof UserFacingError) return cause
  try {
    assertOpen(page)
    const text = await readAlertText(page)
    if (text) return portalMessageError(text)
    if (await within(isSignedOut(page), 1000, false))
      return new UserFacingError('공단 로그인이 끊겼습니다. 다시 실행하면 새로 로그인합니다.')
  } catch {
    // The window is closed, as the error itself says.
  }
  return new UserFacingError(friendlyError(messageOf(error), ''))
}
