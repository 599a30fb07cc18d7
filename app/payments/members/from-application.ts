/*
 * Carries what was written on an application over into the member's fields, and reports where the
 * two differ. Written numbers are reduced to digits first, so hyphens make no difference. The
 * written bank name is looked up among the bank codes. Both exported functions return new values
 * and leave their arguments unchanged.
 */
import type { CmsAgreementForm } from '@bridge/server'
import { digitsOf } from '@/core/text/digits'
import type { MemberFields } from './member-fields'

/** "국민" → "004" (국민은행), but "하나증권" is not "하나은행". */
function findBankCode(written: string, codes: Readonly<Record<string, string>>): string {
  const name = written.trim()
  const short = (text: string) => text.replace('은행', '')
  // A blank name, or "은행" alone, would otherwise match a bank merely because the bank's name
  // contains it.
  if (!short(name)) return ''
  const matches = (bank: string) =>
    (bank.includes('증권') || !name.includes('증권')) &&
    (bank === name || short(bank) === short(name) || bank.includes(name) || name.includes(short(bank)))
  // Several banks may match; the first in key order wins, and no match gives an empty code.
  return Object.keys(codes).find((code) => matches(codes[code])) ?? ''
}

/**
 * Fills in the member from the application. A field that the application leaves empty keeps its value, unless that belongs to
 * another person or account.
 */
export function applyAgreementToRegisterForm(
  fields: MemberFields,
  form: Partial<CmsAgreementForm>,
  codes: Readonly<Record<string, string>>,
): MemberFields {
  const text = (name: keyof CmsAgreementForm) => String(form[name] ?? '').trim()
  const [birth, business] = [digitsOf(text('holder_birth')), digitsOf(text('holder_business_no'))]
  const written = {
    memberName: text('applicant_name'),
    accountName: text('holder_name'),
    accountNo: digitsOf(text('account_no')),
    idNo: birth.length === 6 ? birth : business.length === 10 ? business : '',
    hpNo: digitsOf(text('applicant_mobile') || text('holder_phone')),
    bankCd: findBankCode(text('bank_name'), codes),
  }
  // Both sides must be filled to disagree; an empty one proves nothing.
  const differs = (name: keyof typeof written) =>
    !!fields[name] && !!written[name] && fields[name] !== written[name]
  // Another member name clears whatever the application leaves empty. Another holder or account
  // number clears the account number, ID number and bank, but keeps phone and email.
  const isOther = { member: differs('memberName'), account: differs('accountName') || differs('accountNo') }
  const keep = (name: keyof typeof written, other: boolean) => written[name] || (other ? '' : fields[name])
  return {
    memberName: keep('memberName', false),
    accountName: keep('accountName', isOther.member),
    accountNo: keep('accountNo', isOther.member || isOther.account),
    idNo: keep('idNo', isOther.member || isOther.account),
    bankCd: keep('bankCd', isOther.member || isOther.account),
    hpNo: keep('hpNo', isOther.member),
    email: isOther.member ? '' : fields.email,
  }
}

/** Messages if applicant or account differ from the member's. */
export function differencesFrom(
  form: Partial<CmsAgreementForm> | null,
  { memberName, accountNo }: Pick<MemberFields, 'memberName' | 'accountNo'>,
): string[] {
  const applicant = form?.applicant_name?.trim()
  const account = digitsOf(form?.account_no)
  // Matching or missing values leave empty strings, which the filter drops, so a null form gives
  // an empty list.
  return [
    applicant && applicant !== memberName.trim() ? `동의서의 신청인은 ${applicant}님입니다.` : '',
    account && account !== accountNo ? `동의서의 계좌번호는 ${account}입니다.` : '',
  ].filter(Boolean)
}
