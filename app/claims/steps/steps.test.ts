/*
 * Checks how a stored stage becomes step texts, a next stage and a flow, and then how the guide
 * words the result. The guide cases start from facts, which builds the steps with claimSteps, so
 * an error in the stage tables shows up in both halves. Each table row holds its input together
 * with the exact Korean text expected.
 */
import { expect, test } from 'vitest'
import type { ClaimFinding } from '../checks/consistency'
import { claimGuide, type GuideFacts } from './guide'
import { claimSteps, flowOf, nextStage, storedStage, type ClaimFlow } from './steps'

const C = '완료',
  P = '진행중',
  W = '대기중'
// The columns are flow, stored stage, text of each step and next stage. 완료 is read as 청구완료, which
// finishes all steps and adds the cycle to their texts. The last row has a stage of another flow:
// no step counts as completed, and there is no next stage.
test.each<[ClaimFlow, string | null, string[], string | null]>([
  ['insurer', null, [P, W, W, W], null],
  ['insurer', '청구정보저장', [C, P, W, W], '환자등록'],
  ['insurer', '위임내역등록', [C, C, P, W], '청구등록'],
  ['insurer', '청구등록', [C, C, C, P], '청구완료'],
  ['insurer', '완료', ['5차 완료', '5차 완료', '5차 완료', '5차 완료'], null],
  ['assistance', '청구정보저장', [C, P], '청구등록'],
  ['basic', '서류준비', [C, P, W], '서류전송'],
  ['basic', '환자등록', [P, W, W], null],
])('%s claim at %s', (flow, stage, expected, next) => {
  const steps = claimSteps(flow, { stage, count: 5 })
  expect([steps.map(({ statusText }) => statusText), nextStage(flow, stage ?? '')]).toEqual([expected, next])
})

// The expected flow comes first and the arguments of flowOf follow. The second row shows that the
// patient type 기초 has no effect on a diabetes claim.
test.each<[ClaimFlow, ...Parameters<typeof flowOf>]>([
  ['basic', 'oxygen', '기초', '청구정보저장'],
  ['insurer', 'diabetes', '기초', '청구정보저장'],
  ['basicSale', 'diabetes', null, '서류전송'],
  ['assistance', 'assistance', null, null],
])('the flow is %s for %s of %s at %s', (flow, ...claim) => expect(flowOf(...claim)).toBe(flow))

test('an unknown stage counts as the first one, so that the claim can continue', () => {
  expect(['완료', '서류전송', '보류', '', null].map(storedStage)).toEqual([
    '청구완료',
    '서류전송',
    ...['청구정보저장', '청구정보저장', '청구정보저장'],
  ])
})

/**
 * Describes an insurer claim in its fifth cycle with nothing to warn about. The overrides are
 * spread last and replace whole fields; steps and state are not derived again from them.
 */
const facts = (stage: string | null, more: Partial<GuideFacts> = {}): GuideFacts => ({
  steps: claimSteps('insurer', { stage, count: 5 }),
  state: { stage, count: 5 },
  isRunning: false,
  rejects: [],
  documents: [],
  missingFields: [],
  findings: [],
  ...more,
})
const UNCLAIMED: ClaimFinding = {
  text: '연속혈당전극 청구가 없습니다: 리브레 2개',
  rejectCategory: null,
  isUnclaimed: true,
}
/**
 * Leaves out isUnclaimed, so the guide treats the result as an inconsistency and not as goods
 * without a claim.
 */
const finding = (text: string, rejectCategory: '기간오류' | null = null) => ({ text, rejectCategory })

// The columns are case, facts, title, badge and lines. In the rejection case the inconsistency of
// the rejected category moves ahead of the attachments, while the other warnings keep their order.
// In the running and unknown cases the empty field 성명 is not mentioned, because the guide returns
// before it collects warnings.
test.each<[string, GuideFacts, string, string | null, string[]]>([
  [
    'nothing entered',
    facts(null),
    '청구 정보 입력 차례입니다',
    null,
    ['처방전·검사결과 등 청구 정보를 입력하세요.'],
  ],
  [
    'documents are missing',
    facts('환자등록'),
    '위임내역등록 차례입니다',
    '확인 필요 2건',
    [
      '요양비 지급청구 위임장·신분증을 체크하세요.',
      '체크한 서류가 없습니다 — 이대로 진행하면 서류 없이 등록됩니다.',
      '필수 서류 유형 2건 미충족 · 위임장(없음) · 신분증(없음)',
    ],
  ],
  [
    'a warning resembles an earlier rejection',
    facts('청구등록', {
      rejects: [{ category: '기간오류' }, { category: '기타' }],
      documents: [
        { name: '처방전', selected: true },
        { name: '계약서', selected: true },
        { name: '위임장', selected: true },
      ],
      missingFields: ['성명', '상병코드', '접수구분', '주민등록번호'],
      findings: [finding('산소번호'), UNCLAIMED, finding('늦습니다', '기간오류')],
    }),
    '청구 등록 차례입니다',
    '확인 필요 9건',
    [
      '공단에 제출할 서류를 체크한 뒤 진행하세요.',
      '지난 반려(기간오류) 외 1건: 사유 미기록 — 보완 후 진행하세요.',
      '지난 반려와 같은 유형 — 값이 어긋난 항목 2건 · 늦습니다 외 1건',
      '첨부 예정 3건 · 처방전, 계약서 외 1건',
      '비어 있는 청구 정보 4건 · 성명, 상병코드, 접수구분 외 1건',
      UNCLAIMED.text,
    ],
  ],
  [
    'the step is running',
    facts('청구등록', { isRunning: true, missingFields: ['성명'] }),
    '청구 등록 진행 중',
    '진행 중',
    ['크롬 창에서 공단 화면을 확인하세요. 창을 닫으면 잠시 후 중단됩니다.'],
  ],
  [
    'the outcome of an earlier attempt is unknown',
    facts('청구등록', { sent: 'unknown', missingFields: ['성명'] }),
    '접수 여부를 확인하세요',
    '확인 필요',
    ['접수 여부 모름 — 공단 청구내역에서 확인하기 전에는 다시 청구하지 마세요.'],
  ],
  [
    'goods without a claim remain',
    facts('청구완료', { findings: [finding('산소번호'), UNCLAIMED] }),
    '5차 청구 완료',
    '확인 필요 1건',
    ['모든 단계가 끝났습니다.', UNCLAIMED.text],
  ],
  ['all steps are done', facts('청구완료'), '5차 청구 완료', '완료', ['모든 단계가 끝났습니다.']],
])('the guide when %s', (_, known, title, badge, lines) => {
  const guide = claimGuide(known)
  // Only the texts of the lines are compared; the tone and the warn flags are not.
  expect([guide.title, guide.badge, guide.lines.map(({ text }) => text)]).toEqual([title, badge, lines])
})
