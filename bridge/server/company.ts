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

/** A message to a patient about the end of a prescription. */
export interface PrescriptionNotice {
  num: number
  patient_name: string
  noti_type: string
  /** "success"; otherwise it was not sent. */
  status: string
  oxygen_end?: string | null
}

/** The insurer's payments of a month, as last fetched. */
interface MonthlyAmount {
  month: number
  nhis_amount: number
  nhis_count: number
  crawled_at?: string | null
}

type OfCompany = { companykey?: number | string }

export const companyPaths = {
  'GET /companyMember/:companykey': accepts().returns({ data: list<StaffMember>() }),
  /** Empty if the company has no image. */
  'GET /getCompanyImage/:companykey/:imageType': accepts().returns({
    data: { imageUrl: optional<string>() },
  }),
  'GET /getSharedCompanies': accepts<OfCompany>('companykey').returns({ data: list<SharedCompany>() }),
  'GET /getCatalogAccounts': accepts('companykey').returns({ data: list<ShopAccount>() }),
  /** Replaces the earlier login for the shop. */
  'POST /saveCatalogAccount': accepts<Omit<ShopAccount, 'num'>>('companykey').edits(),
  'DELETE /deleteCatalogAccount/:num': accepts('companykey'),

  /** Notifies patients whose prescription is about to end, if their order is set to do so. */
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
