import { accepts, bytes, list, optional, record } from './path'
import type { ImportResult } from './workbooks'

/** A partner institution in lists. */
export interface PartnerInstitution {
  num: number
  /** Its code, which favourites and licences refer to. May be empty. */
  company_id: string
  company_name: string
  address?: string
  tel?: string
  email?: string
  /** Marked as a favourite by the company. */
  favorite?: boolean
  /** The company that it belongs to. All companies see those of the operator. */
  companykey?: number | string | null
}

/** An institution in the registration form. */
interface NewInstitution extends Record<
  | 'company_id'
  | 'company_name'
  | 'company_number'
  | 'company_ceo_name'
  | 'address'
  | 'industry'
  | 'tel'
  | 'fax'
  | 'email'
  | 'company_type',
  string
> {
  business_license?: File
}

/** A type of institution with the company's code for it. */
export interface InstitutionType {
  num: number
  /** Two digits. */
  type_code: string
  type_name: string
  companykey: number | string
  /** 1: every company may delete it. */
  share: number
}

export const institutionPaths = {
  'GET /getCompany': accepts<{
    search: string
    /** "00" and "000" mean all. */
    type: string
    area: string
    page: number
    perPage: number
    favorite_filter: string
    include_stats: boolean
  }>('company_key').returns({
    companies: list<PartnerInstitution>(),
    total: optional<number>(),
    total_pages: optional<number>(),
    current_page: optional<number>(),
    favorite_cnt: optional<number>(),
  }),
  'POST /registerClient': accepts<NewInstitution>('companykey', { sends: 'form' }),
  'DELETE /deleteCompany': accepts<{ num: number; company_id: string }>('company_key', {
    sends: 'body',
  }).returns({ message: optional<string>() }),
  /** Adds or removes a favourite. */
  'POST /updateFavorite/:companyId': accepts('company_key')
    .returns({
      data: record<{ favorite: boolean; message: string }>(),
    })
    .overwrites(),
  'GET /getBusinessLicense/:companyId': accepts().returns({
    data: record<{ exists: boolean; url?: string | null }>(),
  }),

  'GET /getCompanyTypes': accepts('companykey').returns({ data: list<InstitutionType>() }),
  'POST /addCompanyType': accepts<Pick<InstitutionType, 'type_code' | 'type_name' | 'share'>>('companykey'),
  'DELETE /deleteCompanyType/:num': accepts('companykey'),

  /** When the operator's list was last updated. */
  'GET /getLastUpdateDate': accepts().returns({ lastUpdateDate: optional<string>() }),
  /** Updates the institutions of a type. This may take an hour. */
  'GET /updateCompany/:type': accepts('companykey', { status: 200 }),

  'GET /downloadCompanyExcelTemplate': accepts().returns(bytes()),
  'POST /uploadCompanyExcel': accepts<{ company: File }>('companykey', { sends: 'form' }).returns({
    data: record<ImportResult>(),
  }),
}
