import { hasDocuments } from '../claims/issued-documents'
import { without, type Records, type Row } from '../engine'

/** Stages before a claim is sent, in which it can still change. */
const openStages = ['청구정보저장', '환자등록', '서류준비']

/** The insurer is processing the claim, so it must not change. */
export const isInProgress = ({ status }: Row) => !openStages.includes(status) && status !== '청구완료'

/** Empty values for the fields of one device in a claim for both. */
function emptyFields(claim: Row, side: 'home' | 'mobile'): Row {
  const names = Object.keys(claim).filter((name) => name.startsWith(`${side}_`) || name === `renewal_${side}`)
  return Object.fromEntries(names.map((name) => [name, name.startsWith('renewal') ? 0 : null]))
}

/**
 * Moves claims for the portable device to its new order. A claim for both devices is split in two, unless it is
 * complete, in progress, or has documents.
 */
export function splitClaims(
  records: Records,
  from: number,
  to: number,
): { narrowed: number; pending: number } {
  const counts = { narrowed: 0, pending: 0 }
  for (const claim of records.list('oxygen_claims', { order_id: from })) {
    if (claim.receipt_type === '휴대용') records.change('oxygen_claims', claim.num, { order_id: to })
    if (claim.receipt_type !== '동시접수' || claim.status === '청구완료') continue
    if (isInProgress(claim) || hasDocuments(claim)) {
      counts.pending++
      continue
    }
    const portable = records.add('oxygen_claims', {
      ...without(claim, 'num', 'created_at', 'updated_at'),
      ...emptyFields(claim, 'home'),
      order_id: to,
      receipt_type: '휴대용',
    })
    records.change('oxygen_claims', claim.num, { ...emptyFields(claim, 'mobile'), receipt_type: '가정용' })
    for (const group of records.list('claim_groups', { oxygen_data_id: claim.num })) {
      records.add('claim_groups', { ...without(group, 'group_id'), oxygen_data_id: portable.num })
    }
    counts.narrowed++
  }
  return counts
}

const periods = ['home_start_date', 'home_end_date', 'mobile_start_date', 'mobile_end_date']

const isSameClaim = (one: Row, other: Row) =>
  ['receipt_type', ...periods].every((name) => (one[name] ?? '') === (other[name] ?? '')) &&
  periods.some((name) => one[name]) &&
  ['home_oxygen_number', 'mobile_oxygen_number'].every(
    (name) => !one[name] || !other[name] || one[name] === other[name],
  )

const overlap = (one: Row, other: Row) =>
  ['home', 'mobile'].some((side) => {
    const [start, end] = [`${side}_start_date`, `${side}_end_date`]
    return (
      one[start] && other[start] && one[start] <= (other[end] ?? '9') && other[start] <= (one[end] ?? '9')
    )
  })

/**
 * Removes duplicates before orders are merged: of two claims for the same devices and days, the one at the earlier stage.
 * Claims that were sent or have documents always stay.
 */
export function mergeClaims(
  records: Records,
  target: number,
  source: number,
): { removed: number; overlaps: number } {
  const counts = { removed: 0, overlaps: 0 }
  const progress = (claim: Row) =>
    hasDocuments(claim) || !openStages.includes(claim.status)
      ? openStages.length
      : openStages.indexOf(claim.status)
  for (const claim of records.list('oxygen_claims', { order_id: source })) {
    const there = records.list('oxygen_claims', { order_id: target })
    const double = there.find((other) => isSameClaim(claim, other))
    const lesser = double && progress(claim) > progress(double) ? double : claim
    if (double && progress(lesser) < openStages.length) {
      records.remove('claim_groups', { oxygen_data_id: lesser.num })
      records.remove('oxygen_claims', { num: lesser.num })
      counts.removed++
    } else if (there.some((other) => overlap(claim, other))) counts.overlaps++
  }
  return counts
}
