import { bytes, list, maybe, record, takes } from './path'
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
  'GET /getCompany': takes<{
    search: string
    /** "00" and "000" are all. */
    type: string
    area: string
    page: number
    perPage: number
    favorite_filter: string
    include_stats: boolean
  }>('company_key').gives({
    companies: list<PartnerInstitution>(),
    total: maybe<number>(),
    total_pages: maybe<number>(),
    current_page: maybe<number>(),
    favorite_cnt: maybe<number>(),
  }),
  'POST /registerClient': takes<NewInstitution>('companykey', { sends: 'form' }),
  'DELETE /deleteCompany': takes<{ num: number; company_id: string }>('company_key', {
    sends: 'body',
  }).gives({ message: maybe<string>() }),
  /** Makes an institution a favourite, or no longer one. */
  'POST /updateFavorite/:companyId': takes('company_key').gives({
    data: record<{ favorite: boolean; message: string }>(),
  }),
  'GET /getBusinessLicense/:companyId': takes().gives({
    data: record<{ exists: boolean; url?: string | null }>(),
  }),

  'GET /getCompanyTypes': takes('companykey').gives({ data: list<InstitutionType>() }),
  'POST /addCompanyType': takes<Pick<InstitutionType, 'type_code' | 'type_name' | 'share'>>('companykey'),
  'DELETE /deleteCompanyType/:num': takes('companykey'),

  /** When the head office last renewed its list. */
  'GET /getLastUpdateDate': takes().gives({ lastUpdateDate: maybe<string>() }),
  /** Renews the institutions of a type; it may take an hour. */
  'GET /updateCompany/:type': takes('companykey', { status: 200 }),

  'GET /downloadCompanyExcelTemplate': takes().gives(bytes()),
  'POST /uploadCompanyExcel': takes<{ company: File }>('companykey', { sends: 'form' }).gives({
    data: record<ImportResult>(),
  }),
}
