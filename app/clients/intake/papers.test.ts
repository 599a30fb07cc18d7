/*
 * Compares the papers of typical cases with one string of labels, so a change in the order, the
 * wording or the choice of papers fails a row.
 */
import { expect, test } from 'vitest'
import { assistiveProducts, getDocDefsFor, type IntakeCase } from './papers'

/**
 * Picks the groups by position, so the order of `assistiveProducts` matters here too.
 */
const [, , powered, hearing, , manual] = assistiveProducts
const device = { purchaseType: 'assistive', isNew: true }
/**
 * The papers that follow those of the group in each assistive case, whatever the eligibility.
 */
const sold = '세금계산서, 현금영수증, 보조기기 급여 지급청구서, 보조기기 급여 지급청구 위임장'

// Among the wheelchair and hearing aid rows, `general` gets no photo, `medical` gets the photo,
// and `basic` gets the photo and then the claim form.
test.each<[string, IntakeCase, string]>([
  [
    'new, oxygen, basic livelihood',
    { isNew: true, purchaseType: 'oxygen', eligibility: 'basic' },
    '처방전, 급여대상자 등록신청서, 신분증, 표준계약서, 요양비 지급청구 위임장, 요양비 지급청구서',
  ],
  [
    'known, oxygen, basic livelihood',
    { isNew: false, purchaseType: 'oxygen', eligibility: 'basic' },
    '처방전, 급여대상자 등록신청서, 신분증, 요양비 지급청구서',
  ],
  [
    'new, diabetes supplies, basic livelihood',
    { isNew: true, purchaseType: 'diabetes', eligibility: 'basic', diabetesProduct: 'consumables' },
    '처방전, 급여대상자 등록신청서, 신분증, 거래명세서, 세금계산서, 현금영수증, 요양비 지급청구서',
  ],
  [
    'known, glucose sensors',
    { isNew: false, purchaseType: 'diabetes', eligibility: 'general', diabetesProduct: 'cgm' },
    '처방전, LOT 번호 사진, 거래명세서, 세금계산서, 현금영수증',
  ],
  [
    'powered wheelchair',
    { ...device, eligibility: 'general', assistiveProduct: powered },
    `결정통보서, 바코드 사진, 신분증(복지카드), ${sold}`,
  ],
  [
    'hearing aid, medical aid',
    { ...device, eligibility: 'medical', assistiveProduct: hearing },
    `처방전, 검사 결과지, 검수 확인서, 바코드 사진, 신분증(복지카드), ${sold}, 탑승 사진(착용 사진)`,
  ],
  [
    'manual wheelchair, basic livelihood',
    { ...device, eligibility: 'basic', assistiveProduct: manual },
    '처방전, 바코드 사진, 신분증(복지카드), (MBI 검사결과(욕창예방매트리스의 경우 해당)), ' +
      `(다리맨손근력검사 결과(욕창예방매트리스의 경우 해당)), ${sold}, 탑승 사진(착용 사진), 요양비 지급청구서`,
  ],
  [
    'an unsupported group',
    { ...device, assistiveProduct: '보청기 배터리' },
    `보조기기 처방전, 장애인등록증 / 증명서, 보조기기 급여 신청서, 신분증, (통장 사본), (검수확인서), ${sold}`,
  ],
  ['nothing chosen yet', { isNew: true }, ''],
])('papers: %s', (_, of, papers) => {
  // Optional papers are put in parentheses. Some labels have parentheses of their own, so the MBI
  // entry ends with two.
  const labels = getDocDefsFor(of).map(({ label, required }) => (required ? label : `(${label})`))
  expect(labels.join(', ')).toBe(papers)
})
