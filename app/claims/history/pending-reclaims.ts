import { UNKNOWN_END, type ClaimOutcome, type ClaimTab, type CrawlResult } from '@bridge/index'
import { reactive } from 'vue'
import { $notify, companyKey, desktop, pause, secretStorage, useUnsaved } from '@/core'
import { claimLog, RECLAIM_KEPT_MS, type ClaimEntry, type LoggedClaim } from '../run/claim-log'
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
  step: LoggedClaim['step']
  /** Identifies this attempt in the claim log. */
  entry: string
  /** The log entry is stored, so the host may have sent it. */
  isReserved?: boolean
}
/**
 * A re-claim that has been or may have been sent. Colleagues know it from the claim log; this list is for a server that
 * refuses its entry. Only numbers: it stays on this computer after a logout.
 */
interface SentReclaim {
  row: number
  company: string
  at: number
}

/** The host reports results from a page reload right after `getRunningCrawls`. */
const LATE_MS = 3000

const pending = reactive(storedList<PendingReclaim>('reclaimsBegun', secretStorage))
/** The list still shows the old status; this prevents sending a claim twice. */
const sent = reactive(
  storedList<SentReclaim>('reclaimed').filter(({ at }) => at > Date.now() - RECLAIM_KEPT_MS),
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
const logged = (row: HistoryRow) => {
  const key = ` ${keyOf(row)}`
  return claimLog.of.reclaim.filter(({ claim }) => claim?.endsWith(key))
}
/** "unknown": the insurer may not have it, for instance because the program ended. By any computer of the company. */
export function reclaimStateOf(row: HistoryRow): 'sent' | 'unknown' | undefined {
  const entries = logged(row)
  if (!entries.length) return sent.some(isFor(keyOf(row))) ? 'sent' : undefined
  return entries.every(({ state }) => state === 'unknown') ? 'unknown' : 'sent'
}
/** By this computer, since a moment in epoch milliseconds. */
export const wasReclaimedSince = (row: HistoryRow, since: number): boolean =>
  (sent.find(isFor(keyOf(row)))?.at ?? 0) > since
/** Read them before a question and allow them after it: a colleague may send the rows meanwhile. */
export const reclaimEntriesOf = (rows: readonly HistoryRow[]): ClaimEntry[] => rows.flatMap(logged)

const entryOf = ({ row, step, name }: PendingReclaim): LoggedClaim => ({
  kind: 'reclaim',
  step,
  id: row,
  orderId: 0,
  name,
})

/** Returns false if a colleague has sent it. Rejects if our server does not respond: then it must not be sent either. */
export async function beginReclaim(
  run: string,
  claim: HistoryRow,
  tab: ClaimTab,
  part: string,
): Promise<boolean> {
  const [row, company] = [keyOf(claim), String(companyKey())]
  const step = tab === 'claim-list' ? '위임내역등록' : '청구등록'
  const entry = crypto.randomUUID().slice(0, 8)
  const reclaim: PendingReclaim = { run, row, company, name: claim.name, part, step, entry }
  pending.push(reclaim)
  // If the program ends from here on, its next start deletes the log entry.
  save()
  let isFirst = false
  try {
    isFirst = await claimLog.reserve(entryOf(reclaim), entry)
  } finally {
    if (!isFirst) {
      removeFirst(pending, (one) => one.entry === entry)
      save()
      void claimLog.release(entryOf(reclaim), entry, company)
    }
  }
  if (!isFirst) return false
  reclaim.isReserved = true
  removeFirst(sent, isFor(row, company))
  sent.push({ row, company, at: Date.now() })
  save()
  return true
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
  if (outcome !== 'done' && outcome !== 'unconfirmed') {
    removeFirst(sent, isFor(row, company))
    void claimLog.release(entryOf(reclaim), reclaim.entry, company)
  }
  save()
  if (company !== String(companyKey())) return outcome
  if (outcome === 'done') void claimLog.storeOutcome(entryOf(reclaim), 'accepted')
  if (outcome === 'unconfirmed') void claimLog.storeOutcome(entryOf(reclaim), 'unknown')
  if (outcome === 'done') {
    const what = [name, part, '재청구'].filter(Boolean).join(' ')
    $notify('success', `재청구 제출 완료${place}`, `${what}가 최종제출되었습니다.`)
  } else if (outcome !== 'stopped') {
    const text = `${name} 재청구 중 오류가 발생했습니다. (${error})`.trim()
    $notify('error', `재청구 실패${place}`, text)
  }
  return outcome
}

const NOT_SENT = { outcome: 'not-sent', error: '프로그램이 끝나 공단에 보내지 않았습니다.' } as const

/** Reports re-claims interrupted by the end of the program. The outcome of those that the host had received is unknown. */
export async function reportLostReclaims(): Promise<void> {
  const mine = pending.filter(({ company }) => company === String(companyKey()))
  if (!mine.length) return
  await pause(LATE_MS)
  const running = (await desktop()?.getRunningCrawls()) ?? []
  for (const { run, isReserved } of mine)
    if (!running.some(({ claimId }) => claimId === run))
      endReclaim(run, { success: false, ...(!isReserved && NOT_SENT) })
}
