import { accepts, list, optional, record } from './path'

/** A client, as pickers list it. */
export interface ClientBrief {
  id: number
  name: string
  /** The first six digits of the resident number. */
  birth6?: string | null
  phone?: string | null
  /** Running rentals; an empty list says that there are none. */
  orders?: unknown[] | null
}

/** Somebody from whose account the company may draw, as the bank's service (CMS) knows them. */
export interface CmsMember {
  member_id: string
  member_name: string
  bank_cd?: string | number | null
  bankName?: string | null
  /** Missing where only the agreement has been handed in. */
  account_no?: string | null
  account_name?: string | null
  id_no?: string | null
  hp_no?: string | null
  email?: string | null
  /** 0 waiting for the bank, 1 registered, 2 failed, 3 ended. */
  status: number | string
  statusText?: string | null
  /** 1 a written application, 2 an electronic signature, 4 a recording. */
  agreement_type?: string | number | null
  /** The clients for whom they pay. */
  recipients?: ClientBrief[] | null
}

/** One drawing from a member's account. Day and number together identify it. */
export interface CmsWithdrawal {
  member_id: string
  member_name: string
  /** "YYYYMMDD" */
  withdraw_date: string
  message_no: string
  req_amt: number
  /** 0 waiting, 1 drawn, 2 failed, 3 being cancelled, 4 cancelled. */
  status: number | string
  statusText?: string | null
  /** Drawn before its record was deleted. */
  is_deleted?: number
}

/** When the bank takes what: days as "YYYYMMDD". */
export interface CmsSchedule {
  memberRegister?: {
    /** What is registered now still goes out today. */
    beforeCutoff: boolean
    cutoffHour: number
    bankSendDate?: string
    resultDate?: string
    resultHour: number
  }
  /** The days on which can still be drawn, and until when that can be ordered. */
  withdraw?: { dates?: { date: string; deadlineDate: string; deadlineHour: number }[] }
}

export interface CmsMemberStatus {
  memberInfo?: { status?: number | string | null } | null
  status?: number | string | null
  statusText?: string | null
}

/** What came of one member, where several were asked about. */
interface CmsMemberCheck {
  memberId: string
  ok: boolean
  data?: CmsMemberStatus | null
  message?: string | null
}

/** What a member has changed at the bank itself. */
export interface CmsMemberChange {
  searchDt: string
  memberId: string
  memberName?: string | null
  causeText?: string | null
  oldAccountNo?: string | null
  newAccountNo?: string | null
  action: 'applied' | 'skipped' | 'review' | (string & {})
  message?: string | null
}

export interface CmsMemberChanges {
  searchDt: string
  endDt?: string | null
  days: number
  rows: CmsMemberChange[]
  summary: { total: number; applied: number; needsReview: number }
}

/** The written application for the automatic transfer. */
export interface CmsAgreementForm {
  apply_type: '신규' | '변경' | '해지'
  org_name: string
  org_ceo_name: string
  org_address: string
  org_business_no: string
  transfer_reason: string
  org_bank_desc: string
  payment_amount: string
  payer_no: string
  start_year: string
  start_month: string
  withdraw_day: string
  applicant_name: string
  holder_relation: string
  applicant_phone: string
  applicant_mobile: string
  payment_method: string
  holder_name: string
  /** The first six digits of the resident number. */
  holder_birth: string
  bank_name: string
  holder_business_no: string
  account_no: string
  holder_phone: string
  privacy_agree: boolean
  third_party_agree: boolean
  /** "YYYY-MM-DD" */
  apply_date: string | null
  sign_applicant: string
  sign_holder: string
  /** Drawn signatures: PNGs in data addresses. */
  sign_applicant_img: string | null
  sign_holder_img: string | null
}

interface Contact {
  memberId: string
  memberName: string
  hpNo: string
  email: string
}
interface Account {
  bankCd: string
  accountNo: string
  accountName: string
  idNo: string
}

export const cmsMemberPaths = {
  'GET /thebill/getCmsMembers': accepts<{ status?: number }>('companykey').returns({
    data: list<CmsMember>(),
  }),
  /** Has the server ask the bank about one member, or about several: their ids, joined by commas. */
  'GET /thebill/getMemberStatus': accepts<{ memberId: string } | { memberIds: string }>('companykey').returns(
    {
      data: record<CmsMemberStatus & { results?: CmsMemberCheck[]; summary?: { failed?: number } }>(),
    },
  ),
  'GET /thebill/getMemberChanges': accepts<{ status: 'C' | 'D'; searchDt: string; endDt: string }>(
    'companykey',
  ).returns({ data: record<CmsMemberChanges>() }),
  'GET /thebill/getBankCodes': accepts().returns({ data: record<Record<string, string>>() }),
  'GET /thebill/getScheduleInfo': accepts().returns({ data: record<CmsSchedule>() }),

  'POST /thebill/registerMember': accepts<Contact & Account & { recipientIds: number[] }>(
    'companykey',
  ).returns({
    data: optional<{ recipientLink?: { requested: number; linked: number; error?: string | null } | null }>(),
  }),
  /** Counts at once. */
  'POST /thebill/modifyMemberInfo': accepts<Contact>('companykey'),
  /** The bank examines the new account; until then nothing can be drawn. */
  'POST /thebill/modifyMember': accepts<Contact & Account>('companykey'),
  'DELETE /thebill/deleteMember': accepts<{ memberId: string }>('companykey'),

  'GET /thebill/memberRecipients': accepts<{ memberId: string }>().returns({
    data: optional<ClientBrief[]>(),
  }),
  'PUT /thebill/memberRecipients': accepts<{ memberId: string; recipientId: number | null }>(),
  /** Those who may be linked to a member, a page at a time. */
  'GET /searchRecipientsBrief': accepts<{ search: string; offset: number }>().returns({
    data: list<ClientBrief>(),
    hasMore: optional<boolean>(),
  }),

  'GET /thebill/getAgreementForm': accepts<{ memberId: string }>('companykey').returns({
    data: optional<Partial<CmsAgreementForm>>(),
  }),
  'POST /thebill/saveAgreementForm': accepts<CmsAgreementForm & { memberId: string }>('companykey'),
  /** Makes a member who has handed in no more than this. */
  'POST /thebill/uploadAgreement': accepts<{ memberId: string; agreetype: string; file: File }>(
    'companykey',
    {
      sends: 'form',
    },
  ),

  /** Days as "YYYYMMDD", both counted. `withDeleted`: also what was drawn before its record was deleted. */
  'GET /thebill/getCmsWithdrawals': accepts<{
    startDate?: string
    endDate?: string
    status?: number | string
    withDeleted?: 1
  }>('companykey').returns({ data: optional<CmsWithdrawal[]>() }),
  /** Has the server ask the bank; the list then says what it answered. */
  'GET /thebill/getWithdrawalResult': accepts<{ withdrawDate: string; messageNo: string }>('companykey'),
}
