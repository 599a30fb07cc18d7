/*
 * Turns the claims of a token into a current user, and that user into the data the app shows.
 * `userOf` trusts the claims only for who and where: account, logout, sharing and role are read
 * from the records each time, so a change there takes effect without a new token. `userInfo`
 * expects a scope whose user has already passed `userOf`.
 */
import { isDataShared } from '../companies/sharing'
import { passwordFingerprint, type Claims, type Records, type Row, type Scope, type User } from '../engine'

/** The user of a session. Guests of another company are plain users there, whatever their role at home. */
export function userOf(
  records: Records,
  { user_num, companykey, session, password }: Claims,
): User | undefined {
  const account = records.get('staff', user_num)
  // A new password changes the fingerprint, which ends every session opened with the old one. A
  // deleted account ends its sessions too.
  if (!account || password !== passwordFingerprint(account.password)) return undefined
  if (session && records.first('ended_sessions', { session })) return undefined
  const superadmin = account.role === 'superadmin'
  // Null for an account without a company; such an account matches claims whose company is null as
  // well.
  const home = account.companykey ?? null
  // A guest's session ends with the sharing.
  if (
    !superadmin &&
    companykey !== home &&
    !(companykey && home && isDataShared(records, home, companykey))
  ) {
    return undefined
  }
  // A super-administrator is `admin` inside a company and `superadmin` outside. An administrator
  // of company 43 is `admin` in 43 and `user` in company 2.
  const role = superadmin
    ? companykey
      ? 'admin'
      : 'superadmin'
    : companykey === home
      ? account.role
      : 'user'
  // `superadmin` is kept beside `role`, because the role reads `admin` inside a company and
  // `switchCompany` still has to recognise the person.
  return { num: account.id, userId: account.userId, name: account.name, role, superadmin, home, session }
}

/** User data for the app: account, company, services and features. */
export function userInfo(scope: Scope): Row {
  const { allRecords, records, user, company } = scope
  // Read through `allRecords`, since a guest's account belongs to another company than the one in
  // `records`.
  const account = allRecords.get('staff', user.num)!
  const person = {
    id: user.userId,
    user_num: user.num,
    name: user.name,
    user_name: user.name,
    manager_name: user.name,
    role: user.role,
    isAdmin: ['admin', 'master'].includes(user.role),
    isSuperadmin: user.role === 'superadmin',
    department: account.department,
    user_email: account.email,
    user_phone: account.phone,
    bank_name: account.bank_name,
    bank_number: account.bank_number,
    bank_username: account.bank_username,
    resident_number: account.resident_number,
  }
  const firm = allRecords.get('companies', company)
  // Without a company the answer ends here and has none of the `company_` fields.
  if (!firm) return person
  // A service that is not connected gives an empty object, so its id below becomes empty text.
  const service = (apiType: string) => records.first('service_connections', { apiType }) ?? {}
  const [popbill, barobill, thebill] = ['popbill', 'barobill', 'thebill'].map(service)
  return {
    ...person,
    company_key: company,
    company: firm.name,
    company_name: firm.name,
    company_bnum: firm.bnum,
    company_cnum: firm.cnum,
    company_ceo_name: firm.ceo_name,
    company_address: firm.address,
    company_type: firm.type,
    company_industry: firm.industry,
    company_email: firm.company_email,
    company_phone: firm.phone,
    company_fax: firm.fax,
    company_status: firm.status,
    company_share_id: firm.share_id ?? '',
    company_certificate_id: firm.certificate_id,
    company_certificate_pw: firm.certificate_pw,
    company_features: allRecords.list('company_features', { company }).map((row) => row.feature),
    popbill_id: popbill.popbillCorpNum ?? '',
    barobill_id: barobill.barobillId || barobill.barobillID || '',
    thebill_id: thebill.thebillId ?? '',
  }
}
