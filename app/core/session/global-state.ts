import { nextTick, reactive } from 'vue'
import { handOverBranchId } from './branch-id'
import { isDesktop, isProduction } from '../environment'
import { companyKeyOf, isSuperadmin, type CompanyKey, type StoredUserInfo } from './user-record'
import { readValues } from '../http/read-values'
import { decodeText } from '../text/text-repair'

const emptyUser = () => ({
  company_key: '' as CompanyKey,
  /** The login id. */
  id: '',
  manager_name: '',
  company: '',
  company_name: '',
  role: '',
  department: '',
  isAdmin: false,
  user_email: '',
  company_bnum: '',
  company_cnum: '',
  company_ceo_name: '',
  company_address: '',
  /** 종목 */
  company_type: '',
  /** 업태 */
  company_industry: '',
  company_email: '',
  company_share_id: '',
  company_status: '',
  user_name: '',
  user_phone: '',
  company_phone: '',
  bank_name: '',
  bank_number: '',
  bank_username: '',
  resident_number: '',
  popbill_id: '',
  popbill_api_key: '',
  thebill_id: '',
  thebill_api_key: '',
  barobill_id: '',
  barobill_api_key: '',
  company_certificate_id: '',
  company_certificate_pw: '',
  company_fax: '',
  company_features: [] as string[],
})

type GlobalState = ReturnType<typeof emptyUser> & {
  is_desktop: boolean
  is_production: boolean
  /** Filters of the withdrawals, which last as long as the session. */
  cmsWithdrawalFilters?: object
}

/** The signed-in user and company, and data shared by pages. Held in memory only. */
export const $globalState: GlobalState = reactive({
  ...emptyUser(),
  is_desktop: isDesktop(),
  is_production: isProduction,
})

/** For names that are known at run time only. */
const fields = $globalState as Record<string, unknown>

/** Sets an existing key only. */
export function $setGlobalState(key: string, value: unknown): void {
  if (!(key in $globalState)) return
  fields[key] = typeof value === 'string' ? decodeText(value) : value
  if (key === 'company_key') handOverBranchId(value)
}

/** Copies a user record into the state: at start, login, session check and company switch. */
export function fillGlobalState(record: StoredUserInfo): void {
  const user = readValues(record) as Record<string, unknown>
  const empty = emptyUser() as Record<string, unknown>
  for (const [key, value] of Object.entries(user)) fields[key] = value ?? empty[key] ?? ''
  const name = user.user_name || user.manager_name || user.name || ''
  const company = user.company || user.company_name || ''
  Object.assign($globalState, {
    id: String(user.id ?? ''),
    manager_name: name,
    user_name: user.user_name || name,
    company,
    company_name: company,
    company_key: companyKeyOf(user),
    role: isSuperadmin(user) ? 'superadmin' : (user.role ?? ''),
    isAdmin: user.isAdmin === true || ['admin', 'master'].includes(String(user.role)),
    company_features: Array.isArray(user.company_features) ? user.company_features : [],
  })
  handOverBranchId($globalState.company_key)
}

/** Records added by pages are deleted a tick later, when those pages are closed. */
export function clearGlobalState(): void {
  const empty = emptyUser()
  Object.assign($globalState, empty)
  handOverBranchId('')
  const added = Object.keys($globalState).filter(
    (key) => !(key in empty) && key !== 'is_desktop' && key !== 'is_production',
  )
  const values = added.map((key) => fields[key])
  void nextTick(() => {
    added.forEach((key, index) => {
      if (fields[key] === values[index]) delete fields[key]
    })
  })
}

export const companyKey = (): CompanyKey => $globalState.company_key

/** The head office. It handles logistics and shared institutions for all companies. */
export const HEAD_OFFICE_COMPANY_KEY = 32

export const isCompany = (...keys: number[]): boolean =>
  keys.includes(Number($globalState.company_key || NaN))

/** "diabetes", "assistive", "virtual_account" ... */
export const hasFeature = (feature: string): boolean => $globalState.company_features.includes(feature)

/** The demo login: personal data is blurred and exports are refused. */
export const isDemoAccount = (): boolean => $globalState.id === 'test'

/** Shown instead of a run at the insurer's site. */
export const NO_CERTIFICATE =
  '공인인증서 정보가 없습니다. 관리자가 시스템 관리 > 회사 정보에서 등록할 수 있습니다.'
