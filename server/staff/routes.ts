/*
 * Lists, adds, changes and removes the staff accounts of a company. Reading is open to its users,
 * with fields removed according to who asks; changes are for administrators. `colleague` finds the
 * account within the own company, `accountOf` checks the submitted fields, and the two `keepOne`
 * checks run before a removal. Roles are changed only by `changeRole`, since the other handlers do
 * not take the field over.
 */
import {
  hashPassword,
  isAdministrator,
  refuse,
  serialize,
  writableFields,
  type Call,
  type Route,
  type Row,
} from '../engine'

const accountFields = ['userId', 'name', 'department', 'email', 'phone']
/** Only for administrators. */
const privateFields = ['bank_name', 'bank_number', 'bank_username', 'resident_number']
/** Name and phone allow a password reset, so only administrators read the contacts of others. */
const contactFields = ['phone', 'email']
/**
 * Accounts with these roles are the ones `keepOneAdministrator` protects. `master` appears here
 * but not among the roles that can take over, so a remaining `master` does not count as a
 * replacement.
 */
const administratorRoles = ['admin', 'master', 'manufacturer']
/** Roles that can manage the company in the app. */
const managerRoles = ['admin', 'manufacturer']

function staffList(call: Call): Row {
  const search = { text: call.input.search, in: ['name', 'userId', 'department'] }
  const rows = call.records.list('staff', {}, { search }).map((row) => serialize(call.records, 'staff', row))
  if (!isAdministrator(call.user))
    for (const row of rows) {
      // Users see their own phone and email but not their own bank and resident data; for
      // colleagues both groups are removed.
      const hidden = row.id === call.user.num ? privateFields : [...privateFields, ...contactFields]
      for (const field of hidden) delete row[field]
    }
  return { data: rows }
}

/** Checked fields of an account. The id is trimmed, as at the login. */
function accountOf(call: Call, own?: Row): Row {
  const userId = String(call.sent.userId ?? '').trim()
  if (!userId) refuse(400, '담당자 아이디를 입력해주세요.')
  if (!String(call.sent.name ?? '').trim()) refuse(400, '담당자명을 입력해주세요.')
  // Ids are unique across all companies, because the login finds an account by its id alone. An
  // account may keep its own id, hence the comparison with `own`.
  const holder = call.allRecords.first('staff', { userId })
  if (holder && holder.id !== own?.id) refuse(409, '이미 사용 중인 아이디입니다.')
  // `userId` comes last, so the trimmed id replaces the one as sent.
  return { ...writableFields(call, 'staff', [...accountFields, ...privateFields]), userId }
}

function addAccount(call: Call): Row {
  const values = accountOf(call)
  if (!call.input.password) refuse(400, '비밀번호를 입력해주세요.')
  call.records.add('staff', { ...values, password: hashPassword(String(call.input.password)) })
  return { message: '담당자가 추가되었습니다.' }
}

/**
 * Searches only the own company, so the id of an account elsewhere gives 404.
 */
function colleague(call: Call): Row {
  return call.records.get('staff', call.input.id) ?? refuse(404, '담당자를 찾을 수 없습니다.')
}

function changeAccount(call: Call): Row {
  const account = colleague(call)
  const { password } = call.input
  // Without a password the stored hash stays and open sessions go on. A new one ends the sessions
  // of this account, as their fingerprint no longer fits.
  call.records.change('staff', account.id, {
    ...accountOf(call, account),
    ...(password ? { password: hashPassword(String(password)) } : {}),
  })
  return { message: '담당자 정보가 수정되었습니다.' }
}

/** A company without an administrator could no longer be managed. */
function keepOneAdministrator(call: Call, account: Row): void {
  // The account itself is left out of the count. With one `admin` and one `master`, the `master`
  // can go because the `admin` remains, but removing the `admin` leaves a count of 0 and is
  // refused.
  const others = call.records.count('staff', { role: managerRoles, id: { not: account.id } })
  if (administratorRoles.includes(account.role) && !others) {
    refuse(409, '마지막 관리자입니다. 다른 담당자에게 관리자 권한을 먼저 부여해주세요.')
  }
}

/** A firm sees manufacturer orders only while it has an account with this role. */
function keepOneManufacturer(call: Call, account: Row): void {
  // Of two manufacturer accounts the first can be removed; the second is then the last one and is
  // refused.
  const others = call.records.count('staff', { role: 'manufacturer', id: { not: account.id } })
  if (account.role === 'manufacturer' && !others)
    refuse(409, '마지막 제조사 계정입니다. 삭제하면 제조사 주문을 볼 수 없게 됩니다.')
}

function removeAccount(call: Call): Row {
  const account = colleague(call)
  // Both checks must pass before anything is removed. For an account that fails both, the
  // administrator message is the one returned.
  keepOneAdministrator(call, account)
  keepOneManufacturer(call, account)
  call.records.remove('staff', { id: account.id })
  return { message: '담당자가 삭제되었습니다.' }
}

function changeRole(call: Call): Row {
  const account = colleague(call)
  const { role } = call.input
  // The roles `manufacturer` and `master` cannot be given here.
  if (!['admin', 'user'].includes(role)) refuse(400, '알 수 없는 권한입니다.')
  if (account.role === 'manufacturer') refuse(409, '제조사 계정의 권한은 바꿀 수 없습니다.')
  // Only the step down to `user` can take away the last administrator, so a promotion needs no
  // count.
  if (role === 'user') keepOneAdministrator(call, account)
  call.records.change('staff', account.id, { role })
  return { message: '권한이 변경되었습니다.' }
}

export const staffRoutes: Route[] = [
  { on: 'GET /getManagers', run: staffList },
  { on: 'GET /companyMember/:companykey', run: staffList },
  { on: 'POST /addManager', run: addAccount, for: 'administrators' },
  { on: 'PUT /updateManager/:id', run: changeAccount, for: 'administrators' },
  { on: 'DELETE /deleteManager/:id', run: removeAccount, for: 'administrators' },
  { on: 'PUT /updateManagerRole/:id', run: changeRole, for: 'administrators' },
]
