import type { DeviceHandoverEntry, MigrationSaveStats } from '@bridge/server'

/** Why the previous renter's order was not collected automatically. */
const DEVICE_RETURN_SKIP_REASONS: Readonly<Record<string, string>> = {
  overlap: '두 사람의 사용기간이 겹칩니다',
  sibling_device_active: '이전 대여자가 같은 주문서의 다른 기기를 아직 쓰고 있습니다',
  holder_order_missing: '이전 대여자의 주문서를 찾지 못했습니다',
  no_product: '이전 주문서에 이 기기의 품목 줄이 없습니다',
  disabled: '자동 회수를 하지 않는 경로입니다',
  past_renter_partial:
    '이 기기는 이미 다른 사람에게 넘어갔지만, 같은 주문서의 다른 기기는 아직 쓰고 있습니다',
}

const listOf = (value: unknown) => (Array.isArray(value) ? (value as DeviceHandoverEntry[]) : [])
const number = (value: unknown) => Number(value) || 0

export const deviceHandoverEntries = (stats?: MigrationSaveStats | null): DeviceHandoverEntry[] => [
  ...listOf(stats?.deviceReassigned),
  ...listOf(stats?.pastRenterReview),
]

/** How the import changed devices and renters, one line for each count. */
export function deviceStatsText(stats?: MigrationSaveStats | null): string {
  if (!stats) return ''
  const { deviceReassigned, deviceRefreshError } = stats
  const moved = Array.isArray(deviceReassigned) ? deviceReassigned.length : number(deviceReassigned)
  const counted = (count: unknown, words: (count: number) => string) =>
    number(count) > 0 ? words(number(count)) : ''
  return [
    counted(stats.deviceUpdated, (count) => `기기 대여자 갱신: ${count}대`),
    counted(stats.deviceAssigned, (count) => `그중 최초 배정: ${count}대`),
    counted(moved, (count) => `대여자 변경: ${count}대 (자동 회수 ${number(stats.autoReturned)}건)`),
    counted(stats.pastRenterReturned, (count) => `과거 대여자 주문서 회수: ${count}건`),
    counted(stats.deviceOverlaps, (count) => `사용기간 겹침(확인 필요): ${count}대`),
    deviceRefreshError ? `기기 재계산 실패: ${deviceRefreshError}` : '',
  ]
    .filter(Boolean)
    .join('\n')
}

export interface DeviceReviewRow {
  oxyNumber: string
  fromName: string
  fromOrderId: number | string | null
  toName: string
  reason: string
}
/** Devices whose previous renter's order the staff must check. */
export const deviceReviewRows = (entries: readonly (DeviceHandoverEntry | null)[]): DeviceReviewRow[] =>
  entries
    .filter((entry) => entry !== null)
    .filter(
      ({ autoReturned, returnSkippedReason }) => !autoReturned && returnSkippedReason !== 'already_returned',
    )
    .map(({ oxyNumber, fromName, fromOrderId, toName, returnSkippedReason }) => ({
      oxyNumber: oxyNumber ?? '',
      fromName: fromName || '(이름 없음)',
      fromOrderId: fromOrderId ?? null,
      toName: toName || '(이름 없음)',
      reason: DEVICE_RETURN_SKIP_REASONS[returnSkippedReason ?? ''] ?? '자동 회수를 하지 못했습니다',
    }))

export const deviceReviewText = (rows: readonly DeviceReviewRow[]): string =>
  rows
    .map(({ oxyNumber, fromName, fromOrderId, toName, reason }) => {
      const order = fromOrderId ? ` (주문서 ${fromOrderId})` : ''
      return `${oxyNumber}: ${fromName}${order} → ${toName} — ${reason}`
    })
    .join('\n')
