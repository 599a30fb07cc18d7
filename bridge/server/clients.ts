import { accepts, bytes, list, optional, record } from './path'
import type { ImportResult } from './workbooks'

/** A client as lists show it. */
export interface ClientRecord {
  id: number
  /** "급여" or "비급여". */
  type?: string
  name: string
  /** Recognition number of a 급여 client, resident number of a 비급여 client. */
  number: string
  target?: string
  /** "일반", "산소", "당뇨" or "보장구". */
  customer_type?: string
  sub_type?: string
  address?: string
  address_detail?: string
  address2?: string
  address_detail2?: string
  address2Detail?: string
  address_num?: string
  guard_name?: string
  guard_target?: string
  guardname?: string
  guardtarget?: string
  guard_resident?: string
  manager?: string
  phone1?: string
  phone2?: string
  remark?: string
  memo?: string
  center_name?: string
  gender?: string
  /** An additional resident number that some clients have. */
  resident?: string
  isNonBenefit?: boolean
  source?: string
  created_at?: string
  company_id?: number | string | null
  user_id?: number | string | null
  bank_accout?: string
  bank_admin?: string
  bank_name?: string
  bank_phone?: string
  bank_resident?: string
  msgno?: string
  ranker?: string
  rcgt?: string
  sale?: number | string
}

/** An order's customer for registration as a client. Phone numbers have no hyphens. */
export interface ClientOfOrder {
  name: string
  number: string
  address: string
  address_detail: string
  /** The postcode of the first address. */
  address_num: string
  address2: string
  address_detail2: string
  guard_name: string
  guard_target: string
  manager: string
  phone1: string
  phone2: string
  customer_type: string
}

/** The editable fields of a client. */
export type ClientFields = Record<
  | 'name'
  | 'number'
  | 'customer_type'
  | 'sub_type'
  | 'manager'
  | 'guard_name'
  | 'guard_target'
  | 'phone1'
  | 'phone2'
  | 'address'
  | 'address_detail'
  /** The postcode of the first address. */
  | 'address_num'
  | 'address2'
  | 'address_detail2'
  | 'remark',
  string
>
/** The same fields as stored; null if empty. */
export type StoredClientFields = { [Name in keyof ClientFields]?: string | null }

/** A new client. The short form in claims also sends the class and phone number. */
interface NewClient extends StoredClientFields {
  name: string
  type: '비급여'
  target?: string | null
  phone?: string
  cnum?: string | null
}

/** Number of clients in each class. Each client is counted once. */
export type ClientCounts = Partial<
  Record<
    | 'general_cnt'
    | 'basic_cnt'
    | 'discount_cnt'
    | 'medical_cnt'
    | 'non_benefit_general_cnt'
    | 'non_benefit_chasangwi_cnt'
    | 'non_benefit_basic_cnt'
    | 'non_benefit_oxygen_cnt'
    | 'non_benefit_medical_cnt'
    | 'non_benefit_assistance_cnt'
    | 'non_benefit_diabetes_cnt',
    number
  >
>

/** An oxygen prescription, with its claim cycles and delivered units. */
export interface OxygenPrescriptionEntry {
  number?: string | null
  name?: string | null
  oxygen_date?: string | null
  start_date?: string | null
  end_date?: string | null
  home_count?: string | number | null
  mobile_count?: string | number | null
  home_oxygen_number?: string | null
  mobile_oxygen_number?: string | null
}

/** Data of oxygen orders, matched with clients by number or name. */
export interface ClientPrescriptionInfo {
  prescriptions?: OxygenPrescriptionEntry[]
  /** One entry for each active oxygen order. */
  activeOrders?: OxygenPrescriptionEntry[]
  /** Clients whose oxygen unit was collected. */
  returnedNumbers?: (string | null)[]
  returnedClients?: { name?: string | null }[]
}

/** A client in long lists. */
export interface ClientInShort extends Pick<
  ClientRecord,
  'id' | 'name' | 'type' | 'target' | 'customer_type' | 'sub_type'
> {
  /** Distinguishes clients with the same name. */
  number?: string | null
}

/** An order whose customer is a client or can be registered as one. */
export interface MatchedOrder {
  num: number
  name?: string | null
  /** Care certificate number ("L" and 10 digits) of a 급여 client, else the resident number. */
  number?: string | null
  customer_type?: string | null
  address?: string | null
  phone1?: string | null
}

/** Institutions and bank account on the claim form of a basic recipient. */
interface RecipientPapers extends Partial<
  Record<
    | 'guarantee_institution'
    | 'medical_aid_institution'
    | 'medical_institution_code'
    | 'bank_name'
    | 'account_number'
    | 'account_holder'
    | 'account_resident',
    string | null
  >
> {
  /** 1: in hospital, 2: as an outpatient. */
  visit_type?: number | null
}

