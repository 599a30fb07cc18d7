import { UNKNOWN_END } from '@bridge/index'
import { groupBy } from '@/core/group-by'
import type { ClaimKind } from '../kinds'
import { LOOK_FIRST } from '../run/claim-log'

interface ClaimName {
  name: string
  step: string
}

type Message = readonly [title: string, text?: string]
/** Notifications about a run and its claims. */
interface RunMessages {
  /** The board's tab of failures. */
  tab: string
  ended: string
  stopped: string
  done: (claim: ClaimName) => Message
  failed: (claim: ClaimName, reason: string) => Message
}
const DEFAULT: RunMessages = {
  tab: '청구 실패',
  ended: '청구 자동화가 완료되었습니다',
  stopped: '청구 자동화가 중지되었습니다',
  done: ({ name, step }) => [`${name}님의 ${step}이 완료되었습니다`],
  failed: ({ name, step }, reason) =>
    reason.includes(UNKNOWN_END)
      ? [`${name}님의 ${step}: ${UNKNOWN_END}`, reason]
      : [`${name}님의 ${step}이 실패했습니다`],
}
const DIABETES: RunMessages = {
  tab: '실패',
  ended: '당뇨 청구 자동화 완료',
  stopped: '당뇨 청구 자동화 중지됨',
  done: ({ name }) => [`${name} 청구 완료`, '당뇨 청구 등록 완료'],
  failed: ({ name }, reason) => [`${name} 청구 실패`, reason],
}

export const messagesOf = (kind: ClaimKind | undefined): RunMessages =>
  kind === 'diabetes' ? DIABETES : DEFAULT

export const CERTIFICATE_REFUSED = '인증서나 비밀번호가 거절되어 보내지 않았습니다.'

/** What the user should do about claims without success, the most urgent first. */
const ADVICE = {
  look: () =>
    `${UNKNOWN_END}: ${LOOK_FIRST} 접수되었으면 주문서에서 '상태만 올리기'를 누르고, 없으면 다시 청구하세요.`,
  certificate: () =>
    '인증서: 틀린 비밀번호를 반복하면 인증서가 잠깁니다. 관리자와 인증서·비밀번호를 확인한 뒤 다시 청구하세요.',
  correct: (kind: ClaimKind) =>
    `실패: '${messagesOf(kind).tab}' 탭에서 주문서를 열어 사유를 해결한 뒤 다시 청구하세요.`,
  skipped: () => '보내지 않음: 다른 컴퓨터에서 보낸 청구는 그대로 두세요. 그 밖에는 사유를 확인하세요.',
}
export type Advice = keyof typeof ADVICE

interface Missed {
  name: string
  kind: ClaimKind
  status: string
  reason?: string
  advice?: Advice
}

const MAX_LINES = 5
const MAX_NAMES = 20
const listNames = (all: readonly Missed[]) => {
  const names = all.slice(0, MAX_NAMES).map(({ name }) => name)
  return names.join(', ') + (all.length > MAX_NAMES ? ` 외 ${all.length - MAX_NAMES}명` : '')
}

/** Names the claims without success, those with an unknown outcome first, and says what to do about them. */
export function describeMissed(patients: readonly Missed[]): string[] {
  const rank = ({ status, advice }: Missed) => (advice === 'look' ? 0 : status === 'skipped' ? 2 : 1)
  const sorted = patients.toSorted((one, other) => rank(one) - rank(other))
  const byReason = groupBy(sorted, ({ reason = '' }) => reason.split('\n')[0])
  const lines = [...byReason].slice(0, MAX_LINES).map(([reason, all]) => `${listNames(all)}: ${reason}`)
  const rest = [...byReason.values()].slice(MAX_LINES).flat().length
  const given = (Object.keys(ADVICE) as Advice[]).filter((one) =>
    patients.some(({ advice }) => advice === one),
  )
  return [
    ...lines,
    ...(rest ? [`외 ${rest}명`] : []),
    ...given.map((advice) => `▶ ${ADVICE[advice](patients[0].kind)}`),
  ]
}

/** For re-claims, which are named only if the certificate was refused. */
export const describeCertificate = (names: readonly string[]): string =>
  `${names.join(', ')}: ${CERTIFICATE_REFUSED}\n▶ ${ADVICE.certificate()}`
