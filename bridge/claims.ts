import type { CrawlResult, CrawlTask, CrawlTaskType } from './crawl'

/** Tasks that register something with the insurer, and must not do so twice. */
const CLAIM_TASK_TYPES = [
  'oxygen-claim-list',
  'oxygen-claim',
  'diabetes-claim-list',
  'diabetes-claim',
  'assistance-claim-list',
  'assistance-claim',
  're-claim-list',
  're-oxygen-claim',
] as const satisfies readonly CrawlTaskType[]
export type ClaimTaskType = (typeof CLAIM_TASK_TYPES)[number]

export const isClaimTask = (type: unknown): type is ClaimTaskType =>
  (CLAIM_TASK_TYPES as readonly unknown[]).includes(type)

/** A claim is known by its order and, where an order has several, by its claim record: never by what it says. */
export interface ClaimTask extends CrawlTask {
  type: ClaimTaskType
  /** The run's name, for `stopCrawling` and for the folder of its attachments. */
  claimId: string | number
  rental_info: {
    company_key: string | number
    order_id?: string | number
    /** `num` of the claim record. */
    claim_data_id?: string | number
  }
  /**
   * True: the user has been asked and wants it sent although it may have gone out before. False: nobody is there to be
   * asked, and such a claim stays. Left out, the program asks.
   */
  sendAgain?: boolean
}

/**
 * How a claim ended. Only a known yes of the insurer is `done`, only a known no is `refused`. `unconfirmed` may have
 * reached the insurer and is remembered as such; `stopped` and `not-sent` have certainly not.
 */
export type ClaimOutcome = 'done' | 'refused' | 'unconfirmed' | 'stopped' | 'not-sent'

/** Why a claim counts as failed of which nobody knows whether the insurer has it. */
export const UNKNOWN_END = '접수 여부 모름'

export type ClaimResult = CrawlResult &
  (
    | { outcome: 'done' }
    /** `portalSaid` holds the insurer's own words. */
    | { outcome: 'refused'; portalSaid: string; error: string }
    /** `error` tells the user why, and what to do. */
    | { outcome: 'unconfirmed' | 'stopped' | 'not-sent'; error: string }
  )

/** A claim that went out, or may have. Kept for 60 days on this computer. */
export interface SentClaim {
  type: ClaimTaskType
  companyKey: string
  orderId: string
  claimDataId: string | null
  /** Epoch milliseconds. */
  sentAt: number
  /** False: nobody knows yet whether the insurer has received it. */
  confirmed: boolean
}
