/*
 * Checks the rules for registering a member without a browser: file limits, member IDs, field
 * checks and the transfer from an application. One complete member serves as the starting point,
 * and the cases change a single field or apply an application to it. A member with empty fields
 * shows what an application supplies by itself. The bank names are looked up in the fallback list
 * of codes.
 */
import { expect, test } from 'vitest'
import { formatFileSize } from '@/core/order/order-documents'
import { CMS_FALLBACK_BANK_CODES } from '../bank-codes'
import { fileSizeError, fileTypeError, isValidMemberId } from './agreement-file'
import { applyAgreementToRegisterForm, differencesFrom } from './from-application'
import { accountFaults, accountOf, contactFaults, contactOf, fieldsOf } from './member-fields'

/**
 * The bank code is a number and the phone number has hyphens, so the conversion has something to
 * do.
 */
const member = fieldsOf({
  member_name: '김하늘',
  bank_cd: 4,
  account_no: '12345678901',
  account_name: '김하늘',
  id_no: '500101',
  hp_no: '010-0000-1001',
  email: 'sky@example.com',
})

test('a stored member is converted to fields, and these to a request', () => {
  expect(member).toMatchObject({ bankCd: '004', hpNo: '01000001001' })
  expect(contactOf({ memberName: ' 김하늘 ', hpNo: '01000001001', email: ' a@b ' })).toEqual({
    memberName: '김하늘',
    hpNo: '01000001001',
    email: 'a@b',
  })
  // A holder made of spaces counts as empty, and the member's name takes its place.
  expect(accountOf({ ...member, accountName: ' ' }).accountName).toBe('김하늘')
  // The starting member has no faults, so a fault in the cases below comes from the one field that
  // was changed.
  expect(Object.values(accountFaults(member)).some(Boolean)).toBe(false)
})

// Account numbers of 9 and 17 digits lie just outside the range of 10 to 16. Hyphens are refused
// even around ten digits, because the check expects numbers that are already reduced.
test.each([
  ['accountNo', '123456789'],
  ['accountNo', '123-456-7890'],
  ['accountNo', '12345678901234567'],
  ['idNo', '19500101'],
  ['hpNo', ''],
  ['hpNo', '0212345678'],
  ['hpNo', '010123456'],
  ['bankCd', ''],
  ['memberName', ' '],
] as const)('%s "%s" is refused', (name, value) => {
  expect(accountFaults({ ...member, [name]: value })[name]).toBeTruthy()
})
// Changing contact data allows an empty phone number, but not an incomplete one.
test('a name can be changed without a phone number', () => {
  expect(contactFaults({ memberName: '김하늘', hpNo: '' }).hpNo).toBe(false)
  expect(contactFaults({ memberName: '김하늘', hpNo: '010-12' }).hpNo).toBeTruthy()
})

// The last ID has 21 characters, one more than allowed.
test.each([
  ['2026-0001', true],
  ['A.b_c-1', true],
  ['김하늘', false],
  ['A 1', false],
  ['', false],
  ['123456789012345678901', false],
])('the member ID "%s" is valid: %s', (id, may) => expect(isValidMemberId(id)).toBe(may))

// Each limit is tried exactly and with one byte more. 307,201 bytes still read as 300.0 KB after
// rounding.
test.each([
  ['4', 307_200, null],
  ['4', 307_201, '300.0 KB'],
  ['2', 10_240, null],
  ['2', 10_241, '10.0 KB'],
])('the limit exceeded by an agreement of type %s with %i bytes: %s', (type, size, limit) => {
  // If no limit is expected, this compares with an empty text and always passes; the next line
  // then decides.
  expect(fileSizeError(type, { size })?.[1] ?? '').toContain(limit ?? '')
  expect(fileSizeError(type, { size }) === null).toBe(limit === null)
})
test('file sizes are readable, and other file types are refused', () => {
  expect([1023, 1024, 1_572_864].map(formatFileSize)).toEqual(['1023 B', '1.0 KB', '1.5 MB'])
  expect([fileTypeError('동의서.DOCX')[0], fileTypeError('a.png')[0]]).toEqual([
    '워드 문서는 등록할 수 없습니다',
    '파일 형식 오류',
  ])
})

/**
 * Converting an empty record gives a member whose fields are all empty strings.
 */
const empty = fieldsOf({})
const apply = (fields: typeof member, form: object) =>
  applyAgreementToRegisterForm(fields, form, CMS_FALLBACK_BANK_CODES)
// "KB국민은행" is found because it contains "국민". "하나증권" must not lead to 하나은행, as a securities firm
// is not the bank of the same name.
test.each([
  ['국민', '004'],
  ['KB국민은행', '004'],
  ['농협', '011'],
  ['어느 은행', ''],
  ['하나증권', ''],
  ['신한투자증권', ''],
])('the bank written as "%s" is %s', (bank_name, code) =>
  expect(apply(empty, { bank_name }).bankCd).toBe(code),
)

test('an application fills in the member and keeps fields that it leaves empty', () => {
  const form = {
    applicant_name: '김하늘',
    holder_birth: '',
    holder_business_no: '123-45-67890',
    bank_name: '?',
  }
  // The ten digits of the business number replace the birth date. The bank "?" matches no code, so
  // the earlier bank stays.
  expect(apply(member, form)).toEqual({ ...member, idNo: '1234567890' })
  // A birth date goes before a business number, and the holder's phone stands in for the missing
  // mobile number of the applicant.
  expect(apply(empty, { ...form, holder_birth: '500101', holder_phone: '010-0000-2002' })).toMatchObject({
    idNo: '500101',
    hpNo: '01000002002',
  })
})

test('the application of another person keeps no earlier field, and a new account not the earlier bank', () => {
  // Even the email is cleared, although an application has no such field to replace it.
  expect(apply(member, { applicant_name: '이바다', account_no: '99988877766' })).toEqual({
    ...empty,
    memberName: '이바다',
    accountNo: '99988877766',
  })
  // The same person with a new account keeps phone, email and holder. The bank is cleared because
  // it belonged to the old account, while the ID number is supplied again by the application.
  const moved = apply(member, { applicant_name: '김하늘', account_no: '99988877766', holder_birth: '500101' })
  expect(moved).toEqual({ ...member, accountNo: '99988877766', bankCd: '' })
})

test('an agreement by another person or for another account is reported', () => {
  // The trailing space and the hyphens are differences of spelling and must not be reported.
  const signed = { applicant_name: '김하늘 ', account_no: '123-4567-8901' }
  expect(differencesFrom(signed, member)).toEqual([])
  expect(differencesFrom(null, member)).toEqual([])
  expect(differencesFrom(signed, { memberName: '이바다', accountNo: '99988877766' })).toEqual([
    '동의서의 신청인은 김하늘님입니다.',
    '동의서의 계좌번호는 12345678901입니다.',
  ])
})
