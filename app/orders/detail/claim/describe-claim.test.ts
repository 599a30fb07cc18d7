/*
 * Checks title and lines for each kind of claim, with filled and with empty fields.
 */
import { expect, test } from 'vitest'
import type { AnyClaim, ClaimKind } from '@/claims'
import { describeClaim } from './describe-claim'

const created_at = '2026-12-21 10:00:00'
const diabetes = { created_at, diabetes_date: '2026-12-16' }

// The first row has no home count, so its title says "가정용 -" and only the portable period is
// listed. The second has no dates at all, so the line "사용기간" is left out instead of showing a
// dash.
test.each<[ClaimKind, object, string, string[]]>([
  [
    'oxygen',
    {
      created_at,
      receipt_type: '휴대용',
      mobile_count: '13차',
      mobile_start_date: '2026-12-01',
      mobile_end_date: '2026-12-31',
    },
    '가정용 - / 휴대용 13차',
    ['접수구분: 휴대용 | 등록일: 2026-12-21', '사용기간: 휴대용 2026-12-01 ~ 2026-12-31'],
  ],
  ['oxygen', {}, '가정용 - / 휴대용 -', ['접수구분: - | 등록일: -']],
  [
    'diabetes',
    { ...diabetes, continuous_glucose: 1 },
    '연속혈당전극',
    ['처방전 발행일: 2026-12-16 | 등록일: 2026-12-21'],
  ],
  ['diabetes', diabetes, '소모성재료', ['처방전 발행일: 2026-12-16 | 등록일: 2026-12-21']],
  [
    'assistance',
    { assistance_device_category: '1704 전동휠체어 가군', purchase_date: '2026-12-28' },
    '1704 전동휠체어 가군',
    ['구입일: 2026-12-28 | 등록일: -'],
  ],
])('description of a claim for %s: %o', (kind, claim, title, lines) => {
  expect(describeClaim(kind, { num: 1, ...claim } as AnyClaim)).toEqual({ title, lines })
})
