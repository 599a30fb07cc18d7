import type { ClaimOutcome, CrawlResult } from '@bridge/index'
import { reactive } from 'vue'
import { $notify } from '@/core'
import type { HistoryRow } from './history-row'

export const keyOf = ({ id, name, number, claimDate, start, benefit }: HistoryRow): string =>
  id || [name, number, claimDate, start, benefit].join()

/** What is on its way to the insurer again; it goes on when the page is left or loaded anew. */
const underWay = reactive(new Set<string>())
export const isReclaimed = (row: HistoryRow): boolean => underWay.has(keyOf(row))

/**
 * What has gone in again, or may have. The list shows the old state until the next look-up, and nothing should go in twice
 * because of that.
 */
const sent = reactive(new Set<string>())
export const wasReclaimed = (row: HistoryRow): boolean => sent.has(keyOf(row))

export function beginReclaim(key: string): void {
  underWay.add(key)
  sent.add(key)
}

/** Tells how it ended; one that was stopped in time is not told. `place` says which of many it was. */
export function endReclaim(
  key: string,
  result: CrawlResult,
  { name = '', part = '', place = '' } = {},
): ClaimOutcome {
  const { outcome = 'unconfirmed', error = '알 수 없는 오류' } = result
  underWay.delete(key)
  if (outcome !== 'done' && outcome !== 'unconfirmed') sent.delete(key)
  const what = [name, part, '재청구'].filter(Boolean).join(' ')
  if (outcome === 'done') $notify('success', `재청구 제출 완료${place}`, `${what}가 최종제출되었습니다.`)
  else if (outcome === 'unconfirmed') $notify('warning', `재청구 확인 필요${place}`, `${what}: ${error}`)
  else if (outcome !== 'stopped') {
    const text = `${name} 재청구 중 오류가 발생했습니다. (${error})`.trim()
    $notify('error', `재청구 실패${place}`, text)
  }
  return outcome
}
