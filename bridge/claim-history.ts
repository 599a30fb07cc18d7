import type { ClaimTab } from './crawl'

/** A row of the insurer's claim history, under the portal's column names or the server's English ones. */
export type CrawledClaimRecord = Record<string, string | number | null | undefined>

/** What the insurer paid in one month (1 to 12), in won. */
export interface MonthlyNhisAmount {
  month: number
  amount: number
  count: number
}

const benefitKind = (row: CrawledClaimRecord) => String(row['요양비종류'] ?? '')

/** The portal lists both kinds of claims together, but they are stored separately. */
export const isOxygenClaimRow = (row: CrawledClaimRecord) => benefitKind(row).includes('산소')
export const isDiabetesClaimRow = (row: CrawledClaimRecord) => /당뇨|연속혈당/.test(benefitKind(row))

const LIST_OF_TAB = {
  'claim-list': 'claimData2',
  oxygen: 'claimData',
  diabetes: 'claimData',
  prosthetic: 'claimData3',
} as const satisfies Record<ClaimTab, string>

export interface SaveCrawledClaimsRequest {
  companykey: string | number
  targetTab: ClaimTab
  claimData: Partial<Record<'claimData' | 'claimData2' | 'claimData3', CrawledClaimRecord[]>>
}

/** Body of POST /saveCrawledClaims. An empty list clears the stored rows of the tab: never send one unasked. */
export function saveCrawledClaimsRequest(
  companykey: string | number,
  targetTab: ClaimTab,
  rows: CrawledClaimRecord[],
): SaveCrawledClaimsRequest {
  return { companykey, targetTab, claimData: { [LIST_OF_TAB[targetTab]]: rows } }
}

/** The calendar day in Korea, "YYYY-MM-DD", whatever the computer's time zone is. */
export function koreanDate(): string {
  return new Date(Date.now() + 9 * 3_600_000).toISOString().slice(0, 10)
}
