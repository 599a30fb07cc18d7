import { accepts, list, optional, record } from './path'

/** A client in selection lists. */
export interface ClientBrief {
  id: number
  name: string
  /** The first six digits of the resident number. */
  birth6?: string | null
  phone?: string | null
  /** Active rentals. An empty list means that there are none. */
  orders?: unknown[] | null
}

/** A person whose account the company may debit, as registered with the bank's service (CMS). */
export interface CmsMember {
  member_id: string
  member_name: string
  bank_cd?: string | number | null
  bankName?: string | null
  /** Missing if only the agreement was submitted. */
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
  /** The clients for whom this member pays. */
  recipients?: ClientBrief[] | null
}

/** A withdrawal from a member's account, identified by `withdraw_date` and `message_no`. */
export interface CmsWithdrawal {
  member_id: string
  member_name: string
  /** "YYYYMMDD" */
  withdraw_date: string
  message_no: string
  req_amt: number
  /** 0 pending, 1 withdrawn, 2 failed, 3 being cancelled, 4 cancelled. */
  status: number | string
  statusText?: string | null
}

/** The bank's deadlines; days are "YYYYMMDD". */
export interface CmsSchedule {
  memberRegister?: {
    /** A member who is registered now is sent to the bank today. */
    beforeCutoff: boolean
    cutoffHour: number
    bankSendDate?: string
    resultDate?: string
    resultHour: number
  }
  /** Possible withdrawal dates, each with its deadline for orders. */
  withdraw?: { dates?: { date: string; deadlineDate: string; deadlineHour: number }[] }
}

export interface CmsMemberStatus {
  memberInfo?: { status?: number | string | null } | null
  status?: number | string | null
  statusText?: string | null
}

/** The result for one member in a request for several. */
interface CmsMemberCheck {
  memberId: string
  ok: boolean
  data?: CmsMemberStatus | null
  message?: string | null
}

/** A change that a member made at the bank. */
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
  rows?: CmsMemberChange[] | null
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
  /** Drawn signatures as PNG data URLs. */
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
  /** Requests the status of one member from the bank, or of several: `memberIds` is comma-separated. */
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
  /** Takes effect at once. */
  'POST /thebill/modifyMemberInfo': accepts<Contact>('companykey').edits(),
  /** The bank checks the new account. Until then no withdrawals are possible. */
  'POST /thebill/modifyMember': accepts<Contact & Account>('companykey').edits(),
  'DELETE /thebill/deleteMember': accepts<{ memberId: string }>('companykey'),

  'GET /thebill/memberRecipients': accepts<{ memberId: string }>().returns({
    data: optional<ClientBrief[]>(),
  }),
  'PUT /thebill/memberRecipients': accepts<{ memberId: string; recipientId: number | null }>().overwrites(),
  /** Clients that can be linked to a member, page by page. */
  'GET /searchRecipientsBrief': accepts<{ search: string; offset: number }>().returns({
    data: list<ClientBrief>(),
    hasMore: optional<boolean>(),
  }),

  'GET /thebill/getAgreementForm': accepts<{ memberId: string }>('companykey').returns({
    data: optional<Partial<CmsAgreementForm>>(),
  }),
  'POST /thebill/saveAgreementForm': accepts<CmsAgreementForm & { memberId: string }>('companykey').edits(),
  /** If the member is new, creates one that has only the agreement. */
  'POST /thebill/uploadAgreement': accepts<{ memberId: string; agreetype: string; file: File }>(
    'companykey',
    {
      sends: 'form',
    },
  ).overwrites(),

  /** Days are "YYYYMMDD", inclusive. */
  'GET /thebill/getCmsWithdrawals': accepts<{
    startDate?: string
    endDate?: string
    status?: number | string
  }>('companykey').returns({ data: list<CmsWithdrawal>() }),
  /** Requests the result from the bank. `GET /thebill/getCmsWithdrawals` then returns it. */
  'GET /thebill/getWithdrawalResult': accepts<{ withdrawDate: string; messageNo: string }>('companykey'),
}
