/*
 * Converts a stored member into text fields for editing, and these into the parts of a request.
 * Missing values become empty strings, so the fields can be checked without null tests. The fault
 * functions return an entry for each field they check: a message, or false if it passes. Names are
 * trimmed when a request is built, not earlier.
 */
import type { CmsMember } from '@bridge/server'
import { digitsOf } from '@/core/text/digits'

/** Data of a member as the bank receives it. */
export interface MemberFields {
  memberName: string
  /** Three digits. */
  bankCd: string
  accountNo: string
  /** If empty, the member's name is sent. */
  accountName: string
  /** Birth date in six digits, or a business number in ten. */
  idNo: string
  hpNo: string
  email: string
}

/**
 * 4 becomes "004". The number 0 is tested apart because it is falsy but still counts as a code;
 * null and "" give "".
 */
const threeDigits = (code: unknown): string => (code || code === 0 ? String(code).padStart(3, '0') : '')

export const fieldsOf = (member: Partial<CmsMember>): MemberFields => ({
  memberName: member.member_name ?? '',
  bankCd: threeDigits(member.bank_cd),
  accountNo: digitsOf(member.account_no),
  accountName: member.account_name ?? '',
  idNo: digitsOf(member.id_no),
  hpNo: digitsOf(member.hp_no),
  email: member.email ?? '',
})

/** Fields of a request. */
export const contactOf = ({
  memberName,
  hpNo,
  email,
}: Pick<MemberFields, 'memberName' | 'hpNo' | 'email'>) => ({
  memberName: memberName.trim(),
  hpNo,
  email: email.trim(),
})
export const accountOf = ({ memberName, bankCd, accountNo, accountName, idNo }: MemberFields) => ({
  bankCd,
  accountNo,
  accountName: accountName.trim() || memberName.trim(),
  idNo,
})

/**
 * Ten or eleven digits in total, without hyphens.
 */
const isMobile = (number: string) => /^01\d{8,9}$/.test(number)
const MOBILE = '휴대폰번호 형식이 올바르지 않습니다. (01X로 시작, 하이픈 제외)'

/**
 * An empty phone number passes here, whereas accountFaults refuses it.
 */
export const contactFaults = ({ memberName, hpNo }: Pick<MemberFields, 'memberName' | 'hpNo'>) => ({
  memberName: !memberName.trim() && '회원명을 입력해주세요.',
  hpNo: !!hpNo && !isMobile(hpNo) && MOBILE,
})
export const accountFaults = ({ memberName, bankCd, accountNo, idNo, hpNo }: MemberFields) => ({
  memberName: !memberName.trim() && '회원명을 입력해주세요.',
  bankCd: !bankCd && '은행을 선택해주세요.',
  accountNo: !/^\d{10,16}$/.test(accountNo) && '계좌번호는 10~16자리 숫자여야 합니다.',
  idNo: !/^(\d{6}|\d{10})$/.test(idNo) && '생년월일(6자리) 또는 사업자번호(10자리) 형식이 맞지 않습니다.',
  hpNo: !isMobile(hpNo) && MOBILE,
})
