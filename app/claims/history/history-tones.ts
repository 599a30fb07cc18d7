/*
 * Picks a badge colour by substring, so '1차 지급의뢰' still turns blue; the first matching test wins
 * and unrecognised text becomes slate.
 */
import type { ToneName } from '@/shell/theme/tones'

export function statusTone(status: string): ToneName {
  if (/지급처리|승인/.test(status)) return 'green'
  if (/반려|지급불가|급여제한/.test(status)) return 'red'
  return status.includes('지급의뢰') ? 'blue' : 'slate'
}

export function benefitTone(benefit: string): ToneName {
  if (benefit.includes('산소')) return 'blue'
  return /당뇨|연속혈당/.test(benefit) ? 'violet' : 'slate'
}
