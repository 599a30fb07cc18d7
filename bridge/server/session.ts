import { accepts, list, optional, record, required } from './path'

/** The signed-in user and company as the server describes them; fields that the server adds are kept as they come. */
export interface StoredUserInfo {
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

/** What is missing in the answer to a login is told to the user, one by one. */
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

  // These begin with "/api" although the base that they hang under ends in it; the central server knows them so.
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

/** Whom the check has recognised. Whatever proof the server adds goes back to it with the new password. */
export interface VerifiedAccount {
  userNum: number
  [proof: string]: unknown
}
