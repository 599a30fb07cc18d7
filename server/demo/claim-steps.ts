import { ask, type Company } from './company'
import { dayAfter, workday } from './days'
import type { Row } from '../engine'

/** Reasons for which the insurer rejects claims. */
export const rejections = [
  ['서류미비', '처방전의 발행일이 보이지 않습니다. 다시 스캔하여 제출해주세요.'],
  ['기간오류', '사용기간이 처방기간과 맞지 않습니다.'],
  ['차수오류', '이미 지급된 차수입니다. 청구차수를 확인해주세요.'],
  ['금액오류', '세금계산서 금액이 청구금액과 다릅니다.'],
  ['자격오류', '청구 기간 중 자격이 변동되었습니다.'],
]

/** Errors of the automation. */
export const automationErrors = [
  '공단 화면이 응답하지 않았습니다. (30초 초과)',
  '처방전 첨부파일을 찾을 수 없습니다.',
  '공동인증서 로그인에 실패했습니다.',
  '이미 접수된 청구입니다. 공단 화면에서 확인해주세요.',
]

type Kind = 'diabetes' | 'assistance'

/**
 * Schedules the stages of a claim, each some days after the purchase. One in ten claims fails in the automation or is
 * rejected, and is completed a week later.
 */
export function scheduleStages(
  company: Company,
  kind: Kind,
  claim: Row,
  stages: [days: number, stage: string][],
): void {
  const { scope, random, timeline } = company
  const { num, order_id: orderId, purchase_date, name: patientName } = claim
  const isLate = random.isTrue(0.1)
  for (const [days, status] of stages) {
    const isDone = status === '청구완료'
    const day = dayAfter(purchase_date, days + (isDone && isLate ? 8 : 0))
    timeline.schedule(`${day} 10:40:00`, () => {
      if (!scope.records.get('orders', orderId) || scope.records.get('orders', orderId)!.is_canceled) return
      const claimCompletedDate = isDone ? day : null
      ask(company, `PUT /${kind}ClaimStatus/:num`, { num, status, claimCompletedDate })
    })
    if (!isDone || !isLate) continue
    timeline.schedule(`${workday(dayAfter(purchase_date, days - 2))} 15:20:00`, () => {
      if (random.isTrue(0.5)) {
        const [rejectCategory, rejectReason] = random.pick(rejections)
        ask(company, 'POST /claimReject', {
          orderId,
          claimType: kind,
          claimDataId: num,
          rejectCategory,
          rejectReason,
        })
      } else {
        ask(company, 'POST /automationFailure', {
          patientId: orderId,
          patientName,
          orderId,
          claimType: kind,
          failureStep: '청구등록',
          ...failureFields(claim, random.pick(automationErrors)),
        })
      }
    })
  }
}

/** Fields that the automation sends for a failed step. */
export const failureFields = (claim: Row, reason: string): Row => ({
  failureReason: reason,
  errorDetails: {
    claimId: String(claim.num),
    certificateName: '한빛메디케어',
    residentNumber: claim.number,
    type: 'crawling_error',
    message: reason,
    duration: '31.4',
  },
})
