import { computed, reactive, shallowReactive, watch } from 'vue'
import { ACCEPTED_END, UNKNOWN_END, type ClaimTaskType } from '@bridge/index'
import type { AutomationFailure } from '@bridge/server'
import {
  $globalState,
  abortPrevious,
  ask,
  companyKey,
  refusalOf,
  session,
  timeOfServer,
  type HttpError,
} from '@/core'
import { serverNow } from '@/core/http/server-clock'
import type { ClaimKind } from '../kinds'
import { taskTypeOf, type ClaimRunStep } from './claim-task'
import { storedList } from './stored-list'

/** A step of a claim at the insurer. */
export interface ClaimRef {
  kind: ClaimKind
  step: ClaimRunStep
  /** `num` of the claim's record. */
  id: number
  orderId: number
  name?: string
}

/** Re-claims have a log of their own. They belong to no record of our server, so `id` is the hash of their row. */
type LogKind = ClaimKind | 'reclaim'
export type LoggedClaim = Omit<ClaimRef, 'kind'> & { kind: LogKind }

export interface ClaimEntry extends AutomationFailure {
  /** "failed": the insurer does not have the claim. "unknown": it may. */
  state: 'failed' | 'sending' | 'unknown' | 'accepted'
  /** Task type and record, "diabetes-claim 12"; missing in entries of other programs. */
  claim?: string
  /** Id of the attempt. Only entries stored before sending have one. */
  run?: string
  /** The server has not stored the entry. */
  local_only?: true
}

export const LOOK_FIRST = '공단 청구내역에서 확인하기 전에는 다시 청구하지 마세요.'

const noEntries = (): Record<LogKind, ClaimEntry[]> => ({
  oxygen: [],
  diabetes: [],
  assistance: [],
  reclaim: [],
})
const startRead: Record<LogKind, ReturnType<typeof abortPrevious>> = {
  oxygen: abortPrevious(),
  diabetes: abortPrevious(),
  assistance: abortPrevious(),
  reclaim: abortPrevious(),
}
/** The server treats entries without a kind as oxygen. */
const kindParam = (kind: LogKind) => (kind === 'oxygen' || kind === 'reclaim' ? {} : { claimType: kind })

/**
 * The server's failure list, shared by all computers of a company. It also lists claims that the insurer has or may have,
 * while their stage does not show it.
 */
export const claimLog = reactive({
  /** Newest first. */
  of: shallowReactive(noEntries()),
  load,
  read,
  sent,
  claimIds,
  reserve,
  release,
  storeOutcome,
  clear,
  add,
  remove,
  allowAgain: (entries: readonly ClaimEntry[]) => entries.forEach(({ num }) => allowed.add(num)),
})
watch(
  () => session.number,
  () => void Object.assign(claimLog.of, noEntries()),
  { flush: 'sync' },
)

/** The list is reloaded for every claim that is sent; boards re-render only if the failures change. */
const failuresOf = (kind: ClaimKind) =>
  computed((before?: readonly ClaimEntry[]): readonly ClaimEntry[] => {
    const now = claimLog.of[kind].filter(({ state }) => state === 'failed' || state === 'unknown')
    const isSame = before?.length === now.length && now.every(({ num }, at) => num === before[at].num)
    return isSame ? before : now
  })
/** Failures shown on the boards. */
export const claimFailures = reactive({
  oxygen: failuresOf('oxygen'),
  diabetes: failuresOf('diabetes'),
})

function typeOf({ kind, step }: LoggedClaim): ClaimTaskType {
  if (kind !== 'reclaim') return taskTypeOf(kind, step)
  return step === '청구등록' ? 're-oxygen-claim' : 're-claim-list'
}
const claimKeyOf = (claim: LoggedClaim) => `${typeOf(claim)} ${claim.id}`
/**
 * Prefix of every reason: the list has no error details, and may contain claims of all kinds. Other versions of the program read it,
 * too.
 */
const REASON_PREFIX = /^\[((\S+) \d+)(?: ([^\]]+))?\] /
/** After this time the sending computer counts as switched off or offline. */
const SENDS_WITHIN_MS = 15 * 60_000
/** By then the insurer has decided on a re-claim. */
export const RECLAIM_KEPT_MS = 60 * 24 * 3_600_000

function readEntry(kind: LogKind, stored: AutomationFailure): ClaimEntry | [] {
  const [mark = '', claim, type, run] = REASON_PREFIX.exec(stored.failure_reason) ?? []
  if (kind === 'reclaim' ? !type?.startsWith('re-') : type && !type.startsWith(kind)) return []
  const reason = stored.failure_reason.slice(mark.length)
  const isSending = run && serverNow() - timeOfServer(stored.created_at) < SENDS_WITHIN_MS
  const ended = reason.startsWith(ACCEPTED_END)
    ? 'accepted'
    : reason.includes(UNKNOWN_END)
      ? 'unknown'
      : 'failed'
  return { ...stored, failure_reason: reason, state: isSending ? 'sending' : ended, claim, run }
}

