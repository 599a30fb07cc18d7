/*
 * Checks how text from a recognised prescription turns into a period and into claim fields, with
 * mixed date notations, absent or impossible dates and labels that are unknown.
 */
import { expect, test } from 'vitest'
import { prescriptionPeriod, readPrescription } from './prescription'

// Month 13 is no month, so that start becomes "". "12개월" has neither a separator nor 까지, so both
// ends stay empty.
test.each([
  ['2024-3-5 ~ 2025-03-04', '2024-03-05', '2025-03-04'],
  ['2024.03.05～2025.03.04', '2024-03-05', '2025-03-04'],
  ['2024년 3월 5일 ∼ 2025년 3월 4일', '2024-03-05', '2025-03-04'],
  ['처방기간: 20240305 ~ 20250304', '2024-03-05', '2025-03-04'],
  ['2024-03-05부터 2025-03-04까지', '2024-03-05', '2025-03-04'],
  ['2025-03-04 까지', '', '2025-03-04'],
  ['2024-13-05 ~', '', ''],
  ['12개월', '', ''],
])('the period "%s"', (text, start, end) => expect(prescriptionPeriod(text)).toEqual({ start, end }))

test('a prescription fills only fields that could be read', () => {
  const field = (name: string, inferText: string) => ({ name, inferText })
  expect(readPrescription([field('상호', '한빛')])).toBeNull()
  // The empty phone number leaves no key at all, while the result "0" gives an explicit false,
  // because its label is present.
  expect(
    readPrescription([
      ...[field(' 성명 ', '김하늘 '), field('상병코드', 'j44.9'), field('전화번호', '')],
      ...[field('주민등록번호', '500101-1234567'), field('동맥혈 가스검사 결과1', 'TRUE')],
      ...[field('산소포화도 검사결과2', '0'), field('산소치료 처방기간', '2024-03-05~2025-03-04')],
    ]),
  ).toEqual({
    name: '김하늘',
    diseaseCode: 'J449',
    residentNumber: '5001011234567',
    startDate: '2024-03-05',
    endDate: '2025-03-04',
    gasItem1: true,
    oxygenItem2: false,
  })
})
