import type { CrawledClaimRecord, MonthlyNhisAmount, SaveCrawledClaimsRequest } from '../claim-history'
import { accepts, list, optional } from './path'

/** Papers that were issued for the days of a claim, as the claim's own record has them. */
type IssuedPapers = Partial<
  Record<`${'tax_invoice' | 'cash_receipt'}${'' | '_date' | '_amount'}${'' | '2'}`, string | number | null>
>

/** Whom the company claims for; a patient has a row for each claim. */
export interface ClaimPatient {
  name?: string | null
  /** Resident number. */
  number?: string | null
  order_id?: number | null
}

/** What the insurer knows of the company's claims, as it was last fetched. */
export const insurerHistoryPaths = {
  /** A posted list takes the place of what was stored for its days; an empty one deletes all that the tab holds. */
  'POST /saveCrawledClaims': accepts<Omit<SaveCrawledClaimsRequest, 'companykey'>>('companykey').returns({
    data: optional<CrawledClaimRecord[]>(),
  }),
  'GET /getSavedClaims': accepts<{ status?: string; startDate?: string; endDate?: string }>(
    'companykey',
  ).returns({
    data: {
      claims: {
        delegation: optional<CrawledClaimRecord[]>(),
        oxygen: optional<CrawledClaimRecord[]>(),
        diabetes: optional<CrawledClaimRecord[]>(),
        assistance: optional<CrawledClaimRecord[]>(),
      },
    },
  }),
  'DELETE /deleteAllDelegationClaims': accepts('companykey', { sends: 'body' }).returns({
    message: optional<string>(),
  }),
  'DELETE /deleteAllOxygenClaims': accepts('companykey', { sends: 'body' }).returns({
    message: optional<string>(),
  }),
  'DELETE /deleteAllMonthlyNhisAmount': accepts('companykey', { sends: 'body' }).returns({
    message: optional<string>(),
  }),
  'POST /saveMonthlyNhisAmount': accepts<{ year: number; monthlyAmounts: MonthlyNhisAmount[] }>('companykey'),

  'GET /getOxygenTaxDataByPatientInfo': accepts<{
    patient_name: string
    /** The first six digits of the resident number. */
    birth6: string
    start_date: string
    end_date: string
  }>('companykey').returns({ data: optional<IssuedPapers>() }),
  'GET /getAllDiabetesPatients': accepts('companykey').returns({ data: list<ClaimPatient>() }),
  'GET /getAllAssistancePatients': accepts('companykey').returns({ data: list<ClaimPatient>() }),
}
