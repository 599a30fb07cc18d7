import { list, maybe, takes } from './path'

interface StaffMember {
  id?: number
  name?: string
}

export interface SharedCompany {
  /** The company's key. */
  num: number
  name: string
  bnum?: string | null
}

/** The company's login for a supplier shop. */
interface ShopAccount {
  num: number
  /** "haimedi", "eroum", "kaha" or "medall". */
  site_id: string
  login_id: string
  login_pw: string
}

/** A message that told a patient of the end of a prescription. */
export interface PrescriptionNotice {
  num: number
  patient_name: string
  noti_type: string
  /** "success", or it was not sent. */
  status: string
  oxygen_end?: string | null
}

/** What the insurer paid in a month, as it was last fetched. */
interface MonthlyAmount {
  month: number
  nhis_amount: number
  nhis_count: number
  crawled_at?: string | null
}

type OfCompany = { companykey?: number | string }

export const companyPaths = {
  'GET /companyMember/:companykey': takes().gives({ data: list<StaffMember>() }),
  /** Empty where the company has none. */
  'GET /getCompanyImage/:companykey/:imageType': takes().gives({ data: { imageUrl: maybe<string>() } }),
  'GET /getSharedCompanies': takes<OfCompany>('companykey').gives({ data: list<SharedCompany>() }),
  'GET /getCatalogAccounts': takes('companykey').gives({ data: list<ShopAccount>() }),
  /** Takes the place of the shop's earlier login. */
  'POST /saveCatalogAccount': takes<Omit<ShopAccount, 'num'>>('companykey'),
  'DELETE /deleteCatalogAccount/:num': takes('companykey'),

  /** Tells patients whose prescription runs out, as far as their orders ask for it. */
  'POST /notification/check-prescription': takes('companykey').gives({
    data: maybe<{ totalTargets?: number; successCount?: number; failCount?: number }>(),
  }),
  'GET /notification/prescription-logs': takes<{ days: number }>('companykey').gives({
    data: list<PrescriptionNotice>(),
  }),

  'GET /getLastOxygenCrawlAt': takes<OfCompany>('companykey').gives({ data: maybe<LastCrawl>() }),
  'GET /getLastDelegationCrawlAt': takes<OfCompany>('companykey').gives({ data: maybe<LastCrawl>() }),
  'GET /getMonthlyNhisAmount': takes<OfCompany & { year: number }>('companykey').gives({
    data: list<MonthlyAmount>(),
  }),
  'POST /logCrawlingSkipped': takes<OfCompany>('companykey'),
}

interface LastCrawl {
  lastCrawledAt?: string | null
}
