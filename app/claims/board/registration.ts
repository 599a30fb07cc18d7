import { failureReason, mayBeCarriedOut } from '@/core'

const UNSURE =
  '서버의 응답을 받지 못해 등록되었는지 알 수 없습니다.\n등록 품목을 확인한 뒤 빠진 품목만 다시 등록해 주세요.'

/** Why the insurer's products did not become the company's own, or that nobody knows. */
export const registrationFault = (error: unknown): string =>
  mayBeCarriedOut(error) ? UNSURE : failureReason(error, '품목 등록 중 오류가 발생했습니다.')
