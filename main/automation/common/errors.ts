/*
 * Turns failures into Korean text for the user and keeps the technical text for the log. Errors
 * already written for the user keep their message; other texts are matched against known patterns,
 * and the caller's fallback comes last. ClaimSteps wraps a failed step in the error class below,
 * then builds the claim's result from its message, details and answer.
 */
import type { CrawlResult } from '@bridge'
import { NoBrowserError } from '../../platform/browser'
import { MissingAddress } from '../automation-settings'
import { UserFacingError } from './classify-message'
import { messageOf, redact } from './redact'

/**
 * Also matches the text that assertOpen throws.
 */
const CLOSED = /has been closed|Target (page|closed)|no such window|크롬창이 닫/i

export const isClosedBrowser = (text: string) => CLOSED.test(text)

/** Explains an error of the automation library to the user. */
export function friendlyError(text: string, fallback: string): string {
  if (isClosedBrowser(text))
    return '브라우저 창이 닫혀 작업을 완료하지 못했습니다. 창을 닫지 말고 다시 시도해 주세요.'
  // Must precede the ERR_ test below, which also matches this code and would blame the network.
  if (text.includes('ERR_HTTP_RESPONSE_CODE_FAILURE'))
    return '사이트가 오류로 답했습니다. 잠시 후 다시 시도해 주세요.'
  if (/timeout|exceeded/i.test(text))
    return '사이트 응답이 지연되어 시간이 초과되었습니다. 잠시 후 다시 시도해 주세요.'
  if (/net::|ERR_|ENOTFOUND|ECONNREFUSED|ECONNRESET/i.test(text))
    return '사이트에 연결하지 못했습니다. 네트워크 상태를 확인한 뒤 다시 시도해 주세요.'
  return fallback
}

const USER_FACING = [NoBrowserError, MissingAddress, UserFacingError]

/**
 * Subclasses count too, so a PortalRefusal keeps its own text.
 */
export const errorForUser = (error: unknown, fallback: string): string =>
  USER_FACING.some((kind) => error instanceof kind)
    ? (error as Error).message
    : friendlyError(messageOf(error), fallback)

/** The failed step of a claim, with a message for the user and details for the log. */
export class ClaimProcessError extends Error {
  readonly timestamp = new Date().toISOString()
  readonly technicalDetails: string | null

  constructor(
    readonly step: string,
    readonly userMessage: string,
    technicalDetails?: string | null,
    /** Set if a message of the portal caused the failure. */
    readonly answer: Pick<CrawlResult, 'outcome' | 'portalSaid'> = {},
  ) {
    super(userMessage)
    this.name = 'ClaimProcessError'
    // Redacted here, unlike userMessage, which createError redacts beforehand. Empty details
    // become null, so toResult logs no detail line.
    this.technicalDetails = technicalDetails ? redact(technicalDetails) : null
  }

  getUserMessage() {
    return this.step ? `[${this.step}] ${this.userMessage}` : this.userMessage
  }

  /**
   * JSON.stringify calls this, so `answer` is left out of the JSON.
   */
  toJSON() {
    return {
      step: this.step,
      message: this.userMessage,
      details: this.technicalDetails,
      timestamp: this.timestamp,
    }
  }
}
