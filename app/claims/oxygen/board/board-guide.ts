/*
 * Supplies the guide text above the board's list. A chosen stage decides the text; only for the
 * stage 'all' does the recipient flow decide it. The texts mark bold parts with asterisks, which
 * guideOf splits into pieces for display.
 */
import type { RecipientFlow, StageFilter } from './board-rules'

/** Explains the list shown and the next step. Text between asterisks is bold. */
const FLOWS: Record<RecipientFlow, string> = {
  all: '*전체 수급자* 목록입니다. 일반·차상위는 청구 대기 → 청구 완료, 기초는 서류 준비 → 서류 전송 → 청구 완료로 진행이 됩니다.',
  normal:
    '*일반 수급자* 목록입니다. 청구 대기 → 청구 완료로 진행되며, 청구 전 세금계산서와 현금영수증을 모두 발행해 주세요.',
  chasangwi:
    '*차상위 수급자* 목록입니다. 청구 대기 → 청구 완료로 진행되며, 본인부담이 없어 현금영수증은 발행하지 않고 세금계산서만 발행합니다.',
  basic: '*기초수급자* 환자 목록입니다. 기초수급자는 서류준비 → 서류전송 → 청구완료 단계로 진행됩니다.',
}

/**
 * The record type demands a text for each stage filter, so a new one doesn't compile without it.
 * Hints about a further click repeat the order of CYCLES in board-rules.ts and must change
 * together with it.
 */
const STAGES: Record<Exclude<StageFilter, 'all'>, string> = {
  pending:
    '아직 청구가 진행되지 않은 *대기 상태* 의 환자 목록입니다. 청구 자동화를 실행하면 대기 환자부터 순차적으로 처리됩니다.',
  docPrepare: '*서류 준비* 단계의 기초수급자 목록입니다. 서류를 갖춘 뒤 서류전송으로 넘겨 주세요.',
  docSent:
    '*서류 전송* 단계의 기초수급자 목록입니다. 공단 결과를 확인한 뒤 청구완료로 바꿔 주세요. 기초 목록에 섞인 일반 단계 건(환자등록·위임내역등록·청구등록)도 여기에 표시되며, 이 건들은 청구 자동화 대상입니다.',
  completed:
    '청구가 *정상적으로 완료* 된 환자 목록입니다. 청구 결과는 장기요양 정보마당에서 확인하실 수 있습니다.',
  failed:
    '청구 과정에서 *오류가 발생* 한 환자 목록입니다. 아래 실패 목록을 확인하시고, 문제 해결 후 다시 청구를 진행해 주세요.',
  suspended:
    '산소치료가 *중지* 된 환자 목록입니다. 중지 사유를 확인하시고 필요 시 재개 절차를 진행해 주세요. (한번 더 클릭하면 전체 목록으로 돌아갑니다)',
  terminated:
    '산소발생기가 *회수* 되었거나 계약이 *해지* 된 환자 목록입니다. (한번 더 클릭하면 중지 목록을 확인할 수 있습니다)',
  taxInvoiceNo:
    '*세금계산서 미발행* 환자 목록입니다. 청구 전 발행 혹은 첨부를 완료해 주세요. (한번 더 클릭하면 발행 완료 목록을 확인할 수 있습니다)',
  taxInvoiceHas: '*세금계산서 발행 완료* 환자 목록입니다.',
  cashReceiptNo:
    '*현금영수증 미발행* 환자 목록입니다. 청구 전 발행 혹은 첨부를 완료해 주세요. (한번 더 클릭하면 발행 완료 목록을 확인할 수 있습니다)',
  cashReceiptHas: '*현금영수증 발행 완료* 환자 목록입니다.',
}

/** Alternating plain and bold texts. */
export const guideOf = (stage: StageFilter, flow: RecipientFlow): string[] =>
  (stage === 'all' ? FLOWS[flow] : STAGES[stage]).split('*')
