import type { CrawledClaimRecord, MonthlyNhisAmount, SaveCrawledClaimsRequest } from '../claim-history'
import { accepts, list, optional } from './path'

/** Documents issued for the days of a claim, as stored with the claim. */
type IssuedPapers = Partial<
  Record<`${'tax_invoice' | 'cash_receipt'}${'' | '_date' | '_amount'}${'' | '2'}`, string | number | null>
>

/** A patient of the company's claims. There is one row per claim. */
export interface ClaimPatient {
  name?: string | null
  /** Resident number. */
  number?: string | null
  order_id?: number | null
}

/** The insurer's data on the company's claims, as last fetched. */
export const insurerHistoryPaths = {
  /** Replaces the rows stored for the same days. An empty list deletes all rows of the tab. */
  'POST /saveCrawledClaims': accepts<Omit<SaveCrawledClaimsRequest, 'companykey'>>('companykey')
    .returns({
      data: optional<CrawledClaimRecord[]>(),
    })
    .overwrites(),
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
  'POST /saveMonthlyNhisAmount': accepts<{ year: number; monthlyAmounts: MonthlyNhisAmount[] }>(
    'companykey',
  ).overwrites(),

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
