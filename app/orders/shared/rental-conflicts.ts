import { escapeHtml } from '@/core'

const RENTED = /산소발생기\(([^)]*)\)는 이미 (.*?)님이 대여 중입니다\.(?:\s*\(대여기간: ([^)]*)\))?/g

/** HTML list of the concentrators that a refusal reports as rented to others; null if it contains none. */
export function formatOxygenRentalConflicts(message: unknown): string | null {
  const devices = new Map<string, string>()
  for (const [, device, holder, period] of String(message ?? '').matchAll(RENTED)) {
    if (devices.has(device)) continue
    const until = period ? `<br><small>대여기간 ${escapeHtml(period)}</small>` : ''
    devices.set(device, `<li><b>${escapeHtml(device)}</b> · ${escapeHtml(holder)}님${until}</li>`)
  }
  if (!devices.size) return null
  return (
    `<p>아래 산소발생기 ${devices.size}대가 이미 다른 대여에 연결되어 있습니다.</p>` +
    `<ul>${[...devices.values()].join('')}</ul>` +
    '<p><small>이전 대여를 회수 처리한 뒤 다시 저장하세요.</small></p>'
  )
}
