/*
 * Signs users in and out and moves them between companies. Login, refresh, switching and entering
 * all end in `openSession`, which issues a new token for an account and a company and returns the
 * user data with it. The session id passes from the old token to the new one, so one logout ends
 * the whole chain. `logout` records that id, and `userOf` then rejects tokens that carry it.
 */
import { randomUUID } from 'node:crypto'
import {
  verifyPassword,
  passwordFingerprint,
  refuse,
  Refusal,
  SESSION_SECONDS,
  type Call,
  type Route,
  type Row,
} from '../engine'
import { isDataShared } from '../companies/sharing'
import { accountRecoveryRoutes } from './account-recovery'
import { userInfo, userOf } from './user'

/** Response of every way to sign in. */
function openSession(call: Call, account: Row, company: number | null): Row {
  // The role here is the one the account has at home; the signed token gets the role that `userOf`
  // derives for the company entered.
  const claims = {
    user_num: account.id,
    role: account.role,
    companykey: company,
    // All tokens that follow from one login end with its logout.
    session: call.user.session ?? randomUUID(),
    password: passwordFingerprint(account.password),
  }
  // `iat` and `exp` only complete the type, as `userOf` reads neither. The `!` relies on the
  // callers: they must have checked that the account may enter `company`, otherwise `userOf`
  // returns undefined.
  const user = userOf(call.allRecords, { ...claims, iat: 0, exp: 0 })!
  const records = call.allRecords.of(company ?? 0)
  return {
    token: call.tokens.sign({ ...claims, role: user.role }),
    userInfo: userInfo({ ...call, user, records, company: company ?? 0 }),
  }
}

function login(call: Call): Row {
  const { id, password } = call.input
  const account = call.allRecords.first('staff', { userId: String(id ?? '').trim() })
  // An unknown id and a wrong password give the same answer, so it does not tell which ids exist.
  if (!account || !verifyPassword(password, account.password)) {
    throw new Refusal(401, '아이디 또는 비밀번호가 일치하지 않습니다.')
  }
  const company = account.companykey && call.allRecords.get('companies', account.companykey)
  // Comes after the password check, so only someone who knows the password learns of the
  // suspension. Accounts without a company skip it.
  if (company && Number(company.status) !== 200) {
    refuse(403, '이용이 중지된 업체입니다. 관리자에게 문의해주세요.', { code: 'COMPANY_SUSPENDED' })
  }
  return openSession(call, account, account.companykey ?? null)
}

/** Ends the session on the server, so that a leaked token stops working. */
function logout({ allRecords, user }: Call): Row {
  const now = Math.floor(Date.now() / 1000)
  // Entries whose time has passed are cleared at each logout, which keeps the table small.
  allRecords.remove('ended_sessions', { until: { to: now } })
  if (user.session) allRecords.add('ended_sessions', { session: user.session, until: now + SESSION_SECONDS })
  return {}
}

/** Enters a company that shares its data, or returns to the account's own company. */
function switchCompany(call: Call): Row {
  const target = Number(call.input.target_company_key)
  const { home, superadmin, num } = call.user
  // The way home is always open, even without any sharing. Other companies need a current sharing,
  // except for super-administrators.
  if (!superadmin && target !== home && !(home && isDataShared(call.allRecords, home, target))) {
    refuse(403, '공유된 업체가 아닙니다.')
  }
  if (!call.allRecords.get('companies', target)) refuse(404, '업체를 찾을 수 없습니다.')
  // The account is read again, so a return home restores the role it has there.
  return openSession(call, call.allRecords.get('staff', num)!, target)
}

/**
 * Checks only that the company exists; the route itself is limited to super-administrators.
 */
function enterCompany(call: Call): Row {
  const target = Number(call.input.target_company_key)
  if (!call.allRecords.get('companies', target)) refuse(404, '업체를 찾을 수 없습니다.')
  return openSession(call, call.allRecords.get('staff', call.user.num)!, target)
}

const kakaoRefusal = {
  success: false,
  statusCode: 400,
  message: '이 서버에서는 카카오 로그인을 사용할 수 없습니다. 아이디와 비밀번호로 로그인해주세요.',
}

export const sessionRoutes: Route[] = [
  { on: 'POST /login', run: login, for: 'everybody' },
  { on: 'GET /auth', run: (call) => ({ isLoggedIn: true, userInfo: userInfo(call) }), otherCompany: true },
  { on: 'POST /logout', run: logout, for: 'everybody' },
  {
    on: 'POST /refreshToken',
    // Keeps the company the session is in, so a guest is not sent home by a refresh. 0 turns back
    // into null, the reverse of `company ?? 0` above.
    run: (call) => openSession(call, call.allRecords.get('staff', call.user.num)!, call.company || null),
    otherCompany: true,
  },
  { on: 'POST /forceLogin', run: login, for: 'everybody' },
  { on: 'POST /switchCompany', run: switchCompany, otherCompany: true },
  { on: 'GET /kakaoAuthUrl', answer: kakaoRefusal, for: 'everybody' },
  { on: 'POST /kakaoLoginCheck', answer: kakaoRefusal, for: 'everybody' },
  { on: 'GET /kakaoMobileCallback', answer: kakaoRefusal, for: 'everybody' },
  ...accountRecoveryRoutes,
  {
    on: 'GET /superadmin/companies',
    list: 'companies',
    search: ['name', 'ceo_name', 'bnum', 'address'],
    sort: 'name',
    for: 'superadmins',
  },
  { on: 'POST /superadmin/impersonate', run: enterCompany, for: 'superadmins' },
]
