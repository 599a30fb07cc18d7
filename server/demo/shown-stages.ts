import { dayText, type Row } from '../engine'
import type { Company } from './company'

/** What the order list shows for the stage of a claim. */
const shownStages: Record<string, string> = {
  청구정보저장: '정보입력중',
  서류준비: '서류준비중',
  청구완료: '청구완료',
}

/** Orders show the stage of one claim: the newest whose period is over, or else the newest. */
export function showClaimStages({ scope }: Company): void {
  const { records } = scope
  const today = dayText()
  const newest = new Map<number, Row>()
  for (const table of ['oxygen_claims', 'diabetes_claims', 'assistance_claims']) {
    for (const claim of records.list(table)) {
      const end = claim.home_end_date ?? claim.mobile_end_date ?? ''
      if (end <= today || !newest.has(claim.order_id)) newest.set(claim.order_id, claim)
    }
  }
  for (const [order_id, { status }] of newest) {
    const isRejected = records.first('claim_rejections', { order_id, resolved: 0 })
    const claim_display_status = isRejected ? '반려' : (shownStages[status] ?? '청구진행중')
    records.change('orders', order_id, { claim_display_status })
  }
}
