import { accepts, bytes, list, optional, record } from './path'
import type { ImportResult } from './workbooks'

/** A partner institution as lists show it. */
export interface PartnerInstitution {
  num: number
  /** Its code, by which favourites and licences go; it may be empty. */
  company_id: string
  company_name: string
  address?: string
  tel?: string
  email?: string
  /** A favourite of the company's. */
  favorite?: boolean
  /** Whose it is; the head office's are everybody's. */
  companykey?: number | string | null
}

/** An institution as the form sends it. */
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

/** A kind of institution that the company has given a code. */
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
    /** "00" and "000" are all. */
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
  /** Makes an institution a favourite, or no longer one. */
  'POST /updateFavorite/:companyId': accepts('company_key').returns({
    data: record<{ favorite: boolean; message: string }>(),
  }),
  'GET /getBusinessLicense/:companyId': accepts().returns({
    data: record<{ exists: boolean; url?: string | null }>(),
  }),

  'GET /getCompanyTypes': accepts('companykey').returns({ data: list<InstitutionType>() }),
  'POST /addCompanyType': accepts<Pick<InstitutionType, 'type_code' | 'type_name' | 'share'>>('companykey'),
  'DELETE /deleteCompanyType/:num': accepts('companykey'),

  /** When the head office last renewed its list. */
  'GET /getLastUpdateDate': accepts().returns({ lastUpdateDate: optional<string>() }),
  /** Renews the institutions of a type; it may take an hour. */
  'GET /updateCompany/:type': accepts('companykey', { status: 200 }),

  'GET /downloadCompanyExcelTemplate': accepts().returns(bytes()),
  'POST /uploadCompanyExcel': accepts<{ company: File }>('companykey', { sends: 'form' }).returns({
    data: record<ImportResult>(),
  }),
}
