import type { ListedOxygenClaim } from '@bridge/server'
import { birthDateFromResidentNumber, joinAddress, shortAddress } from '@/core'
import { dayOf } from '@/core/text/days'
import { formatNameWithTag } from '@/core/order/name-tag'
import { claimOfRow, type OxygenClaimForm } from '../record'
import { sidesOf } from '../sides'

/** A claim with data of its order, as listed on boards, calendar and groups. */
export interface OxygenPatientRow extends OxygenClaimForm {
  /** `num` of the claim's record. */
  id: number
  /** 0: the claim has no order. */
  orderId: number
  /** The name with a tag that distinguishes namesakes. */
  displayName: string
  /** "1950.03.07" or "". */
  birthDate: string
  address: string
  addressShort: string
  orderOxygenStart: string
  orderOxygenEnd: string
  /** "" unless the device was returned or the contract has ended. */
  returnDate: string
  isReturned: boolean
  returnReason: string
  isSuspended: boolean
  suspensionActionDate: string
  suspensionReason: string
  suspensionCategory: string
  /** The patient type in the client record. */
  recipientSubType: string
  /** Time of completion. */
  lastProcessedDate: string
  /** The original record, needed for tasks of the insurer's portal. */
  record: ListedOxygenClaim
}

export function patientRow(record: ListedOxygenClaim): OxygenPatientRow {
  const claim = claimOfRow(record)
  const isSuspended = record.suspension_action === '중지'
  // Spreading the claim into a new object takes ten times as long.
  return Object.assign(claim, {
    id: record.num,
    orderId: Number(record.order_id) || 0,
    displayName: formatNameWithTag(claim.name, record.order_name_tag),
    birthDate: birthDateFromResidentNumber(claim.residentNumber),
    address: joinAddress(record.order_address, record.order_address_detail),
    addressShort: shortAddress(record.order_address),
    orderOxygenStart: dayOf(record.order_oxygen_start),
    orderOxygenEnd: dayOf(record.order_oxygen_end),
    returnDate: dayOf(record.return_date),
    isReturned: Boolean(record.is_returned),
    returnReason: record.return_reason ?? '',
    isSuspended,
    suspensionActionDate: dayOf(record.suspension_action_date),
    suspensionReason: record.suspension_reason ?? '',
    suspensionCategory: record.suspension_category ?? '',
    recipientSubType: record.recipient_sub_type ?? '',
    lastProcessedDate: record.claim_completed_at ?? record.updated_at ?? '',
    record,
  })
}

/** "3차", or "3차 / 5차" for both devices; "-" if empty. */
export function getClaimCountText({ receiptType, homeCount, mobileCount }: OxygenPatientRow): string {
  const sides = sidesOf(receiptType)
  const counts = { home: homeCount || '-', mobile: mobileCount || '-' }
  return sides.length ? sides.map((side) => counts[side]).join(' / ') : homeCount || mobileCount || '-'
}

export const getClaimStatusText = (stage: string): string =>
  stage === '청구완료' ? '✓ 청구완료' : stage || '미등록'
