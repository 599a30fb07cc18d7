import type { CrawledClaimRecord, MonthlyNhisAmount, SaveCrawledClaimsRequest } from '../claim-history'
import { list, maybe, takes } from './path'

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
  'POST /saveCrawledClaims': takes<Omit<SaveCrawledClaimsRequest, 'companykey'>>('companykey').gives({
    data: maybe<CrawledClaimRecord[]>(),
  }),
  'GET /getSavedClaims': takes<{ status?: string; startDate?: string; endDate?: string }>('companykey').gives(
    {
      data: {
        claims: {
          delegation: maybe<CrawledClaimRecord[]>(),
          oxygen: maybe<CrawledClaimRecord[]>(),
          diabetes: maybe<CrawledClaimRecord[]>(),
          assistance: maybe<CrawledClaimRecord[]>(),
        },
      },
    },
  ),
  'DELETE /deleteAllDelegationClaims': takes('companykey', { sends: 'body' }).gives({
    message: maybe<string>(),
  }),
  'DELETE /deleteAllOxygenClaims': takes('companykey', { sends: 'body' }).gives({ message: maybe<string>() }),
  'DELETE /deleteAllMonthlyNhisAmount': takes('companykey', { sends: 'body' }).gives({
    message: maybe<string>(),
  }),
  'POST /saveMonthlyNhisAmount': takes<{ year: number; monthlyAmounts: MonthlyNhisAmount[] }>('companykey'),

  'GET /getOxygenTaxDataByPatientInfo': takes<{
    patient_name: string
    /** The first six digits of the resident number. */
    birth6: string
    start_date: string
    end_date: string
  }>('companykey').gives({ data: maybe<IssuedPapers>() }),
  'GET /getAllDiabetesPatients': takes('companykey').gives({ data: list<ClaimPatient>() }),
  'GET /getAllAssistancePatients': takes('companykey').gives({ data: list<ClaimPatient>() }),
}
