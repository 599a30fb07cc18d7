import type { ClaimKind } from '../kinds'

interface Whose {
  name: string
  step: string
}

/** How a run and its claims are told of: title, text. */
const USUAL = {
  ended: '청구 자동화가 완료되었습니다',
  stopped: '청구 자동화가 중지되었습니다',
  done: ({ name, step }: Whose) => [`${name}님의 ${step}이 완료되었습니다`, ''] as const,
  failed: ({ name, step }: Whose, _reason: string) => [`${name}님의 ${step}이 실패했습니다`, ''] as const,
}
const DIABETES: typeof USUAL = {
  ended: '당뇨 청구 자동화 완료',
  stopped: '당뇨 청구 자동화 중지됨',
  done: ({ name }) => [`${name} 청구 완료`, '당뇨 청구 등록 완료'],
  failed: ({ name }, reason) => [`${name} 청구 실패`, reason],
}

export const wordsOf = (kind: ClaimKind | undefined) => (kind === 'diabetes' ? DIABETES : USUAL)
