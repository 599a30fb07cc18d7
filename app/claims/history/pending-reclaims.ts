import { UNKNOWN_END, type ClaimOutcome, type CrawlResult } from '@bridge/index'
import { reactive } from 'vue'
import { $notify, companyKey, desktop, secretStorage, useUnsaved } from '@/core'
import { storedList } from '../run/stored-list'
import type { HistoryRow } from './history-row'

/** A re-claim in progress. */
interface PendingReclaim {
  /** Its `claimId` in the host. */
  run: string
  row: number
  company: string
  name: string
  /** The corrected part. */
  part: string
}
/** A re-claim that has been or may have been sent. Only numbers: it stays on this computer after a logout. */
interface SentReclaim {
  row: number
  company: string
  at: number
}

const REMEMBERED_MS = 60 * 24 * 3_600_000
/** The host reports results from a page reload right after `getRunningCrawls`. */
const LATE_MS = 3000

const pending = reactive(storedList<PendingReclaim>('reclaimsBegun', secretStorage))
/** The list still shows the old status; this prevents sending a claim twice. */
const sent = reactive(
  storedList<SentReclaim>('reclaimed').filter(({ at }) => at > Date.now() - REMEMBERED_MS),
)
function save() {
  secretStorage.setItem('reclaimsBegun', JSON.stringify(pending))
  localStorage.setItem('reclaimed', JSON.stringify(sent))
}

/**
 * Hash of a claim's data at the insurer. A look-up gives the row another id, but the hash stays the same until the insurer
 * updates the claim.
 */
function keyOf({ name, number, claimDate, start, end, benefit, status, reason }: HistoryRow): number {
  let key = 0x811c9dc5
  for (const letter of [name, number, claimDate, start, end, benefit, status, reason].join('\n'))
    key = Math.imul(key ^ letter.codePointAt(0)!, 0x01000193)
  return key >>> 0
}
const isFor =
  (row: number, company = String(companyKey())) =>
  (one: PendingReclaim | SentReclaim) =>
    one.row === row && one.company === company
function removeFirst<Entry>(entries: Entry[], isIt: (entry: Entry) => boolean) {
  const at = entries.findIndex(isIt)
  return at < 0 ? null : entries.splice(at, 1)[0]
}

useUnsaved({ isSaving: () => pending.some(({ company }) => company === String(companyKey())) })

export const isReclaiming = (row: HistoryRow): boolean => pending.some(isFor(keyOf(row)))
export const wasReclaimed = (row: HistoryRow, since = 0): boolean =>
  (sent.find(isFor(keyOf(row)))?.at ?? 0) > since

export function beginReclaim(run: string, claim: HistoryRow, part: string): void {
  const [row, company] = [keyOf(claim), String(companyKey())]
  removeFirst(sent, isFor(row))
  sent.push({ row, company, at: Date.now() })
  pending.push({ run, row, company, name: claim.name, part })
  save()
}

/**
 * Reports the result once, even if the host repeats it. Stopped re-claims and those of another company are not reported.
 * `place` is the position in a run, such as " (2/5)".
 */
export function endReclaim(run: string, result: CrawlResult, place = ''): ClaimOutcome {
  const { outcome = 'unconfirmed', error = UNKNOWN_END } = result
  const reclaim = removeFirst(pending, (one) => one.run === run)
  if (!reclaim) return outcome
  const { row, company, name, part } = reclaim
  if (outcome !== 'done' && outcome !== 'unconfirmed') removeFirst(sent, isFor(row, company))
  save()
  if (company !== String(companyKey())) return outcome
  if (outcome === 'done') {
    const what = [name, part, '재청구'].filter(Boolean).join(' ')
    $notify('success', `재청구 제출 완료${place}`, `${what}가 최종제출되었습니다.`)
  } else if (outcome !== 'stopped') {
    const text = `${name} 재청구 중 오류가 발생했습니다. (${error})`.trim()
    $notify('error', `재청구 실패${place}`, text)
  }
  return outcome
}

/** Reports re-claims interrupted by the end of the program. Their outcome is unknown. */
export async function reportLostReclaims(): Promise<void> {
  const mine = pending.filter(({ company }) => company === String(companyKey()))
  if (!mine.length) return
  await new Promise((resolve) => setTimeout(resolve, LATE_MS))
  const running = (await desktop()?.getRunningCrawls()) ?? []
  for (const { run } of mine)
    if (!running.some(({ claimId }) => claimId === run)) endReclaim(run, { success: false })
}
