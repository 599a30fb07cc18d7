/*
 * Describes the server requests with which a company manages its record, staff, shares, external
 * services and statistics. Each key of `administrationPaths` is a method and a path; `accepts`
 * carries the type of the data sent and `returns` the shape of the answer. The interfaces exist
 * only for the compiler, while the path table and `dashboard` are values built once when the
 * module loads. Where an entry has both, `returns` comes before `edits` or `overwrites` in the
 * chain.
 */
import { accepts, list, optional, record, required } from './path'

/** The data of a staff member. Responses never contain the password. */
interface StaffFields {
  /** The login id. */
  userId: string
  name: string
  /** "대표", "사원" or "영업". */
  department: string
  email: string
  phone: string
  /** The account to which care costs are paid, and its holder. Only administrators see these four fields. */
  bank_name: string
  /**
   * Text, because a number would lose leading zeros.
   */
  bank_number: string
  bank_username: string
  resident_number: string
}
/**
 * Everything but `id` may be missing in an answer, for example the bank fields for a user who is
 * no administrator. Adding or updating a staff member takes the full `StaffFields` and a password
 * instead.
 */
export interface StaffAccount extends Partial<StaffFields> {
  /**
   * The numeric key of the record, not the login id in `userId`.
   */
  id: number
  /**
   * Any text when read, although `updateManagerRole` can only set "admin" or "user". Code that
   * branches on it needs a case for other values.
   */
  role?: string
}

/**
 * `getCompanyInfo` returns these fields as optional, but `updateCompanyInfo` requires all of them.
 * A caller must settle the missing ones before it sends a record back.
 */
export interface CompanyFields {
  name: string
  ceo_name: string
  company_email: string
  phone: string
  /** Institution number and business registration number. Only the operator may change them. */
  cnum: string
  bnum: string
  ceo_phone: string
  /** 종목 */
  type: string
  /** 업태 */
  industry: string
  fax: string
  certificate_id: string
  /** Administrators only. */
  certificate_pw: string
  address: string
  ceo_email: string
}
/**
 * The `imageType` of an upload; the path that deletes an image has a segment of the same name.
 */
export type CompanyImage = 'stamp' | 'business_card'

/** A request of one company to see another company's records. */
export interface ShareRequest {
  /**
   * The only field that is certain to be present. Approving, rejecting and deleting take a number
   * as `requestNum`.
   */
  num: number
  /** "rejected"; otherwise the request is pending. */
  status?: string
  /**
   * Incoming and outgoing requests share this type, so a record has room for both sides. The other
   * company is the requester of an incoming request and the target of an outgoing one.
   */
  requester_name?: string
  requester_bnum?: string
  requester_ceo?: string
  target_name?: string
  target_bnum?: string
}

/**
 * Used both to find companies with a feature and to register one, so a new member becomes valid in
 * both requests.
 */
export type CompanyFeature = 'diabetes' | 'assistive' | 'virtual_account'
/** A company found by the operator. */
export interface FoundCompany {
  company_id: number
  company_name: string
  /**
   * Null as well as missing must be handled: `registerCompany` accepts null for this name, the
   * telephone and the business number.
   */
  ceo_name?: string | null
  /** Business registration number. */
  bnum?: string | null
  /** Institution number. */
  cnum?: string | null
  phone?: string | null
}

/** When customers are reminded of an unpaid virtual account. Flags are 0 and 1. */
interface ReminderSettings {
  /**
   * A number, so comparing it with `true` fails even for 1, and a checkbox's boolean must be
   * converted before it is sent.
   */
  enabled: number
  exclude_holiday: number
  max_count: number
  /**
   * Hour and minute are separate numbers: half past nine is 9 here and 30 in `send_minute`.
   */
  send_hour: number
  send_minute: number
}

/** The company's login for an external service. Passwords are never returned, The Bill's key only to administrators. */
export interface ServiceConnection extends Partial<ServiceFields> {
  id: number
  /**
   * Tells which fields of `ServiceFields` matter, by their prefix: "thebill" goes with `thebillId`
   * and `thebillApiKey`.
   */
  apiType: 'popbill' | 'barobill' | 'thebill'
}
/**
 * One flat set for all three services. It is used only through `Partial`, because a connection
 * needs the fields of its own service and not those of the others.
 */
