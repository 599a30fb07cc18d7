/*
 * Checks how Korean portal messages, error texts, select options, certificate names and task
 * fields turn into decisions or display text; no browser is opened. Where a rule has to cope with
 * many wordings, a table pairs each input with its expected result, so a new wording is covered by
 * adding a row. Redaction is the part with shared state: a secret registered in its test stays in
 * the module's set for the tests that run after it.
 */
import { expect, test } from 'vitest'
import { uploadLimit } from './attachments'
import { classifyMessage, isCertificateRefused, isDuplicate } from './classify-message'
import { ClaimProcessError, friendlyError } from './errors'
import { pickOptionIndex } from './fields'
import { detectUnavailable, isLoggedInUrl, pickCertificateIndex } from './nhis-login'
import { keepSecret, redact } from './redact'
import { firstGiven, formatDate, matchesMasked, residentParts, toYmd } from './task-fields'

// The first column is what the program had just asked for, and it changes the verdict on the same
// text. "저장되었습니다." confirms a save but is unclear after a send; "이미 접수된 청구입니다." is trouble after a
// send but a refusal during entry. A single alarming word does not decide either: "오류 없이 접수되었습니다.
// 누락된 항목이 없습니다." still confirms, while a receipt that goes on to "반려되었습니다" is refused.
test.each([
  ['save', '저장되었습니다.', 'confirmed'],
  ['save', '임시저장되었습니다.', 'unclear'],
  ['save', '저장되지 않았습니다.', 'refused'],
  ['save', '처방전 발행일을 입력하세요.', 'refused'],
  ['save', '저장되었습니다. 전송하셔야 접수가 완료됩니다.', 'confirmed'],
  ['send', '전송하셔야 접수가 완료됩니다.', 'unclear'],
  ['send', '저장되었습니다.', 'unclear'],
  ['send', '임시저장되었습니다.', 'unclear'],
  ['send', '정상적으로 처리되었습니다. 접수번호를 확인하시기 바랍니다.', 'confirmed'],
  ['send', '정상적으로 전송되었습니다. 재전송은 불가합니다.', 'confirmed'],
  ['send', '전송이 완료되었습니다. 전송된 청구는 수정할 수 없습니다.', 'confirmed'],
  ['send', '오류 없이 접수되었습니다. 누락된 항목이 없습니다.', 'confirmed'],
  ['send', '접수가 완료되었습니다만 서류 미비로 반려되었습니다.', 'refused'],
  ['send', '반려 처리되었습니다.', 'refused'],
  ['send', '청구 기간이 지나 접수할 수 없습니다.', 'refused'],
  ['send', '저장된 청구가 없습니다.', 'refused'],
  ['send', '접수되었습니다. 원본 영수증을 첨부해 주세요.', 'unclear'],
  ['send', '일부 항목만 전송되었습니다.', 'unclear'],
  ['send', '접수되었습니다. 심사 결과에 따라 지급이 거부될 수 있습니다.', 'confirmed'],
  ['send', '접수되었습니다. 처리 기간이 경과하면 문의해 주세요.', 'unclear'],
  ['send', '접수 신청이 정상적으로 완료되었습니다.', 'confirmed'],
  ['send', '접수마감되었습니다.', 'refused'],
  ['send', '총 1건 중 0건 전송되었습니다.', 'unclear'],
  ['send', '처방전 유효기간이 만료되었습니다.', 'refused'],
  ['send', '기접수된 청구건입니다.', 'trouble'],
  ['save', '저장되었습니다. 전송하지 않으면 접수되지 않습니다.', 'confirmed'],
  ['save', '변경된 내용이 없습니다.', 'confirmed'],
  ['save', '저장할 내용이 없습니다.', 'refused'],
  ['enter', '등록된 당뇨병 환자가 아닙니다.', 'refused'],
  ['enter', '건강보험 자격 상실자입니다.', 'refused'],
  ['send', '통신 오류로 전송에 실패하였습니다.', 'trouble'],
  ['send', '세션이 만료되었습니다. 다시 로그인해 주세요.', 'trouble'],
  ['send', '이미 접수된 청구입니다.', 'trouble'],
  ['enter', '이미 접수된 청구입니다.', 'refused'],
  ['enter', '구입일 기준으로 지급일수를 확인해 주세요.', 'unclear'],
  ['enter', '해당 문서번호가 없습니다.', 'refused'],
] as const)('response to "%s": "%s" is %s', (asked, text, answer) =>
  expect(classifyMessage(text, asked)).toBe(answer),
)

