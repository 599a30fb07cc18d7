/*
 * Works out from the answers so far which steps a consultation has and which texts stand above
 * each one. Both functions depend on their arguments alone, so a changed answer can add, drop or
 * replace steps on the next call. The position of a step can shift that way, while its id stays
 * the same.
 */
import { choiceOf, purchaseTypes } from './choices'
import type { IntakeCase } from './papers'

/**
 * The names don't give the order; `stepList` does, and it puts `step1e` before `step1n`.
 */
export type StepId =
  'step1' | 'step1x' | 'step1e' | 'step1n' | 'step2' | 'step3' | 'step3a' | 'step4' | 'step5'

const LABELS: Record<StepId, string> = {
  step1: '등록',
  /** Placeholder until the first question is answered. */
  step1x: '정보',
  step1e: '검색',
  step1n: '정보',
  step2: '항목',
  step3: '자격',
  step3a: '품목',
  step4: '서류',
  step5: '완료',
}

/**
 * Oxygen has no product to choose, so its list goes from the eligibility straight to the
 * documents.
 */
const hasProducts = ({ purchaseType }: IntakeCase) =>
  purchaseType === 'assistive' || purchaseType === 'diabetes'

/** The steps of a consultation, as far as the answers decide them. */
export function stepList(of: IntakeCase): { id: StepId; label: string }[] {
  // The strict comparisons keep "not answered" apart from false. Without an answer the list has
  // six steps; a known client with a diabetes purchase has eight, with the search and the product
  // step added.
  const customer: StepId[] =
    of.isNew === true ? ['step1n'] : of.isNew === false ? ['step1e', 'step1n'] : ['step1x']
  const ids: StepId[] = [
    'step1',
    ...customer,
    'step2',
    'step3',
    ...(hasProducts(of) ? (['step3a'] as const) : []),
    'step4',
    'step5',
  ]
  return ids.map((id) => ({ id, label: LABELS[id] }))
}

interface Head {
  title: string
  question: string
  help: string
}

/** The texts above a step. The last step has none. */
export function headOf(step: StepId, { isNew, purchaseType }: IntakeCase): Head | undefined {
  const isDiabetes = purchaseType === 'diabetes'
  const heads: Partial<Record<StepId, Head>> = {
    step1: {
      title: '환자 등록',
      question: '처음 오신 손님인가요?',
      help: '기존에 등록된 분이면 정보를 불러오고, 처음이면 간단히 등록부터 도와드릴게요.',
    },
    step1n: isNew
      ? {
          title: '신규 등록',
          question: '기본 정보를 입력해 주세요',
          help: '이름과 연락처만 있으면 시작할 수 있어요. 나머지는 나중에 채워도 됩니다.',
        }
      : {
          title: '환자 정보',
          question: '환자 정보를 확인해 주세요',
          help: '검색된 정보가 자동 입력되었어요. 수정이 필요하면 직접 고칠 수 있습니다.',
        },
    step1e: {
      title: '기존 손님',
      question: '어떤 분이신가요?',
      help: '이름이나 연락처로 검색해 등록된 손님을 선택하세요.',
    },
    step2: {
      title: '구입 항목',
      question: '어떤 것을 보러 오셨나요?',
      help: '한 가지를 선택하면 항목에 맞는 필요 서류를 안내해 드려요.',
    },
    step3: {
      title: '수급 자격',
      question: '어떤 자격에 해당하시나요?',
      help: '본인부담금과 청구 방식이 달라져요. 모르면 일반으로 두고 나중에 확인할 수 있어요.',
    },
    step3a: {
      title: isDiabetes ? '당뇨 품목' : '보장구 품목',
      question: isDiabetes ? '어떤 당뇨 품목을 구입하시나요?' : '어떤 보장구를 구입하시나요?',
      help: '해당하는 품목을 선택해 주세요.',
    },
    step4: {
      title: `${choiceOf(purchaseTypes, purchaseType).label} 서류`,
      question: '필요한 서류, 지금 가지고 계신가요?',
      help: "준비된 서류는 '준비완료'로 표시하세요. 미비한 서류는 마지막에 안내문으로 정리됩니다.",
    },
  }
  // `step1x` has no entry either, so it gives undefined like the last step.
  return heads[step]
}