export interface ServiceFields {
  popbillCorpNum: string
  thebillId: string
  thebillApiKey: string
  barobillCorpNum: string
  barobillCorpName: string
  barobillCEOName: string
  barobillBizType: string
  barobillBizClass: string
  barobillAddr1: string
  barobillMemberName: string
  barobillID: string
  barobillPWD: string
  barobillTEL: string
  barobillEmail: string
}

/** A person who may use the bank-log service for the company. */
interface MemberContact {
  /**
   * These keys are capitalised in the answer, whereas `AddUserToCorp` sends `id`, `email` and
   * `tel` in lower case.
   */
  ID?: string
  ContactName?: string
  Email?: string
  TEL?: string
}

/** Figures of a period: `month` if they are monthly, else `period_label`. */
export interface TrendEntry {
  /**
   * Test this before `period_label`, as either may be missing. An entry with month 3 is labelled
   * by the month, one without it by its text.
   */
  month?: number
  period_label?: string
  /**
   * May be missing; adding undefined to a sum would turn the whole sum into NaN.
   */
  total_amount?: number
  total_count?: number
}
/**
 * Carries no customer id, so two customers of the same name cannot be told apart by this record.
 */
export interface RepeatCustomer {
  customer_name: string
  total_order_count: number
}
/**
 * Serves as the answer of `GET /statistics/dashboard` and as the source of `StatisticsDashboard`,
 * so a section added here reaches both.
 */
const dashboard = {
  kpi: record<Partial<Record<'todayRevenue' | 'todayOrders' | 'todayClaims' | 'activeRentals', number>>>(),
  revenueTrend: list<TrendEntry>(),
  topProducts: list<{ product_name: string; total_quantity: number }>(),
  collectionStatus: list<{
    month: number
    billed_amount: number
    collected_amount: number
  }>(),
  repeatCustomers: list<RepeatCustomer>(),
  categoryRevenue: list<{ category: string; total_amount: number }>(),
  topCompanies: list<{ company_name: string; total_amount: number }>(),
}
export type StatisticsDashboard = typeof dashboard
export type RevenuePeriod = 'daily' | 'weekly' | 'monthly' | 'yearly'
/**
 * The year, the range and the period are all required, whichever of them a view shows. The search
 * for repeat customers takes only a keyword and a year.
 */
interface StatisticsQuery {
  year: number
  startDate: string
  endDate: string
  revenuePeriod: RevenuePeriod
}

/**
 * Shared by the requests that add, update and delete staff. The message may be absent, so callers
 * need a text of their own.
 */
const withMessage = { message: optional<string>() }
/**
 * Only `apiType` is required: `{ apiType: 'thebill', thebillId: '...' }` is a valid registration
 * without any Barobill field.
 */
type Registration = Partial<ServiceFields> & Pick<ServiceConnection, 'apiType'>
type OwnNumber = { corpNum: string; checkCorpNum: string }

