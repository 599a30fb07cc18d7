/*
 * Lets people who cannot sign in find their id and set a new password. Name and phone select the
 * accounts, `verify` narrows them to one id and hands out a random proof, and `resetPassword`
 * exchanges that proof for a new password. The searches run over the staff of all companies,
 * because no session tells the company yet.
 */
import { randomBytes } from 'node:crypto'
import { digitsOf, hashPassword, refuse, type Call, type Route, type Row } from '../engine'

/**
 * Phones are compared by digits on both sides, so `010-0002-0002` finds `01000020002`. An empty
 * name or phone finds nobody and ends in the same 404 as a wrong one.
 */
function accounts(call: Call): Row[] {
  const name = String(call.input.name ?? '').trim()
  const phone = digitsOf(call.input.phone)
  const found = name && phone ? call.allRecords.list('staff', { name }) : []
  const matching = found.filter((account) => digitsOf(account.phone) === phone)
  if (!matching.length) refuse(404, '일치하는 계정을 찾을 수 없습니다.')
  return matching
}

function findId(call: Call): Row {
  return {
    data: accounts(call).map((row) => ({ userId: row.userId, createdAt: row.created_at.slice(0, 10) })),
  }
}

function verify(call: Call): Row {
  const account = accounts(call).find((row) => row.userId === String(call.input.id ?? '').trim())
  if (!account) refuse(404, '일치하는 계정을 찾을 수 없습니다.')
  const proof = randomBytes(24).toString('base64url')
  call.allRecords.save('reset_proofs', { staff_id: account.id }, { proof, until: Date.now() + 10 * 60_000 })
  return { data: { userNum: account.id, resetToken: proof } }
}

/** Account numbers are not secret, so a reset needs the one-time proof from `verify`. */
function resetPassword(call: Call): Row {
  const { user_num, new_password, reset_token } = call.input
  const proof = reset_token && call.allRecords.first('reset_proofs', { proof: String(reset_token) })
  if (!proof || proof.staff_id !== Number(user_num) || proof.until < Date.now()) {
    refuse(403, '본인확인을 다시 진행해주세요.')
  }
  // Checked before the proof is removed, so a password that is too short does not use it up.
  if (typeof new_password !== 'string' || new_password.length < 4)
    refuse(400, '비밀번호는 4자리 이상 입력해주세요.')
  call.allRecords.remove('reset_proofs', { id: proof.id })
  call.allRecords.change('staff', proof.staff_id, { password: hashPassword(new_password) })
  return { message: '비밀번호가 변경되었습니다.' }
}

export const accountRecoveryRoutes: Route[] = [
  { on: 'POST /find-id', run: findId, for: 'everybody' },
  { on: 'POST /verify-for-reset', run: verify, for: 'everybody' },
  { on: 'POST /reset-password', run: resetPassword, for: 'everybody' },
]
