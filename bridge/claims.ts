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

/** A claim is identified by its order and, if the order has several, by its claim record; never by its content. */
export interface ClaimTask extends CrawlTask {
  type: ClaimTaskType
  /** Id of the run, for `stopCrawling` and for the folder of its attachments. */
  claimId: string | number
  rental_info: {
    company_key: string | number
    order_id?: string | number
    /** `num` of the claim record. */
    claim_data_id?: string | number
  }
  /** What the crawler scripts get as `claimId`, where that is not the run's name. */
  scriptClaimId?: number
  /**
   * For a claim whose last attempt has an unknown outcome. True: the user wants to send it again. False: no user can be
   * asked, so it is not sent. Undefined: the host asks.
   */
  sendAgain?: boolean
}

/**
 * `done` and `refused` are confirmed by the insurer. `unconfirmed` may have reached the insurer and is stored as such;
 * `stopped` and `not-sent` have certainly not reached it.
 */
export type ClaimOutcome = 'done' | 'refused' | 'unconfirmed' | 'stopped' | 'not-sent'

/**
 * The reasons in the shared claim log contain these words for claims that the insurer may have received, or has accepted. Never
 * change them: the company's other computers may run another version, which would send such a claim again without asking.
 */
export const UNKNOWN_END = '접수 여부 모름'
export const ACCEPTED_END = '접수 확인됨'

export type ClaimResult = CrawlResult &
  (
    | { outcome: 'done' }
    /** `portalSaid` is the insurer's message. */
    | { outcome: 'refused'; portalSaid: string; error: string }
    /** `error` tells the user the reason and what to do. */
    | { outcome: 'unconfirmed' | 'stopped' | 'not-sent'; error: string }
  )

/** A claim that was sent or may have been sent. Stored for 60 days on this computer. */
export interface SentClaim {
  type: ClaimTaskType
  companyKey: string
  orderId: string
  claimDataId: string | null
  /** Epoch milliseconds. */
  sentAt: number
  /** False: it is unknown whether the insurer has received it. */
  confirmed: boolean
}
