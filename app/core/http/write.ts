import { desktop } from '../environment'
import { HttpError, isCanceled, OUTCOME_UNKNOWN, refusalOf, RefusedPayload } from './error'
import { pendingWrites } from './pending-writes'
import type { AnyRetryPolicy } from './writes/retry-policy'

/** The host names why it found no way to the server. */
const CONNECTION_FAILED =
  /\((ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ENETUNREACH|EHOSTUNREACH|ERR_(SSL|TLS)_\w+|\w*(CERT|SIGNATURE)\w*)\)$/

/** Nobody has said no to it, so that it may have been carried out all the same. */
export function isOutcomeUnknown(error: unknown): boolean {
  if (!(error instanceof HttpError)) return false
  const { response, cause, isUnsent, message } = error
  if (isUnsent || cause instanceof RefusedPayload) return false
  return !response || (response.status >= 500 && !CONNECTION_FAILED.test(message))
}

/** Not even a server that failed has said anything. */
export function isResponseLost(error: unknown): boolean {
  const { message } = refusalOf(error)
  return isOutcomeUnknown(error) && !isCanceled(error) && (!message || message === OUTCOME_UNKNOWN)
}

/** Says so in place of "no connection". */
function asUnknownOutcome(error: HttpError): HttpError {
  const { config, response, message } = error
  const data = { message: OUTCOME_UNKNOWN }
  const blank = { statusText: '', headers: {}, config }
  const unclear = new HttpError(message, config, {
    response: { ...(response ?? blank), status: 502, data },
    code: 'ERR_BAD_RESPONSE',
  })
  unclear.cause = error
  return unclear
}

/**
 * Sends a write and finds out what became of it, as its line says. It rejects with a clear no, or with an error of which
 * `isOutcomeUnknown` says that nobody knows. `mark` is the same whenever the same is sent again.
 */
export async function sendWrite(
  line: AnyRetryPolicy,
  sent: unknown,
  mark: string,
  send: () => Promise<unknown>,
): Promise<unknown> {
  try {
    if (line === 'idempotent' || line === 'delete') return await sendTwice(send, line === 'delete')
    if (typeof line === 'string') return await send()
    return await inSequence(mark, () => sendAndVerify(line, sent, mark, send))
  } catch (error) {
    throw isResponseLost(error) ? asUnknownOutcome(error as HttpError) : error
  }
}

/**
 * For a record that colleagues change, too: `store` reads it, compares and sends what is not there yet. Where nobody says
 * what became of it, all three are done once more, so that nothing is written over what somebody has changed meanwhile.
 */
export async function saveWithRetry<Answer>(store: () => Promise<Answer>): Promise<Answer> {
  try {
    return await store()
  } catch (error) {
    if (!isOutcomeUnknown(error) || isCanceled(error)) throw error
    return store()
  }
}

/** A slow server responds within a minute. After this time it has lost the request. */
export const REQUEST_LIFETIME_MS = 120_000
/** A connection that breaks this soon ends the request on the server, too. */
const QUICK_FAILURE_MS = 5000
/** When a request that fails now can't be executed any more. */
export const latestExecution = (sentAt: number): number =>
  Date.now() - sentAt < QUICK_FAILURE_MS ? Date.now() : sentAt + REQUEST_LIFETIME_MS

/** Without the host the browser itself sends a second time when a connection breaks, and nobody here hears of it. */
const browserMayRetry = () => !desktop()

async function sendTwice(send: () => Promise<unknown>, removes: boolean): Promise<unknown> {
  const sentAt = Date.now()
  const isGone = (error: unknown) =>
    removes && [404, 410].includes((error as HttpError).response?.status ?? 0)
  try {
    return await send()
  } catch (first) {
    if (isGone(first) && browserMayRetry()) return {}
    // A late retry could undo what a colleague has changed since.
    if (!isResponseLost(first) || !(removes || latestExecution(sentAt) <= Date.now())) throw first
    return send().catch((error) => (isGone(error) ? {} : Promise.reject(error)))
  }
}

const inProgress = new Map<string, Promise<unknown>>()
/** Two that say the same wait for each other: else the second would be taken for the first. */
async function inSequence(mark: string, work: () => Promise<unknown>): Promise<unknown> {
  const before = inProgress.get(mark)
  const mine = before ? before.then(work, work) : work()
  inProgress.set(mark, mine)
  try {
    return await mine
  } finally {
    if (inProgress.get(mark) === mine) inProgress.delete(mark)
  }
}

/** When to look: a server that was too slow may still be working, one that broke off has ended soon. */
const RECHECK_DELAYS_MS = { slow: [0, 2000, 4000, 8000], broken: [0, 1000] }
const isTimeout = ({ code, message }: HttpError) => code === 'ECONNABORTED' || message.endsWith('(timeout)')
/** A look that takes longer tells nothing. */
const CHECK_TIMEOUT_MS = 10_000
export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

type Key = string | number
type Done = { reply: unknown } | undefined

/** What there is that says what was sent, with the replies that its senders would have got. */
async function findStored(line: Exclude<AnyRetryPolicy, string>, sent: unknown) {
  if (typeof line !== 'function')
    return (await line.isApplied(sent as never)) ? [{ key: 'so', reply: {} }] : []
  const found = await line(sent as never)
  return found.map((one) => (typeof one === 'object' ? one : { key: one, reply: {} }))
}

async function sendAndVerify(
  line: Exclude<AnyRetryPolicy, string>,
  sent: unknown,
  mark: string,
  send: () => Promise<unknown>,
): Promise<unknown> {
  const newSince = async (before: readonly Key[]): Promise<Done> =>
    (await findStored(line, sent)).find(({ key }) => !before.includes(key))
  const findSoon = (before: readonly Key[]): Promise<Done> =>
    Promise.race([newSince(before), pause(CHECK_TIMEOUT_MS).then(() => undefined)]).catch(() => undefined)
  const end = (done: NonNullable<Done>) => {
    pendingWrites.forget(mark)
    return done.reply
  }

  const adds = typeof line === 'function'
  const earlier = pendingWrites.noteOf<Key[]>(mark)
  if (earlier) {
    const done = await readBefore(() => newSince(earlier))
    if (done) return end(done)
  }
  // How a state was before matters only to a no: to a first request it is one, to a second one it may be the yes.
  const before =
    earlier ??
    (adds || browserMayRetry()
      ? await readBefore(async () => (await findStored(line, sent)).map(({ key }) => key))
      : [])
  // Nobody may look: then nobody can tell afterwards either.
  if (!before) return send()

  pendingWrites.keep(mark, adds ? before : [])
  try {
    return end({ reply: await send() })
  } catch (error) {
    if (isCanceled(error)) throw error
    const isNo = !isOutcomeUnknown(error)
    const looks = isNo
      ? [0]
      : isTimeout(error as HttpError)
        ? RECHECK_DELAYS_MS.slow
        : RECHECK_DELAYS_MS.broken
    if (!isNo || earlier || browserMayRetry())
      for (const ms of looks) {
        if (ms) await pause(ms)
        const found = await findSoon(adds || isNo ? before : [])
        if (found) return end(found)
      }
    // It has ended, and left nothing behind.
    if (isNo && !earlier) pendingWrites.forget(mark)
    throw error
  }
}

/** Looks before sending. Without any answer nothing is sent; where the server shows nothing, it is sent all the same. */
async function readBefore<Answer>(look: () => Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await look()
  } catch (error) {
    if (!isResponseLost(error) && !isCanceled(error)) return undefined
    throw Object.assign(error as HttpError, { isUnsent: true })
  }
}