/** A recipient of basic livelihood support, with the latest oxygen order and its rented units. */
export interface BasicRecipient extends RecipientPapers {
  num: number
  /** The recipient's client record, if the server returns it. */
  client_id?: number | null
  patient_name?: string | null
  order_id?: number | string | null
  /** "가정용", "휴대용", "동시접수" or "". */
  receipt_type?: string | null
  home_oxygen_number?: string | null
  home_product_name?: string | null
  mobile_oxygen_number?: string | null
  mobile_product_name?: string | null
}

export const clientPaths = {
  'GET /getClients/:companykey': accepts<{
    page: number
    limit: number
    search?: string
    target?: string
    type?: string
    /** Such as "name_asc". */
    sort?: string
  }>().returns({
    recipients: list<ClientRecord>(),
    total_count: optional<number>(),
    total_page: optional<number>(),
  }),
  /** `checkOnly` searches by name and number without registering anybody. */
  'POST /checkAndRegisterRecipient': accepts<ClientOfOrder & { checkOnly?: true }>('companykey')
    .returns({
      exists: optional<boolean>(),
    })
    .overwrites(),
  'POST /registerRecipient': accepts<NewClient>('companykey'),
  /** `num` is the client's `id`. */
  'PUT /updateRecipient': accepts<StoredClientFields & { num: number }>('companykey').edits(),
  'PUT /bulkUpdateRecipients': accepts<{
    recipients: (StoredClientFields & { num: number })[]
  }>('companykey')
    .returns({
      message: optional<string>(),
      failedRows: optional<{ num: number; name?: string; error: string }[]>(),
    })
    .edits(),
  'DELETE /deleteRecipient': accepts<{ recipientId: number }>('companykey', { sends: 'body' }).returns({
    message: optional<string>(),
  }),
  'DELETE /bulkDeleteNonBenefitRecipients': accepts('companykey', { sends: 'body' }).returns({
    message: optional<string>(),
  }),
  'GET /getClientStats/:companykey': accepts().returns({ data: record<ClientCounts>() }),
  'GET /getClientsPrescriptionInfo/:companykey': accepts().returns({
    data: record<ClientPrescriptionInfo>(),
  }),
  /** The empty template for `POST /uploadRecipientsExcel`. */
  'GET /downloadBeneficiaryExcelTemplate': accepts<{ variant?: 'basic' }>().returns(bytes()),
  'POST /uploadRecipientsExcel': accepts<{ recipients: File }>('companykey', { sends: 'form' }).returns({
    data: record<ImportResult>(),
  }),
  'GET /searchRecipients': accepts<{ name: string; number: string }>('companykey').returns({
    data: list<{ name: string; number?: string | null; phone1?: string | null; phone2?: string | null }>(),
  }),
  /** The client's last purchase of diabetes supplies, as order lines. */
  'GET /getRecipientDiabetesProducts/:recipientId': accepts('companykey').returns({
    data: optional<{ products?: Record<string, unknown>[] }>(),
  }),

  'GET /getBasicRecipients': accepts<{ search?: string }>('companykey').returns({
    data: list<BasicRecipient>(),
  }),
  /** Missing fields stay unchanged. */
  'PUT /updateBasicRecipient': accepts<{ num: number } & RecipientPapers>('companykey').edits(),
  /** The recipient's institutions, newest first. */
  'GET /getBasicRecipientInstitutionHistory': accepts<{ num: number }>().returns({
    data: list<
      Pick<
        RecipientPapers,
        'guarantee_institution' | 'medical_aid_institution' | 'medical_institution_code'
      > & { last_saved_at?: string | null }
    >(),
  }),

  /** All clients of one type. */
  'GET /getClientsLite/:companykey': accepts<{ type: '급여' | '비급여' }>().returns({
    data: optional<ClientInShort[]>(),
  }),
  /** Missing fields stay unchanged. */
  'PUT /bulkUpdateTarget': accepts<{
    recipientIds: number[]
    target?: string
    customerType?: string
    subType?: string
  }>('companykey')
    .returns({ message: optional<string>(), affectedRows: optional<number>() })
    .overwrites(),
  'DELETE /deleteBasicRecipient': accepts<{ num: number }>('companykey', { sends: 'body' }),

  /** Customers of stored orders, each with one order: those who are not clients yet, and those who are. */
  'POST /previewBulkMatch': accepts('companykey').returns({
    newOrders: list<MatchedOrder>(),
    skippedOrders: optional<MatchedOrder[]>(),
    skipped: optional<number>(),
    totalOrders: optional<number>(),
  }),
  'POST /executeBulkMatch': accepts<{ orderNums: number[]; customerType: string; subType: string }>(
    'companykey',
  ).returns({ message: optional<string>() }),
}
