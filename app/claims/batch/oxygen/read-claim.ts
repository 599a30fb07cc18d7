import type { OxygenClaim } from '@bridge/server'
import { ask } from '@/core'
import { dayOf } from '@/core/text/days'
import { readOrders } from '@/core/order/read-orders'
import type { OxygenPatientRow } from '../../oxygen/board/patient-row'
import { patientRow } from '../../oxygen/board/patient-row'
import { readOrderClaims } from '../../oxygen/order-claims'
import { sidesOf } from '../../oxygen/sides'
import type { ClaimContent } from '../../run/claim-run'
import { clientInfoOf, type ClaimRunStep } from '../../run/claim-task'
import type { BatchClaim } from '../claim-batch'
import { whyBlocked } from '../run-check'
import { certificateOf, type Certificate } from './check'
import { isAutomationTarget, isClaimedOnPaper } from './targets'

/** Reads the claim again: it may have changed in the hours between the choice and its turn. */
export async function readClaim(
  listed: OxygenPatientRow,
  step: ClaimRunStep,
  company: Certificate,
  hasDashes: boolean,
): ReturnType<BatchClaim['read']> {
  const { orderId } = listed
  if (!orderId) return '주문서가 없는 청구라 보내지 않았습니다.'
  const [{ records, facts }, orders, suspensions] = await Promise.all([
    readOrderClaims(orderId),
    readOrders([orderId]),
    ask('GET /oxygenSuspension/:orderId', { orderId }, { silent: true }),
  ])
  const claim = records.find(({ num }) => num === listed.id)
  if (!claim) return '청구 이력이 삭제되어 보내지 않았습니다.'
  const { collectedOn, returnedOn } = facts
  const sides = sidesOf(claim.receipt_type ?? '')
  const isBack = collectedOn || (sides.length > 0 && sides.every((side) => returnedOn[side]))
  const row = patientRow({
    ...listed.record,
    ...claim,
    is_returned: isBack ? 1 : 0,
    suspension_action: suspensions.data[0]?.action ?? null,
  })
  if (row.status !== step) return `청구 단계가 '${row.status || '미등록'}'(으)로 바뀌어 보내지 않았습니다.`
  if (isClaimedOnPaper(row)) return '기초수급자로 바뀌어 보내지 않았습니다.'
  if (!isAutomationTarget(row))
    return row.isSuspended ? '산소치료가 중지되어 보내지 않았습니다.' : '기기가 회수되어 보내지 않았습니다.'
  const order = orders.get(orderId)?.order
  if (!order) return '주문서가 삭제되어 보내지 않았습니다.'
  const blocked = whyBlocked('oxygen', step, claim, { order, returnedOn })
  if (blocked) return blocked
  const info = infoOf(row, claim, step)
  const certificate = certificateOf(row, company)
  return { products: [], info: hasDashes ? withDashes(info) : info, certificate }
}

/** "20261226" → "2026-12-26" in all date fields. */
const withDashes = (info: ClaimContent['info']): ClaimContent['info'] =>
  Object.fromEntries(
    Object.entries(info).map(([name, value]) => [name, /date\d?$/i.test(name) ? dayOf(value) : value]),
  ) as ClaimContent['info']

/** The board does not know the order's devices, so those of the claim's record are used. */
function infoOf(row: OxygenPatientRow, claim: OxygenClaim, step: ClaimRunStep): ClaimContent['info'] {
  const order = {
    id: row.orderId,
    oxygenType: '',
    diabetesStart: '',
    products: [],
    oxygenStart: row.orderOxygenStart,
    oxygenEnd: row.orderOxygenEnd,
    rentalStart: row.startDate || row.orderOxygenStart,
  }
  const counted = {
    ...claim,
    home_count: claim.home_count || '1차',
    mobile_count: claim.mobile_count || '1차',
  }
  // For a delegation, the portal's scripts need the fields of a claim too.
  return {
    ...clientInfoOf('oxygen', '청구등록', counted, order),
    ...(step === '위임내역등록' && clientInfoOf('oxygen', step, counted, order)),
  }
}
