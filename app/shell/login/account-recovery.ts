import type { VerifiedAccount } from '@bridge/server'
import { ask, type DialogKind, type HttpError } from '@/core'

const silent = { silent: true }
const person = ({ name, phone }: { name: string; phone: string }) => ({
  name: name.trim(),
  phone: phone.trim().replaceAll('-', ''),
})

export const findIds = (who: { name: string; phone: string }) => ask('POST /api/find-id', person(who), silent)

export const verifyAccount = (who: { id: string; name: string; phone: string }) =>
  ask('POST /api/verify-for-reset', { id: who.id.trim(), ...person(who) }, silent)

export const resetPassword = (account: VerifiedAccount, newPassword: string) =>
  ask('POST /api/reset-password', { ...account, newPassword }, silent)

/** Message after a step; `closes` ends the recovery. */
export interface Outcome {
  kind: DialogKind
  title: string
  text: string
  closes?: boolean
}

export const isUnknownAccount = (error: unknown) => (error as HttpError).response?.status === 404
export const NO_ACCOUNT = '일치하는 계정을 찾을 수 없습니다.'

const inputFault = (text: string): Outcome => ({ kind: 'warning', title: '입력 오류', text })

const requests: Record<string, string> = {
  id: '아이디를 입력해주세요.',
  name: '이름을 입력해주세요.',
  phone: '휴대폰번호를 입력해주세요.',
}

/** A warning about the first empty field, in the given order. */
export function missingDetail(details: Record<string, string>): Outcome | undefined {
  const empty = Object.keys(details).find((field) => !details[field].trim())
  return empty ? inputFault(requests[empty]) : undefined
}

export function passwordFault(password: string, again: string): Outcome | undefined {
  if (password.length < 4) return inputFault('비밀번호는 4자리 이상 입력해주세요.')
  return password === again ? undefined : inputFault('비밀번호가 일치하지 않습니다.')
}
