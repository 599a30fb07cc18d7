/*
 * Chooses the calendar colour of a claim event from the state of its row and the kind of event.
 */
import type { ToneName } from '@/shell/theme/tones'
import type { ClaimEvent } from './claim-events'

/** Colours of the calendar. Returned and suspended take precedence. */
export const EVENT_TONES = {
  oxygen: 'blue',
  basic: 'violet',
  expired: 'red',
  returned: 'slate',
  suspended: 'pink',
} as const satisfies Record<string, ToneName>

export function toneOfEvent({ type, row }: ClaimEvent): ToneName {
  if (row.isReturned) return EVENT_TONES.returned
  if (row.isSuspended) return EVENT_TONES.suspended
  // An expiry outranks the patient type, so a '기초' row that expires is red, not violet.
  if (type === 'expired') return EVENT_TONES.expired
  return row.patientType === '기초' ? EVENT_TONES.basic : EVENT_TONES.oxygen
}
