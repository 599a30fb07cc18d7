import { UNKNOWN_END, type ClaimOutcome, type CrawlResult } from '@bridge/index'
import { reactive } from 'vue'
import { $notify, companyKey, desktop, secretStorage, useUnsaved } from '@/core'
import type { HistoryRow } from './history-row'

/** A claim on its way to the insurer again. */
interface Begun {
  /** What the host calls it. */
  run: string
  row: number
  company: string
  name: string
  /** What is put right. */
  part: string
}
/** One that has gone in again, or may have: numbers alone, for they stay on this computer. */
interface Sent {
  row: number
  company: string
  at: number
}

const REMEMBERED_MS = 60 * 24 * 3_600_000
/** The host tells a new page what has ended while it was loaded, right after the page has asked for what is running. */
const LATE_MS = 3000

function kept<Entry>(name: string, storage: Pick<Storage, 'getItem'> = localStorage): Entry[] {
  try {
    const entries: unknown = JSON.parse(storage.getItem(name) ?? '[]')
    return Array.isArray(entries) ? entries : []
  } catch {
    return []
  }
}
/** Both outlive the page and the program. */
const begun = reactive(kept<Begun>('reclaimsBegun', secretStorage))
/** The list goes on showing the old state, and nothing should go in twice because of that. */
const sent = reactive(kept<Sent>('reclaimed').filter(({ at }) => at > Date.now() - REMEMBERED_MS))
function keep() {
  secretStorage.setItem('reclaimsBegun', JSON.stringify(begun))
  localStorage.setItem('reclaimed', JSON.stringify(sent))
}

/**
 * A number for what the insurer says of a claim. A look-up gives its row another id; until the insurer says something else of
 * it, it stays the same claim.
 */
function keyOf({ name, number, claimDate, start, end, benefit, status, reason }: HistoryRow): number {
  let key = 0x811c9dc5
  for (const letter of [name, number, claimDate, start, end, benefit, status, reason].join('\n'))
    key = Math.imul(key ^ letter.codePointAt(0)!, 0x01000193)
  return key >>> 0
}
const of =
  (row: number, company = String(companyKey())) =>
  (one: Begun | Sent) =>
    one.row === row && one.company === company
function drop<Entry>(entries: Entry[], isIt: (entry: Entry) => boolean) {
  const at = entries.findIndex(isIt)
  return at < 0 ? null : entries.splice(at, 1)[0]
}

useUnsaved({ isSaving: () => begun.some(({ company }) => company === String(companyKey())) })

export const isReclaimed = (row: HistoryRow): boolean => begun.some(of(keyOf(row)))
export const wasReclaimed = (row: HistoryRow, since = 0): boolean =>
  (sent.find(of(keyOf(row)))?.at ?? 0) > since

export function beginReclaim(run: string, claim: HistoryRow, part: string): void {
  const [row, company] = [keyOf(claim), String(companyKey())]
  drop(sent, of(row))
  sent.push({ row, company, at: Date.now() })
  begun.push({ run, row, company, name: claim.name, part })
  keep()
}

/**
 * Tells how it ended, once, however often the host says so. One that was stopped in time is not told, and nobody of another
 * company hears of any. `place` says which of many it was.
 */
export function endReclaim(run: string, result: CrawlResult, place = ''): ClaimOutcome {
  const { outcome = 'unconfirmed', error = UNKNOWN_END } = result
  const reclaim = drop(begun, (one) => one.run === run)
  if (!reclaim) return outcome
  const { row, company, name, part } = reclaim
  if (outcome !== 'done' && outcome !== 'unconfirmed') drop(sent, of(row, company))
  keep()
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

/** Of those that were cut off by the end of the program nobody can say whether they went in. */
export async function tellLostReclaims(): Promise<void> {
  const mine = begun.filter(({ company }) => company === String(companyKey()))
  if (!mine.length) return
  await new Promise((resolve) => setTimeout(resolve, LATE_MS))
  const running = (await desktop()?.getRunningCrawls()) ?? []
  for (const { run } of mine)
    if (!running.some(({ claimId }) => claimId === run)) endReclaim(run, { success: false })
}