/** The company's record, staff, shares, external services and statistics. */
export const administrationPaths = {
  'GET /getManagers': accepts('companykey').returns({ data: list<StaffAccount>() }),
  'POST /addManager': accepts<StaffFields & { password: string }>('companykey').returns(withMessage),
  /** An empty password keeps the old one. */
  'PUT /updateManager/:id': accepts<StaffFields & { password: string }>().returns(withMessage).edits(),
  'DELETE /deleteManager/:id': accepts().returns(withMessage),
  'PUT /updateManagerRole/:id': accepts<{ role: 'admin' | 'user' }>().overwrites(),

  'GET /getCompanyInfo': accepts('companykey').returns({ data: record<Partial<CompanyFields>>() }),
  'PUT /updateCompanyInfo': accepts<CompanyFields>('companykey').edits(),
  /** Replaces the earlier image. */
  'POST /uploadCompanyImage': accepts<{ image: File; imageType: CompanyImage }>('companykey', {
    sends: 'form',
  }).overwrites(),
  'DELETE /deleteCompanyImage/:companykey/:imageType': accepts(),
  'POST /uploadAssistiveDocument': accepts<{ file: File }>('companykey', { sends: 'form' }),
  'POST /deleteAssistiveDocument': accepts<{ key: string }>(),

  'GET /getShareRequests': accepts('companykey').returns({
    data: { incoming: list<ShareRequest>(), outgoing: list<ShareRequest>() },
  }),
  /** `searchTerm` is a company's name or business number. */
  'POST /registerSharedCompany': accepts<{ searchTerm: string }>('companykey')
    .returns({
      data: optional<{ isAlreadyShared?: boolean; isAlreadyPending?: boolean }>(),
      message: optional<string>(),
    })
    .overwrites(),
  'POST /approveShareRequest': accepts<{ requestNum: number }>('companykey'),
  'POST /rejectShareRequest': accepts<{ requestNum: number }>('companykey'),
  'POST /deleteShareRequest': accepts<{ requestNum: number }>('companykey'),
  'DELETE /deleteSharedCompany/:companykey/:id': accepts(),

  'POST /registerCompany': accepts<{
    name: string
    /**
     * Null is allowed, but the key itself must be present; the same holds for `phone` and `bnum`.
     */
    ceo_name: string | null
    phone: string | null
    bnum: string | null
    /**
     * A literal type, like `department` and `role` below: just this one value compiles, and a
     * variable widened to number or string does not.
     */
    status: 200
    user_name: string
    manager_name: string
    department: '대표'
    /**
     * Not among the roles that `updateManagerRole` accepts, so that request cannot restore it
     * after a change.
     */
    role: 'manufacturer'
  }>().returns({ data: optional<{ initialPassword?: string }>() }),
  'GET /searchAllCompanies': accepts<{ keyword: string }>().returns({ data: list<FoundCompany>() }),
  'GET /getCompaniesByFeature': accepts<{ featureType: CompanyFeature }>().returns({
    data: list<FoundCompany>(),
  }),
  'POST /registerCompanyFeature': accepts<{ companyId: number; featureType: CompanyFeature }>(),

  'GET /virtualaccount/remind_config': accepts<{ company: string }>('companykey').returns({
    data: optional<Partial<ReminderSettings> & { id?: number }>(),
  }),
  'POST /virtualaccount/remind_config': accepts<ReminderSettings & { company: string }>('companykey').edits(),

  'GET /getApiList': accepts('companykey').returns({ data: list<ServiceConnection>() }),
  'POST /registerApi': accepts<Registration>('companykey').edits(),
  'PUT /updateApi/:id': accepts<Registration>('companykey').edits(),
  'DELETE /deleteApi/:id': accepts(),
  'POST /popbill/checkConnection': accepts<{ corpNum: string }>(),
  'POST /barobill/RegistCorp':
    accepts<
      Record<
        | 'corpNum'
        | 'corpName'
        | 'ceoName'
        | 'bizType'
        | 'bizClass'
        | 'addr1'
        | 'memberName'
        | 'id'
        | 'pwd'
        | 'tel'
        | 'email',
        string
      >
    >('companykey'),
  'POST /barobill/CheckCorpIsMember': accepts<OwnNumber>().returns({
    isMember: required<boolean>(),
    message: optional<string>(),
  }),
  'POST /barobill/GetCorpMemberContacts': accepts<OwnNumber>().returns({
    contacts: optional<MemberContact[]>(),
    count: optional<number>(),
  }),
  'POST /barobill/saveBarobillConnection':
    accepts<
      Record<
        | 'billId'
        | 'companyNm'
        | 'businessNo'
        | 'ceoNm'
        | 'companyType'
        | 'industry'
        | 'address'
        | 'tel'
        | 'memberName'
        | 'email',
        string
      >
    >('companykey').overwrites(),
  'POST /barobill/AddUserToCorp': accepts<
    Record<'corpNum' | 'memberName' | 'id' | 'pwd' | 'tel' | 'hp' | 'email', string> & { grade: 2 }
  >('companykey'),
  'POST /barobill/RegistBankAccountEx': accepts<
    Record<
      | 'bank'
      | 'bankAccountType'
      | 'bankAccountNum'
      | 'bankAccountPwd'
      | 'webId'
      | 'webPwd'
      | 'identityNum'
      | 'corpNum',
      string
    > & { collectCycle: 'DAY1' }
  >('companykey'),

  'GET /statistics/dashboard': accepts<StatisticsQuery>('companykey').returns({
    data: dashboard,
  }),
  'GET /statistics/revenue-trend': accepts<StatisticsQuery>('companykey').returns({
    data: list<TrendEntry>(),
  }),
  'GET /statistics/repeat-customers': accepts<{ keyword: string; year: number }>('companykey').returns({
    data: list<RepeatCustomer>(),
  }),
}
