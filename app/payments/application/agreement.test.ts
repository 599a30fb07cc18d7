// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { $globalState } from '@/core'
import { agreementFault, agreementOf } from './agreement'

const TODAY = '2026-03-05'
beforeEach(() => {
  Object.assign($globalState, {
    company: '한빛메디케어',
    company_ceo_name: '한지우',
    company_bnum: '2148700115',
  })
})

test('a new application contains company, member and date', () => {
  expect(agreementOf('2026-0001', null, TODAY)).toMatchObject({
    apply_type: '신규',
    org_name: '한빛메디케어',
    org_ceo_name: '한지우',
    org_business_no: '2148700115',
    payer_no: '2026-0001',
    start_year: '2026',
    start_month: '03',
    apply_date: TODAY,
    privacy_agree: true,
    sign_applicant_img: null,
  })
})

test('a stored application keeps its values; empty ones get the defaults', () => {
  // `withdraw_day` is a number here although the form holds text, hence the cast below.
  const stored = {
    org_name: '',
    payer_no: 'another',
    withdraw_day: 15,
    privacy_agree: false,
    third_party_agree: true,
    apply_date: '2025-11-30T15:00:00.000Z',
    sign_applicant_img: 'data:image/png;base64,AA==',
  }
  // 15:00 UTC is midnight in Korea, so the stored 30 November becomes 1 December. The refused
  // consent survives, because undefined, null and '' give way to a default but false does not.
  expect(agreementOf('M-1', stored as never, TODAY)).toMatchObject({
    org_name: '한빛메디케어',
    payer_no: 'M-1',
    withdraw_day: '15',
    privacy_agree: false,
    third_party_agree: true,
    apply_date: '2025-12-01',
    sign_applicant_img: stored.sign_applicant_img,
    sign_holder_img: null,
  })
})

/**
 * Holds just the required fields. Both consents are true by default, so the unchanged form has no
 * fault.
 */
const whole = { applicant_name: '김하늘', holder_name: '김하늘', bank_name: '국민', account_no: '1' }
// In the first row two fields are missing, one of them merely blank. The bank name is reported
// because it comes first in REQUIRED.
test.each([
  [{ bank_name: ' ', account_no: '' }, '은행명을(를) 입력해주세요.'],
  [{ third_party_agree: false }, '개인정보 수집·이용 및 제3자 제공에 동의해야 자동이체 신청이 가능합니다.'],
  [{}, undefined],
])('the error for %o is: %s', (change, text) =>
  expect(agreementFault({ ...agreementOf('M-1', whole, TODAY), ...change })?.[1]).toBe(text),
)