/** Rejects if the server does not respond. */
async function read(kind: LogKind, signal?: AbortSignal): Promise<ClaimEntry[]> {
  const user = session.number
  const { data } = await ask('GET /automationFailure', kindParam(kind), { silent: true, signal })
  const all = (data.failures ?? []).flatMap((entry) => readEntry(kind, entry))
  const over = new Set(obsoleteIds())
  const isOver = (entry: ClaimEntry) =>
    over.has(idOf(entry)) ||
    (kind === 'reclaim' && serverNow() - timeOfServer(entry.created_at) > RECLAIM_KEPT_MS)
  const entries = all.filter((entry) => !isOver(entry))
  if (session.number !== user) return entries
  claimLog.of[kind] = entries
  if (entries.length < all.length) void remove(all.filter((entry) => !entries.includes(entry)))
  return entries
}

/** After a failure the last list stays. */
async function load(kind: LogKind): Promise<void> {
  const signal = startRead[kind]()
  try {
    await read(kind, signal)
  } catch (error) {
    if (!signal.aborted) console.error('실패 목록 로드 실패:', (error as Error).message)
  }
}

/** The diabetes board identifies its rows by order. A hash can exceed the range of the server's column. */
const rowOf = ({ kind, id, orderId }: LoggedClaim) =>
  kind === 'diabetes' ? orderId : kind === 'reclaim' ? id % 2 ** 31 : id

const isOf = (claim: LoggedClaim) => (entry: ClaimEntry) =>
  entry.claim
    ? entry.claim === claimKeyOf(claim)
    : Number(entry.patient_id) === rowOf(claim) && entry.failure_step === claim.step

const entriesOf = (claim: LoggedClaim) => claimLog.of[claim.kind].filter(isOf(claim))
/** Entries because of which the user must confirm before the claim is sent. */
function sent(claim: LoggedClaim): ClaimEntry[] {
  return entriesOf(claim).filter(({ state }) => state !== 'failed')
}

/** The `num`s of claim records with an entry of these states. */
function claimIds(kind: ClaimKind, ...states: ClaimEntry['state'][]): number[] {
  return claimLog.of[kind].flatMap((entry) =>
    states.includes(entry.state) && entry.claim ? Number(entry.claim.split(' ')[1]) : [],
  )
}

/** Entries that the user has seen before deciding to send the claim again. */
const allowed = new Set<number>()

/** The server itself rejected the request. A status of 502 to 504 can come from a proxy. */
export function isRefused(error: unknown): boolean {
  const { response, isUnsent } = error as HttpError
  if (!response || isUnsent) return false
  return response.status < 500 || (response.status === 500 && Boolean(refusalOf(error).message))
}

/**
 * Stores an entry for an unknown outcome before a claim is sent. If several computers do so, the one with the
 * lowest entry number sends. Returns whether this computer may send, which is true if the server refuses the entry. Rejects
 * if the server does not respond: then nothing may be sent.
 */
async function reserve(claim: LoggedClaim, run: string): Promise<boolean> {
  try {
    await post(claim, `${UNKNOWN_END}\n${LOOK_FIRST}`, { run })
    const entries = (await read(claim.kind)).filter(isOf(claim))
    // A request that arrives after its retry stores the entry twice.
    const mine = entries.findLast((entry) => entry.run === run)
    const comesFirst = (entry: ClaimEntry) => !entry.run || !mine || entry.num < mine.num
    return !entries.some(
      (entry) =>
        entry.run !== run && entry.state !== 'failed' && !allowed.has(entry.num) && comesFirst(entry),
    )
  } catch (error) {
    if (isRefused(error)) return true
    throw error
  }
}

const obsoleteKey = (company: string | number) => `releasedClaims_${company}`
/** Entries to delete. If the server could not delete them, the next read tries again. */
const obsoleteIds = (company = companyKey()): string[] => storedList(obsoleteKey(company))
const idOf = ({ run, num }: ClaimEntry) => run ?? String(num)

async function discard(
  entries: readonly ClaimEntry[],
  ids = entries.map(idOf),
  company = companyKey(),
): Promise<void> {
  localStorage.setItem(obsoleteKey(company), JSON.stringify([...obsoleteIds(company), ...ids].slice(-100)))
  await remove(entries)
}

