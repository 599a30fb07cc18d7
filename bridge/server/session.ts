import { accepts, list, optional, record, required } from './path'

type DigitsOfUser =
  | `${'user' | 'company'}_phone`
  | `company_${'bnum' | 'cnum' | 'fax' | 'certificate_id' | 'certificate_pw'}`
  | `${'popbill' | 'thebill' | 'barobill'}_${'id' | 'api_key'}`
  | 'bank_number'
  | 'resident_number'

/** The signed-in user and company. Additional fields from the server are stored unchanged. */
export interface StoredUserInfo extends Partial<Record<DigitsOfUser, string | null>> {
  id: string
  role?: string
  isSuperadmin?: boolean
  isAdmin?: boolean
  company_key?: string | number
  company_id?: string | number
  company_features?: string[]
  [field: string]: unknown
}

const session = { token: required<string>(), userInfo: record<StoredUserInfo>() }

/** All fields are optional, because the login page reports each missing one. */
const login = {
  token: optional<string>(),
  userInfo: optional<StoredUserInfo>(),
  /** The login has ended an older session of the same account. */
  sessionReplaced: optional<boolean>(),
}

/** A company as the super-administrator sees it; its number is its key. */
export interface CompanyRow {
  num: number
  name: string
  ceo_name: string
  bnum: string
  address: string
  phone: string
}

export const sessionPaths = {
  'POST /login': accepts<{ id: string; password: string }>().returns(login),
  'GET /kakaoAuthUrl': accepts<{ redirect_uri: string; prompt: string }>().returns({
    authUrl: required<string>(),
  }),
  'POST /kakaoLoginCheck': accepts<{ code: string; redirect_uri: string }>().returns(login),
  'GET /auth': accepts().returns({ isLoggedIn: required<boolean>(), userInfo: optional<StoredUserInfo>() }),
  'POST /logout': accepts(),
  'POST /switchCompany': accepts<{ targetCompanyKey: number; originalCompanyKey: number }>().returns(session),

  // The base URL already ends in "/api", but the central server expects it twice in these paths.
  'POST /api/find-id': accepts<{ name: string; phone: string }>().returns({
    data: list<FoundAccount>(),
  }),
  'POST /api/verify-for-reset': accepts<{ id: string; name: string; phone: string }>().returns({
    data: record<VerifiedAccount>(),
  }),
  'POST /api/reset-password': accepts<VerifiedAccount & { newPassword: string }>(),
  'GET /api/superadmin/companies': accepts<{ search: string }>().returns({ data: list<CompanyRow>() }),
  'POST /api/superadmin/impersonate': accepts<{ targetCompanyKey: number }>().returns(session),
}

export interface FoundAccount {
  userId: string
  createdAt?: string | null
}

/** The verified account. Further fields from the server are proof, and are returned to it with the new password. */
export interface VerifiedAccount {
  userNum: number
  [proof: string]: unknown
}
