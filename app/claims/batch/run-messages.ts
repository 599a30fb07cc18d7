import type { ClaimKind } from '../kinds'

interface ClaimName {
  name: string
  step: string
}

type Message = readonly [title: string, text?: string]
/** Notifications about a run and its claims. */
interface RunMessages {
  ended: string
  stopped: string
  done: (claim: ClaimName) => Message
  failed: (claim: ClaimName, reason: string) => Message
}
const DEFAULT: RunMessages = {
  ended: '청구 자동화가 완료되었습니다',
  stopped: '청구 자동화가 중지되었습니다',
  done: ({ name, step }) => [`${name}님의 ${step}이 완료되었습니다`],
  failed: ({ name, step }) => [`${name}님의 ${step}이 실패했습니다`],
}
const DIABETES: RunMessages = {
  ended: '당뇨 청구 자동화 완료',
  stopped: '당뇨 청구 자동화 중지됨',
  done: ({ name }) => [`${name} 청구 완료`, '당뇨 청구 등록 완료'],
  failed: ({ name }, reason) => [`${name} 청구 실패`, reason],
}

export const messagesOf = (kind: ClaimKind | undefined): RunMessages =>
  kind === 'diabetes' ? DIABETES : DEFAULT