/** Deletes the entry of a claim that was refused or never sent. */
async function release({ kind }: LoggedClaim, run: string, company?: string | number): Promise<void> {
  const entries = claimLog.of[kind].filter((entry) => entry.run === run)
  // The list may have been read before the entry was stored.
  await discard(entries, [run], company)
}

async function readEntriesOf(...claims: readonly LoggedClaim[]): Promise<ClaimEntry[]> {
  if (claims.length && !claims.some((claim) => sent(claim).length)) await load(claims[0].kind)
  return claims.flatMap(entriesOf)
}

/** Deletes the entries of claims, all of one kind, whose stage now shows that the insurer has them. */
async function clear(...claims: readonly ClaimRef[]): Promise<void> {
  await discard(await readEntriesOf(...claims))
}

/**
 * Stores the outcome of a claim whose stage does not show it. An accepted claim stays accepted, even if a repetition fails.
 * Returns whether the server has stored it.
 */
async function storeOutcome(
  claim: LoggedClaim,
  end: 'accepted' | 'unknown',
  why = UNKNOWN_END,
): Promise<boolean> {
  const before = (await readEntriesOf(claim)).filter(
    ({ state }) => state !== 'failed' && (state !== 'accepted' || end === 'accepted'),
  )
  const entry = await add(claim, end === 'accepted' ? ACCEPTED_END : `${why}\n${LOOK_FIRST}`)
  if (entry.local_only) return false
  await discard(before)
  return true
}

interface Details {
  run?: string
  /** Duration of the attempt. */
  ms?: number
  statusCode?: number
}

async function post(
  claim: LoggedClaim,
  reason: string,
  { run, ms, statusCode }: Details = {},
): Promise<number> {
  const { kind, step, orderId, name } = claim
  const { data } = await ask(
    'POST /automationFailure',
    {
      patientId: rowOf(claim),
      patientName: name || '이름 없음',
      orderId,
      failureStep: step,
      failureReason: `[${claimKeyOf(claim)}${run ? ` ${run}` : ''}] ${reason}`,
      // The claim's record identifies the patient: the log needs no personal numbers.
      errorDetails: {
        claimId: claim.id,
        taskType: typeOf(claim),
        certificateName: $globalState.company_certificate_id || 'N/A',
        residentNumber: '******-*******',
        phone: '***-****-****',
        timestamp: new Date().toISOString(),
        type: 'crawling_error',
        message: reason,
        statusCode,
        duration: ms === undefined ? undefined : (ms / 1000).toFixed(1),
      },
      ...kindParam(kind),
    },
    { silent: true },
  )
  return data?.id ?? data?.insertId ?? Date.now()
}

/**
 * Replaces earlier failures of the claim. Never rejects. An entry that the server did not store stays in the list until the
 * next read.
 */
async function add(claim: LoggedClaim, reason: string, details?: Details): Promise<ClaimEntry> {
  const { kind, step, orderId, name = '' } = claim
  const user = session.number
  const failures = entriesOf(claim).filter(({ state }) => state === 'failed')
  const stored: AutomationFailure = {
    num: Date.now(),
    patient_id: rowOf(claim),
    patient_name: name,
    order_id: orderId,
    failure_step: step,
    failure_reason: `[${claimKeyOf(claim)}] ${reason}`,
    created_at: new Date().toISOString(),
  }
  const entry = readEntry(kind, stored) as ClaimEntry
  try {
    entry.num = await post(claim, reason, details)
  } catch (error) {
    console.error('실패 목록 저장 실패:', (error as Error).message)
    entry.local_only = true
  }
  // Another user may have signed in, or a reload may have added this entry.
  if (session.number !== user) return entry
  claimLog.of[kind] = [entry, ...claimLog.of[kind].filter(({ num }) => num !== entry.num)]
  if (!entry.local_only) await discard(failures)
  return entry
}

/** Returns how many entries could not be deleted, and the last error. */
async function remove(entries: readonly ClaimEntry[]): Promise<{ left: number; error?: unknown }> {
  const gone = new Set<number>()
  let fault: unknown
  for (const { num, local_only } of entries) {
    try {
      if (!local_only) await ask('DELETE /automationFailure/:num', { num }, { silent: true })
      gone.add(num)
    } catch (error) {
      console.error('실패 기록 삭제 실패:', (error as Error).message)
      fault = error
    }
  }
  for (const kind of Object.keys(claimLog.of) as LogKind[])
    if (claimLog.of[kind].some(({ num }) => gone.has(num)))
      claimLog.of[kind] = claimLog.of[kind].filter(({ num }) => !gone.has(num))
  return { left: entries.length - gone.size, error: fault }
}