// True needs a definite statement about the certificate or its password. General advice to check
// both, a missing input field, or a notice of what five errors would lead to stays false. So does
// a password problem of an attached PDF, yet a failed sign-in that merely mentions attaching
// documents is true.
test.each([
  ['로그인에 실패했습니다. (알림: 인증서 비밀번호가 일치하지 않습니다.)', true],
  ['인증서 암호를 잘못 입력하셨습니다. (3/5회)', true],
  ['비밀번호가 틀렸습니다.', true],
  ['비밀번호 오류입니다.', true],
  ['비밀번호를 확인하십시오.', true],
  ['입력하신 비밀번호가 5회 틀려 인증서가 잠겼습니다.', true],
  ['올바르지 않은 비밀번호입니다.', true],
  ['인증서의 유효기간이 만료되었습니다.', true],
  ['폐기된 인증서입니다.', true],
  ['인증서를 찾을 수 없습니다: 한빛', true],
  ['로그인에 실패했습니다. 인증서 정보를 확인해주세요.', false],
  ['공단 로그인에 실패했습니다. 인증서와 비밀번호를 확인해 주세요.', false],
  ['비밀번호 입력 필드를 찾을 수 없습니다.', false],
  ['암호가 잠긴 PDF입니다. (위임장.pdf)', false],
  ['서류 첨부 실패: 처방전.pdf의 비밀번호가 일치하지 않습니다.', false],
  ['서류를 첨부하기 전에 로그인하지 못했습니다. 비밀번호가 틀렸습니다.', true],
  ['인증서 파일의 비밀번호가 틀렸습니다.', true],
  ['인증서 목록을 불러오지 못했습니다. 저장매체에 인증서가 있는지 확인해 주세요.', false],
  ['비밀번호 5회 오류 시 인증서를 다시 발급받아야 합니다.', false],
])('%s: the certificate must not be tried again: %s', (text, isRefused) =>
  expect(isCertificateRefused(text)).toBe(isRefused),
)

// Words such as "이미", "중복" or "기존" are not enough: the text must report an existing claim. A
// stored draft, documents handed in earlier and "중복된 청구가 없습니다" are therefore false.
test.each([
  ['동일한 기간의 청구가 이미 접수되어 있습니다. 계속하시겠습니까?', true],
  ['중복 청구된 내역이 있습니다. 진행하시겠습니까?', true],
  ['기 청구된 기간입니다. 계속하시겠습니까?', true],
  ['청구 기간이 중복됩니다. 계속 진행하시겠습니까?', true],
  ['같은 기간에 청구한 내역이 있습니다. 전송하시겠습니까?', true],
  ['기존에 제출하신 서류를 사용하시겠습니까?', false],
  ['이미 저장된 청구서가 있습니다. 불러오시겠습니까?', false],
  ['중복된 청구가 없습니다. 전송하시겠습니까?', false],
  ['작성하신 청구를 공단으로 전송하시겠습니까?', false],
])('"%s" reports a duplicate: %s', (text, answer) => expect(isDuplicate(text)).toBe(answer))

// The number finds the option, with or without its label, and the spaces around " 02 미용 " do not
// matter. A label without its number finds nothing, nor does the placeholder. A blank wish must
// give -1 although the list ends with an empty option.
test.each([
  ['02', 2],
  ['02 미용', 2],
  ['가정용', -1],
  ['[선택]', -1],
  [' ', -1],
])('option "%s" is number %i', (wanted, index) =>
  expect(pickOptionIndex(['[선택]', '01 가정용', ' 02 미용 ', ''], wanted)).toBe(index),
)

test('an exact certificate name takes precedence over a partial match', () => {
  const rows = ['한빛(구)', '한빛', '새롬'].map((text) => ({ text, title: '' }))
  // "한빛" is also part of "한빛(구)" in row 0, so taking the first partial match would pick the wrong
  // certificate; the exact name in row 1 wins. "구" has no exact match and falls back to row 0, and
  // an unknown name gives -1.
  expect([
    pickCertificateIndex(rows, '한빛'),
    pickCertificateIndex(rows, '구'),
    pickCertificateIndex(rows, '다온'),
  ]).toEqual([1, 0, -1])
})

