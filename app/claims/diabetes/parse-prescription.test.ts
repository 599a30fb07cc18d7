/*
 * Checks how recognised labels and texts become claim fields, and to what size a photo is scaled
 * for OCR. The cases of the first table compare the whole result, so an extra field fails just
 * like a missing one.
 */
import { expect, test } from 'vitest'
import { readableSize } from '@/core/http/form-data'
import { parseDiabetesPrescription } from './parse-prescription'

// Some rows fix the order of patterns: "1일 5회 평균 4회" gives 4, because the average comes first, and
// in "2026년 10234" the year is too short for a licence number. A day that does not exist, such as
// 2026-02-30, gives no field.
test.each([
  ['주민번호', '800101 2000001', { residentNumber: '8001012000001' }],
  ['주민등록번호', '주민등록번호(외국인등록번호) 800101-2000001', { residentNumber: '8001012000001' }],
  ['연락처', '010 1234 5678', { phone: '01012345678' }],
  ['당뇨구분', '■ 제1형 □ 제2형 □ 임신', { diabetesType: '제1형당뇨' }],
  ['당뇨구분', '□ 제1형 ■ 제 2 형 □ 임신', { diabetesType: '제2형당뇨' }],
  ['당뇨구분', '□ 제1형 □ 제2형 ☑ 임신성', { diabetesType: '임신성당뇨' }],
  ['당뇨구분', '☑ 당뇨병 제2형', { diabetesType: '제2형당뇨' }],
  ['당뇨구분', '제2형', { diabetesType: '제2형당뇨' }],
  ['당뇨구분', '제 2 형', {}],
  ['인슐린투여', '■ 투여 □ 미투여', { insulinType: '투여' }],
  ['인슐린투여', '□ 투여 ☑ 인슐린 미투여', { insulinType: '미투여' }],
  ['면허번호', '면허번호 제48213호', { doctorLicense: '48213' }],
  ['전문의자격번호', '전문의 자격번호 1207', { specialistLicense: '1207' }],
  ['전문의', '내과 전문의 2026년 10234', { specialistLicense: '10234' }],
  ['상병코드', '상병코드: e11.90', { diseaseCode: 'E1190' }],
  ['혈당검사', '혈당검사 1일 5회 평균 4회', { bloodSugarCount: '4' }],
  ['혈당검사', '혈당검사 1일 3회', { bloodSugarCount: '1' }],
  ['발행일', '2026년 3월 5일', { prescriptionDate: '2026-03-05' }],
  ['구입일', '2026.3.5', { purchaseDate: '2026-03-05' }],
  ['구입일', '2026-02-30', {}],
  ['처방기간', '총 처방기간 90일', { paymentDays: '90' }],
  ['착용비율', ' 92.5 ', { cgmWearingRatio: '92.5', continuousGlucose: true }],
  ['연속혈당전극여부', ' y ', { continuousGlucose: true }],
  ['연속혈당전극여부', 'N', {}],
  ['doctorLicense', '1207', { doctorLicense: '1207' }],
  ['성명', '김하늘', {}],
])('%s "%s" → %o', (name, inferText, expected) =>
  expect(parseDiabetesPrescription([{ name, inferText }])).toEqual(expected),
)

// "없음" yields no digits and leaves the field free for the second label. The third comes too late,
// and the pair without text must not fail.
test('the first label that gives a value counts', () =>
  expect(
    parseDiabetesPrescription([
      { name: '전화번호', inferText: '없음' },
      { name: '휴대폰', inferText: '010-1234-5678' },
      { name: '연락처', inferText: '010-9999-9999' },
      { name: '상병명' },
    ]),
  ).toEqual({ phone: '01012345678' }))

// Proportions are kept: 4000 by 3000 shrinks by 0.48, the upright photo by 0.27. The smallest one
// is not enlarged.
test.each([
  [4000, 3000, [1920, 1440]],
  [3000, 4000, [810, 1080]],
  [2000, 2000, [1080, 1080]],
  [1500, 1000, [1500, 1000]],
])('a photo of %i by %i is scaled to %o', (width, height, expected) =>
  expect(readableSize(width, height)).toEqual(expected),
)
