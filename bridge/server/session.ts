import { list, maybe, record, some, takes } from './path'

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

const session = { token: some<string>(), userInfo: record<StoredUserInfo>() }

/** What is missing in the answer to a login is told to the user, one by one. */
const login = {
  token: maybe<string>(),
  userInfo: maybe<StoredUserInfo>(),
  /** The login has ended an older session of the same account. */
  sessionReplaced: maybe<boolean>(),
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
  'POST /login': takes<{ id: string; password: string }>().gives(login),
  'GET /kakaoAuthUrl': takes<{ redirect_uri: string; prompt: string }>().gives({ authUrl: some<string>() }),
  'POST /kakaoLoginCheck': takes<{ code: string; redirect_uri: string }>().gives(login),
  'GET /auth': takes().gives({ isLoggedIn: some<boolean>(), userInfo: maybe<StoredUserInfo>() }),
  'POST /logout': takes(),
  'POST /switchCompany': takes<{ targetCompanyKey: number; originalCompanyKey: number }>().gives(session),

  // These begin with "/api" although the base that they hang under ends in it; the central server knows them so.
  'POST /api/find-id': takes<{ name: string; phone: string }>().gives({
    data: list<FoundAccount>(),
  }),
  'POST /api/verify-for-reset': takes<{ id: string; name: string; phone: string }>().gives({
    data: record<VerifiedAccount>(),
  }),
  'POST /api/reset-password': takes<VerifiedAccount & { newPassword: string }>(),
  'GET /api/superadmin/companies': takes<{ search: string }>().gives({ data: list<CompanyRow>() }),
  'POST /api/superadmin/impersonate': takes<{ targetCompanyKey: number }>().gives(session),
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
