import type { Page } from 'playwright-core'
import type { CrawlResult } from '@bridge'
import { waitForRest } from './activity'
import { ClaimProcessError, friendlyError } from './errors'
import type { FlowLog } from './flow-log'
import { assertOpen } from './frames'
import { isSignedOut } from './nhis-login'
import { isSessionEnd, PortalRefusal, portalSays, TellUser } from './portal-answers'
import { answerMessage } from './portal-messages'
import { ALERT_BUTTONS, clickPopupButton, readAlertText } from './popups'
import { messageOf, redact } from './redact'
import { within } from './until'

export interface StepOptions {
  /** What the step worked on; it may name the patient or the illness. */
  detail?: string
  /** A failure is logged and the claim goes on. */
  soft?: boolean
}

/** Runs a claim step by step and knows, when one fails, which it was and why. */
export class ClaimSteps {
  /** The running step; it names a failure. */
  current = '시작'
  /** What did not get into the claim, the first of it first. */
  private readonly faults: { step: string; text: string }[] = []
  /** Until something is entered, the portal's messages are notices to everybody; then they are answers. */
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
      await waitForRest(this.page)
      await this.clearTheWay()
      const value = await work()
      this.log('info', `단계 완료: ${label} (${Math.round(performance.now() - start)}ms)`)
      return value
    } catch (error) {
      if (error instanceof ClaimProcessError) throw error
      const message = messageOf(error)
      if (soft && !(error instanceof TellUser)) {
        this.log('warn', `${label} 중 오류 (계속 진행): ${message}`)
        return null
      }
      if (detail) this.log('personal', detail)
      const reason = await reasonOf(this.page, error)
      throw this.failure(label, reason.message, message, {
        ...(reason.portalSaid && { portalSaid: reason.portalSaid }),
        ...(reason instanceof PortalRefusal && { outcome: 'refused' }),
      })
    }
  }

  /** Something is missing or wrong. The rest is entered all the same, for the user to find; but it must not be sent. */
  fault(text: string) {
    this.faults.push({ step: this.current, text })
    this.log('warn', text)
  }

  /** Enters a part of the claim without which the others can still be entered. */
  async attempt(failure: string, work: () => Promise<unknown>) {
    try {
      await work()
    } catch (error) {
      if (this.page.isClosed() || error instanceof TellUser) throw error
      const said = await readAlertText(this.page).catch(() => '')
      if (said && isSessionEnd(said)) throw portalSays(said)
      const reason = messageOf(error)
      if (/[가-힣]/.test(reason)) return this.fault(`${failure}: ${reason}`)
      this.log('warn', reason)
      this.fault(failure)
    }
  }

  /** The error of a claim in which something is missing; null for a whole one. */
  incomplete(advice: string): ClaimProcessError | null {
    const [first] = this.faults
    if (!first) return null
    const all = this.faults.map(({ text }) => text)
    return this.failure(first.step, `${all.slice(0, 3).join(', ')}. ${advice}`, all.join('\n'))
  }

  /** Answers the messages that the portal has laid over the screen meanwhile. */
  private async clearTheWay() {
    const { page, log } = this
    for (let count = 0; count < 5; count++) {
      if (this.hasEntered) {
        if (!(await answerMessage(page, log, { appear: 0, quiet: 0 }))) return
        continue
      }
      const notice = await clickPopupButton(page, ALERT_BUTTONS, { appear: 0, quiet: 0 })
      if (!notice) return
      log('warn', `공단 알림: ${notice.text}`)
      if (isSessionEnd(notice.text)) throw portalSays(notice.text)
    }
  }

  /** The error of a step, with what the user can do something about. */
  failure(label: string, reason: string, details?: string, answer?: ClaimProcessError['answer']) {
    const message = this.messages[label] ?? `${label} 중 오류가 발생했습니다.`
    return new ClaimProcessError(label, redact(reason ? `${message} ${reason}` : message), details, answer)
  }

  /** The result of a claim that ended with this error. */
  result(error: unknown, fallback: string): CrawlResult {
    const own = error instanceof ClaimProcessError
    const message = own ? error.getUserMessage() : messageOf(error) || fallback
    this.log('error', `청구등록 실패 — ${message}`)
    const details = own ? error.technicalDetails : error instanceof Error && redact(error.stack ?? '')
    if (details) this.log('error', `상세: ${details}`)
    const failure = { success: false, message, error: message }
    return own ? { ...failure, step: error.step, ...error.answer } : { ...failure, step: this.current }
  }
}

/** Why a step failed, as far as the portal or the error tells it; else an empty text. */
async function reasonOf(page: Page, error: unknown): Promise<TellUser> {
  for (let cause = error; cause instanceof Error; cause = cause.cause)
    if (cause instanceof TellUser) return cause
  try {
    assertOpen(page)
    const text = await readAlertText(page)
    if (text) return portalSays(text)
    if (await within(isSignedOut(page), 1000, false))
      return new TellUser('공단 로그인이 끊겼습니다. 다시 실행하면 새로 로그인합니다.')
  } catch {
    // The window is gone, which the error itself says.
  }
  return new TellUser(friendlyError(messageOf(error), ''))
}