// The first text reports both a closed window and a timeout, and the closed window must win. The
// anchors in the last row prove that an unknown error yields the fallback alone.
test.each([
  ['Target page, context or browser has been closed; Timeout 30000ms exceeded', /창이 닫혀/],
  ['page.goto: Timeout 30000ms exceeded.', /시간이 초과/],
  ['page.goto: net::ERR_CONNECTION_REFUSED', /연결하지 못했습니다/],
  ['page.goto: net::ERR_HTTP_RESPONSE_CODE_FAILURE at https://p/', /오류로 답했습니다/],
  ['무엇인가', /^기본$/],
])('text for the user: %s', (text, shown) => expect(friendlyError(text, '기본')).toMatch(shown))

test('an error text contains the awaited element, but no typed values or resident numbers', () => {
  // The empty value is dropped because secrets need at least three characters; replacing an empty
  // string would put "***" between all characters.
  keepSecret('pa$$word', '')
  const raw = `locator.fill: Timeout 50ms exceeded.
Call log:
\u001b[2m  - waiting for locator('#pw')\u001b[22m
  - locator resolved to <input value="900101"/>
  - fill("pa$$word")`
  // Colour codes are stripped before the call log is searched, otherwise the closing code would
  // end up in the kept part. The lines with the typed value and the HTML are dropped whole.
  expect(redact(raw)).toBe("locator.fill: Timeout 50ms exceeded. (waiting for locator('#pw'))")
  // Only six digits, a hyphen and seven digits with no digit on either side are masked, so the
  // longer groups of the document number stay readable.
  expect(redact('900101-1234567 / pa$$word / 20260306-10000000-00000001')).toBe(
    '900101-******* / *** / 20260306-10000000-00000001',
  )
  const error = new ClaimProcessError('저장 처리', '오류', '900101-1234567')
  expect(error.getUserMessage()).toBe('[저장 처리] 오류')
  expect(error.toJSON()).toMatchObject({ step: '저장 처리', message: '오류', details: '900101-*******' })
})

test.each([
  ['2024-03-05', '20240305', '2024.03.05'],
  ['2024.03.05', '20240305', '2024.03.05'],
  [20240305, '20240305', '2024.03.05'],
  ['2024-13-01', '', ''],
  ['2024-00-10', '', ''],
  ['1899-01-01', '', ''],
  ['2024-3-5', '', ''],
  [null, '', ''],
])('date %s', (value, ymd, shown) => expect([toYmd(value), formatDate(value)]).toEqual([ymd, shown]))

// Letter case is ignored, and a run of asterisks need not be as long as what it hides: four stand
// for the five characters of "O'Hoa". An empty name on the portal matches nobody.
test.each([
  ['홍*동', '홍길동', true],
  ['김*수', '홍길동', false],
  ["NGUYEN O'HOA-LEE", "Nguyen O'Hoa-Lee", true],
  ['NGUYEN ****-LEE', "Nguyen O'Hoa-Lee", true],
  ['', '홍길동', false],
])('the portal shows "%s" for "%s": %s', (shown, wanted, answer) =>
  expect(matchesMasked(shown, wanted)).toBe(answer),
)

// Up to the cap the values fit 60 s plus 30 s per document; twelve would come to 420 s but stop at
// 300 s.
test('more documents get more time to be saved, up to a limit', () =>
  expect([1, 3, 12].map(uploadLimit)).toEqual([90_000, 150_000, 300_000]))

test('task fields are normalised; sign-in URLs and maintenance notices are recognised', () => {
  expect(residentParts({ name: '', resident_num1: '900101', resident_num2: '-1234567' })).toEqual({
    front: '900101',
    back: '1234567',
  })
  // A zero counts as given, while null and blank text are passed over.
  expect([firstGiven(null, ' ', 0), firstGiven('', undefined)]).toEqual(['0', ''])
  expect(['https://p/portal/index.do', 'https://p/portal/login.do', ''].map(isLoggedInUrl)).toEqual([
    true,
    false,
    false,
  ])
  expect(detectUnavailable('지금은 시스템 점검 중입니다')).toContain('(시스템 점검)')
  expect(detectUnavailable('환영합니다')).toBeNull()
})
