import { accepts, list, optional } from './path'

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
  'GET /companyMember/:companykey': accepts().returns({ data: list<StaffMember>() }),
  /** Empty where the company has none. */
  'GET /getCompanyImage/:companykey/:imageType': accepts().returns({
    data: { imageUrl: optional<string>() },
  }),
  'GET /getSharedCompanies': accepts<OfCompany>('companykey').returns({ data: list<SharedCompany>() }),
  'GET /getCatalogAccounts': accepts('companykey').returns({ data: list<ShopAccount>() }),
  /** Takes the place of the shop's earlier login. */
  'POST /saveCatalogAccount': accepts<Omit<ShopAccount, 'num'>>('companykey'),
  'DELETE /deleteCatalogAccount/:num': accepts('companykey'),

  /** Tells patients whose prescription runs out, as far as their orders ask for it. */
  'POST /notification/check-prescription': accepts('companykey').returns({
    data: optional<{ totalTargets?: number; successCount?: number; failCount?: number }>(),
  }),
  'GET /notification/prescription-logs': accepts<{ days: number }>('companykey').returns({
    data: list<PrescriptionNotice>(),
  }),

  'GET /getLastOxygenCrawlAt': accepts<OfCompany>('companykey').returns({ data: optional<LastCrawl>() }),
  'GET /getLastDelegationCrawlAt': accepts<OfCompany>('companykey').returns({ data: optional<LastCrawl>() }),
  'GET /getMonthlyNhisAmount': accepts<OfCompany & { year: number }>('companykey').returns({
    data: list<MonthlyAmount>(),
  }),
  'POST /logCrawlingSkipped': accepts<OfCompany>('companykey'),
}

interface LastCrawl {
  lastCrawledAt?: string | null
}
