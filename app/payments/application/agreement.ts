/*
 * Builds the application form for automatic withdrawal and finds what prevents its submission.
 * agreementOf() takes defaults from the company in `$globalState` and from today's date, then lays
 * the stored values over them as text, so that missingIn() can trim the required fields.
 * agreementFault() reports one fault at a time, and missing fields come before missing consent.
 */
import type { CmsAgreementForm } from '@bridge/server'
import { $globalState, todayInKorea } from '@/core'
import { dayOf } from '@/core/text/days'

export const AGREEMENT_PDF_MAX_BYTES = 300 * 1024

/** A new application, filled in with the values of a stored one. */
export function agreementOf(
  memberId: string,
  stored?: Partial<CmsAgreementForm> | null,
  today = todayInKorea(),
): CmsAgreementForm {
  // "2026-03-05" gives "2026" and "03"; a stored start replaces them below.
  const [start_year, start_month] = today.split('-')
  const form: CmsAgreementForm = {
    apply_type: '신규',
    org_name: $globalState.company || $globalState.company_name || '',
    org_ceo_name: $globalState.company_ceo_name ?? '',
    org_address: $globalState.company_address ?? '',
    org_business_no: $globalState.company_bnum ?? '',
    transfer_reason: '',
    org_bank_desc: '',
    payment_amount: '',
    payer_no: memberId,
    start_year,
    start_month,
    withdraw_day: '',
    applicant_name: '',
    holder_relation: '',
    applicant_phone: '',
    applicant_mobile: '',
    payment_method: '계좌',
    holder_name: '',
    holder_birth: '',
    bank_name: '',
    holder_business_no: '',
    account_no: '',
    holder_phone: '',
    privacy_agree: true,
    third_party_agree: true,
    apply_date: today,
    sign_applicant: '',
    sign_holder: '',
    sign_applicant_img: null,
    sign_holder_img: null,
  }
  if (!stored) return form
  // Goes through the names of the new form, so any other field of the stored record is dropped.
  const values = Object.entries(form).map(([name, initial]) => {
    const value: unknown = stored[name as keyof CmsAgreementForm]
    if (value === undefined || value === null || value === '') return [name, initial]
    // A stored 15 becomes "15", but a consent must stay as it is: String(false) would be "false",
    // which counts as true.
    return [name, typeof initial === 'boolean' ? value : String(value)]
  })
  const filled = Object.fromEntries(values) as CmsAgreementForm
  // The payer number is always the member ID, whatever was stored.
  return { ...filled, apply_date: dayOf(filled.apply_date), payer_no: memberId || filled.payer_no }
}

const REQUIRED = {
  applicant_name: '신청인명',
  holder_name: '예금주명',
  bank_name: '은행명',
  account_no: '계좌 번호',
} as const
export type RequiredPlace = keyof typeof REQUIRED

/**
 * Blanks count as missing. The result follows the order of REQUIRED, which decides the field that
 * agreementFault() reports.
 */
export const missingIn = (form: CmsAgreementForm): RequiredPlace[] =>
  (Object.keys(REQUIRED) as RequiredPlace[]).filter((name) => !form[name].trim())
/**
 * Korean chooses 을 or 를 by the final sound of the noun, so the text offers both.
 */
export const missingText = (name: RequiredPlace) => `${REQUIRED[name]}을(를) 입력해주세요.`

/** The error that prevents submission. */
export function agreementFault(form: CmsAgreementForm): [title: string, text: string] | null {
  const [missing] = missingIn(form)
  if (missing) return ['입력 확인', missingText(missing)]
  if (form.privacy_agree && form.third_party_agree) return null
  return ['동의 확인', '개인정보 수집·이용 및 제3자 제공에 동의해야 자동이체 신청이 가능합니다.']
}
