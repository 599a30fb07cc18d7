import { dayText, plainDay, refuse, timeText, type Call, type Route, type Row } from '../engine'
import { clientOf, findClient, orderKind } from '../effects'
import { changeClient } from '../clients/client'
import { firstStage } from './oxygen'

type ClaimKind = 'oxygen' | 'diabetes' | 'assistance'

const claimTables: Record<ClaimKind, string> = {
  oxygen: 'oxygen_claims',
  diabetes: 'diabetes_claims',
  assistance: 'assistance_claims',
}

const DONE = '청구완료'

const IN_PROGRESS = '청구진행중'

/**
 * Changes the stage of a claim. When all claims of an order are complete, the order shows it, and the reply contains
 * the order for other screens. Reopening a claim changes the order back. A complete claim resolves earlier rejections.
 */
function changeStage(
  call: Call,
  kind: ClaimKind,
  claim: Row,
  status: string,
  completed?: string | null,
): Row {
  const { records } = call
  const isDone = status === DONE
  const table = claimTables[kind]
  records.change(table, claim.num, {
    status,
    claim_completed_at: isDone ? timeText() : null,
    claim_completed_date: completed,
  })
  const siblings = records.list(table, { order_id: claim.order_id ?? null })
  const allCompleted = isDone && siblings.every((row) => row.status === DONE)
  const order = records.get('orders', claim.order_id)
  if (order && isDone) {
    if (allCompleted) records.change('orders', order.num, { claim_display_status: DONE })
    for (const { num } of records.list('claim_rejections', { order_id: order.num, resolved: 0 }))
      records.change('claim_rejections', num, { resolved: 1 })
  }
  const isTakenBack = !isDone && claim.status === DONE
  if (order && isTakenBack && order.claim_display_status === DONE)
    records.change('orders', order.num, { claim_display_status: IN_PROGRESS })
  return { allCompleted, updatedOrderIds: order && allCompleted ? [order.num] : [] }
}

const setStage =
  (kind: ClaimKind) =>
  (call: Call): Row => {
    const { num, status, claim_completed_date: date } = call.input
    const claim = call.records.get(claimTables[kind], num) ?? refuse(404, '청구 정보를 찾을 수 없습니다.')
    if (!String(status ?? '').trim()) refuse(400, '청구 단계를 선택해주세요.')
    // Some screens send no date for an assistive device, but the claim calendar needs one.
    const isUndated = kind === 'assistance' && date === undefined && !claim.claim_completed_date
    const completed =
      isUndated && status === DONE ? dayText() : date === undefined ? undefined : plainDay(date)
    return {
      message: '청구 단계가 변경되었습니다.',
      data: changeStage(call, kind, claim, status, completed),
    }
  }

const stages = ['청구정보저장', '환자등록', '위임내역등록', '청구등록', DONE]

/** The stage after a step that is done on the insurer's site. */
const nextStages: Row = { 위임내역등록: '청구등록', 청구등록: DONE }

/** Sets the next stage after a step of the automation. The order shows a registered claim at once. */
function confirmStep(call: Call): Row {
  const { order_id, claim_data_id, claim_type, step } = call.input
  const kind: ClaimKind = claim_type in claimTables ? claim_type : 'oxygen'
  const claim = call.records.get(claimTables[kind], claim_data_id)
  if (!claim) refuse(404, '청구 정보를 찾을 수 없습니다.')
  const next: string = nextStages[step] ?? refuse(400, '알 수 없는 청구 단계입니다.')
  // A request that is repeated after a lost response must not move the claim back.
  const isAhead = stages.indexOf(claim.status) > stages.indexOf(next)
  const answer = isAhead ? {} : changeStage(call, kind, claim, next, next === DONE ? dayText() : undefined)
  // The request may contain the number of a return, so the claim's own order comes first.
  const order = call.records.get('orders', claim.order_id ?? order_id)
  if (next === DONE && order) call.records.change('orders', order.num, { claim_display_status: DONE })
  return { message: '청구 단계가 변경되었습니다.', data: answer }
}

/** Basic recipients have other stages, so a claim that changes from or to them restarts. */
const stageFor = (claim: Row, patientType: unknown) =>
  (claim.patient_type === '기초') === (patientType === '기초') ? claim.status : firstStage(patientType)

const UNCLEAR_CLIENT =
  '이름만 같은 고객이 있어 같은 사람인지 알 수 없습니다. 주문서와 고객 정보에 주민번호나 연락처를 함께 채워주세요.'

/** Changes the eligibility of the client and of open oxygen claims. */
function setEligibility({ records, input }: Call): Row {
  const { patient_type, sub_type_changed_date } = input
  const order = records.get('orders', input.order_id) ?? refuse(404, '주문을 찾을 수 없습니다.')
  if (!String(patient_type ?? '').trim()) refuse(400, '환자 유형을 선택해주세요.')
  const client = clientOf(records, order)
  if (!client) {
    const isPossible = findClient(records, order).unclear.length > 0
    refuse(404, isPossible ? UNCLEAR_CLIENT : '등록된 고객이 아닙니다.')
  }
  changeClient(records, client.id, { sub_type: patient_type })
  if (orderKind(order) === 'oxygen') {
    for (const claim of records.list('oxygen_claims', { order_id: order.num, status: { not: DONE } })) {
      const status = stageFor(claim, patient_type)
      records.change('oxygen_claims', claim.num, { patient_type, sub_type_changed_date, status })
    }
  }
  return { message: '자격유형이 변경되었습니다.' }
}

export const stageRoutes: Route[] = [
  { on: 'PUT /oxygenClaimStatus/:num', run: setStage('oxygen') },
  { on: 'PUT /diabetesClaimStatus/:num', run: setStage('diabetes') },
  { on: 'PUT /assistanceClaimStatus/:num', run: setStage('assistance') },
  { on: 'POST /claimCrawlResult', run: confirmStep },
  { on: 'PUT /recipientPatientType/:orderId', run: setEligibility },
]
