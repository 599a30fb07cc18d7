import { computed, ref } from 'vue'
import type { PathName } from '@bridge/server'
import { failureReason } from '../dialogs/failure'
import { CanceledError, HttpError, isCanceled, OUTCOME_UNKNOWN } from './error'
import { fingerprintOf } from './pending-writes'
import type { Layer } from '../dialogs/layers'
import { $notify, $toast } from '../dialogs/notify'
import { currentOperation, lockingOperation, operations, resumeOperation, type Operation } from './operation'
import { emitPageEvent } from '../page/page-events'
import { session } from '../session/session'

declare module '../page/page-events' {
  interface PageEvents {
    /** A window may be gone that would have told the page about the change. */
    'background-work-done': void
  }
}

const NOTICE_AFTER_MS = 10_000
/** Equal writes that follow faster are two, such as two equal payments. */
const REPEATED_AFTER_MS = 3000
/** Longest pause between two requests of one operation, unless it shows that it is busy. */
const GAP_MS = 300

const now = ref(Date.now())
let clock: ReturnType<typeof setInterval> | undefined
function tick(): void {
  now.value = Date.now()
  for (const one of operations) {
    end(one)
    if (now.value - one.waitsSince >= NOTICE_AFTER_MS) one.isSlow = true
  }
  if (operations.size) return
  clearInterval(clock)
  clock = undefined
}

/** The newest operation that has waited for ten seconds. */
export const longWait = computed(() => {
  const operation = [...operations].findLast(
    ({ isSlow, state, user }) => isSlow && state === 'awaited' && user === session.number,
  )
  if (!operation) return null
  return { operation, seconds: Math.floor((now.value - operation.waitsSince) / 1000) }
})

export const isInBackground = ({ writes, hasWritten }: Operation) => writes > 0 || hasWritten

/** Stops waiting: at once while nothing has been changed, else as soon as the notice is shown. False: too early. */
export function leave(operation: Operation): boolean {
  if (operation.state !== 'awaited' || !operations.has(operation)) return false
  if (!isInBackground(operation)) {
    // Without a read to abort, the work would go on unseen.
    if (!operation.reads) return false
    operation.state = 'canceled'
    operation.abort.abort()
  } else if (operation.isSlow) {
    $toast.info(operation.name || '처리 중', '계속 처리하고 있습니다. 결과는 알림으로 알려드립니다.')
    operation.isTold = false
    operation.state = 'left'
  } else return false
  for (const release of operation.onLeave) release()
  return true
}

/** Leaves what keeps a window busy. False: nothing there can be left. */
export async function leaveWindow(window: Layer | undefined): Promise<boolean> {
  const started = [...operations].filter(({ windows }) => windows.includes(window!))
  const left = started.filter((one) => one.locks > 0 && leave(one))
  if (left.length) {
    // The window learns that its requests have ended.
    await new Promise((resolve) => setTimeout(resolve))
    resumeOperation(undefined)
  }
  return started.some(({ state }) => state !== 'awaited')
}

interface Write {
  key: string
  operation: Operation
  sentAt: number
}
const writes = new Set<Write>()
const STILL_RUNNING = '같은 작업이 아직 처리 중입니다. 처리가 끝난 후 다시 시도해주세요.'

function refuseRepeated({ key, operation }: Write): void {
  const isRepeated = [...writes].some(
    (one) =>
      one.key === key &&
      one.operation !== operation &&
      (one.operation.state === 'left' || Date.now() - one.sentAt > REPEATED_AFTER_MS),
  )
  if (!isRepeated) return
  // Its outcome is that of the one in progress: unknown. After a refusal, callers forget what they have sent.
  const config = { url: '' }
  const response = { status: 503, statusText: '', headers: {}, config, data: { message: STILL_RUNNING } }
  throw new HttpError(STILL_RUNNING, config, { response })
}

/** Names of ids, the more exact first. Others, such as `member_id`, can be what is edited. */
const isId = [
  (name: string, on: string) => on.split('/:').slice(1).includes(name),
  (name: string) => name === 'num' || name === 'id',
  (name: string) => /(_id|_num|[a-z](Id|Num|Key))s?$/.test(name),
]
/** Equal for two edits of one record: the older could arrive last. */
export function editKey(on: PathName, input: object): string {
  const fields = Object.entries(input)
  const ids = isId.map((test) => fields.filter(([name]) => test(name, on))).find(({ length }) => length)
  return fingerprintOf(on, ids ?? input)
}

/** Reasons of the last failed writes by key. */
const failures = new WeakMap<Operation, Map<string, string>>()

/**
 * Sends a request as a part of the user's operation. `writeKey` is null for reads; a write is refused while an equal one of
 * an earlier operation has no response.
 */
export async function sendAwaited<Reply>(
  writeKey: string | null,
  send: (signal?: AbortSignal) => Promise<Reply>,
): Promise<Reply> {
  const isWrite = writeKey !== null
  const known = currentOperation()
  const operation = known ?? (isWrite ? lockingOperation() : undefined)
  if (!operation) return send().finally(() => resumeOperation(undefined))
  if (operation.state === 'canceled') throw canceled()
  // After a write, lists are read again while the user goes on.
  const isRefresh = !isWrite && operation.hasWritten && !operation.locks && operation.state === 'awaited'
  if (isRefresh) return send().finally(() => resumeOperation(operation))

  const write = { key: writeKey ?? '', operation, sentAt: Date.now() }
  if (isWrite) refuseRepeated(write)
  const kind = isWrite ? 'writes' : 'reads'
  operation[kind]++
  if (!known) operation.guessed++
  if (!operations.has(operation)) Object.assign(operation, { waitsSince: Date.now(), isSlow: false })
  operations.add(operation)
  clock ??= setInterval(tick, 1000)
  if (isWrite) writes.add(write)
  const failed = failures.get(operation) ?? new Map<string, string>()
  failures.set(operation, failed)
  try {
    const reply = await send(isWrite ? undefined : operation.abort.signal)
    if (operation.abort.signal.aborted) throw canceled()
    failed.delete(write.key)
    return reply
  } catch (error) {
    if (operation.abort.signal.aborted) throw canceled()
    if (isWrite && !isCanceled(error)) failed.set(write.key, failureReason(error, '처리하지 못했습니다.'))
    throw error
  } finally {
    operation[kind]--
    if (!known) operation.guessed--
    operation.hasWritten ||= isWrite
    operation.respondedAt = Date.now()
    writes.delete(write)
    resumeOperation(operation)
    setTimeout(() => end(operation), GAP_MS)
  }
}

/** Marked as unsent: the user has cancelled it before anything was changed. */
const canceled = () => Object.assign(new CanceledError({ url: '' }), { isUnsent: true })

function end(operation: Operation): void {
  const { name, question: details, reads, writes, locks, state, user, isTold } = operation
  const isPausing = Date.now() - operation.respondedAt < GAP_MS || (locks > 0 && state === 'left')
  if (reads || writes || isPausing || !operations.delete(operation)) return
  if (state !== 'left' || user !== session.number) return
  emitPageEvent('background-work-done')
  if (isTold) return
  const [reason] = failures.get(operation)?.values() ?? []
  const title = name || '처리 결과'
  if (!reason) $notify('success', title, '처리가 완료되었습니다.', { details })
  else $notify(reason === OUTCOME_UNKNOWN ? 'warning' : 'error', title, reason, { details, stays: true })
}
