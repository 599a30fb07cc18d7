import { desktop } from '../environment'
import { pause } from '../pause'
import { HttpError, isCanceled, OUTCOME_UNKNOWN, refusalOf, RefusedPayload } from './error'
import { pendingWrites } from './pending-writes'
import type { AnyRetryPolicy } from './writes/retry-policy'

/** Error codes of the host when it could not connect to the server. */
const CONNECTION_FAILED =
  /\((ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ENETUNREACH|EHOSTUNREACH|ERR_(SSL|TLS)_\w+|\w*(CERT|SIGNATURE)\w*)\)$/

/** No response, or a 5xx: the server may have executed the request. */
export function isOutcomeUnknown(error: unknown): boolean {
  if (!(error instanceof HttpError)) return false
  const { response, cause, isUnsent, message } = error
  if (isUnsent || cause instanceof RefusedPayload) return false
  return !response || (response.status >= 500 && !CONNECTION_FAILED.test(message))
}

/** The outcome is unknown, and there is no message from the server either. */
export function isResponseLost(error: unknown): boolean {
  const { message } = refusalOf(error)
  return isOutcomeUnknown(error) && !isCanceled(error) && (!message || message === OUTCOME_UNKNOWN)
}

/** Reports an unknown outcome instead of "no connection". */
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
 * Sends a write. After a lost response it stays open until the server can no longer execute it, or until `policy` has found the
 * result. Rejects with a refusal, or with an error for which `isOutcomeUnknown` is true. Equal writes have the same `fingerprint`.
 * `wait` rejects if another user has signed in meanwhile.
 */
export async function sendWrite(
  policy: AnyRetryPolicy,
  input: unknown,
  fingerprint: string,
  send: () => Promise<unknown>,
  wait: (ms: number) => Promise<void>,
): Promise<unknown> {
  let openUntil = 0
  const attempt = () => {
    const sentAt = Date.now()
    return send().catch((error) => {
      openUntil = latestExecution(sentAt, error)
      throw error
    })
  }
  const isOpen = () => Date.now() < openUntil
  try {
    if (policy === 'idempotent' || policy === 'delete')
      return await sendTwice(attempt, () => openUntil > 0, policy === 'delete')
    if (typeof policy === 'string') return await attempt()
    return await inSequence(fingerprint, () =>
      sendAndVerify(policy, input, fingerprint, attempt, isOpen, wait),
    )
  } catch (error) {
    if (!isResponseLost(error)) throw error
    if (policy !== 'numbered' && isOpen()) await wait(openUntil - Date.now())
    throw asUnknownOutcome(error as HttpError)
  }
}

/** A slow server responds within a minute. After this time it has lost the request. */
export const REQUEST_LIFETIME_MS = 120_000
/** A connection that breaks this soon ends the request on the server, too. */
const QUICK_FAILURE_MS = 5000
/** The server may still be working: the host, the browser or a gateway (504) has stopped waiting for it. */
const isTimeout = ({ code, message, response, cause }: HttpError): boolean =>
  code === 'ECONNABORTED' ||
  message.endsWith('(timeout)') ||
  response?.status === 504 ||
  (cause instanceof HttpError && isTimeout(cause))
/** When a request that fails now with `error` can't be executed any more. 0: it has ended on the server, too. */
export const latestExecution = (sentAt: number, error: unknown): number =>
  isResponseLost(error) && (Date.now() - sentAt >= QUICK_FAILURE_MS || isTimeout(error as HttpError))
    ? sentAt + REQUEST_LIFETIME_MS
    : 0

/** Without the host, the browser may repeat a request when the connection breaks, and the page is not informed. */
const browserMayRetry = () => !desktop()

async function sendTwice(send: () => Promise<unknown>, wasSlow: () => boolean, isDelete: boolean) {
  const isGone = (error: unknown) =>
    isDelete && [404, 410].includes((error as HttpError).response?.status ?? 0)
  try {
    return await send()
  } catch (first) {
    if (isGone(first) && browserMayRetry()) return {}
    // A late retry could undo what a colleague has changed since.
    if (!isResponseLost(first) || (wasSlow() && !isDelete)) throw first
    return send().catch((error) => (isGone(error) ? {} : Promise.reject(error)))
  }
}

const inProgress = new Map<string, Promise<unknown>>()
/** Equal writes are sent one after the other. Otherwise the second would be taken for the first. */
async function inSequence(fingerprint: string, work: () => Promise<unknown>): Promise<unknown> {
  const before = inProgress.get(fingerprint)
  const mine = before ? before.then(work, work) : work()
  inProgress.set(fingerprint, mine)
  try {
    return await mine
  } finally {
    if (inProgress.get(fingerprint) === mine) inProgress.delete(fingerprint)
  }
}

/** A check that takes longer counts as failed. */
const CHECK_TIMEOUT_MS = 10_000
const LONGEST_PAUSE_MS = 10_000

type Key = string | number
type Done = { reply: unknown } | undefined

/** Stored records that match the request, with the responses that their senders would have received. */
async function findStored(policy: Exclude<AnyRetryPolicy, string>, input: unknown) {
  if ('isApplied' in policy)
    return (await policy.isApplied(input as never)) ? [{ key: 'applied', reply: {} }] : []
  const found = await ('findEqual' in policy ? policy.findEqual(input as never) : policy(input as never))
  return found.map((one) => (typeof one === 'object' ? one : { key: one, reply: {} }))
}

async function sendAndVerify(
  policy: Exclude<AnyRetryPolicy, string>,
  input: unknown,
  fingerprint: string,
  send: () => Promise<unknown>,
  isOpen: () => boolean,
  wait: (ms: number) => Promise<void>,
): Promise<unknown> {
  const newSince = async (before: readonly Key[]): Promise<Done> =>
    (await findStored(policy, input)).find(({ key }) => !before.includes(key))
  const findSoon = (before: readonly Key[]): Promise<Done> =>
    Promise.race([newSince(before), pause(CHECK_TIMEOUT_MS).then(() => undefined)]).catch(() => undefined)
  const end = (done: NonNullable<Done>) => {
    pendingWrites.remove(fingerprint)
    return done.reply
  }

  const isAddition = !('isApplied' in policy)
  /** A new equal record may be a colleague's. */
  const isAmbiguous = 'findEqual' in policy
  const openFor = pendingWrites.openUntil(fingerprint) - Date.now()
  if (openFor > 0) {
    // The program was restarted meanwhile.
    await wait(openFor)
    if (isAmbiguous) throw new HttpError(OUTCOME_UNKNOWN, { url: '' })
  }
  const earlier = pendingWrites.getNote<Key[]>(fingerprint)
  if (earlier && !isAmbiguous) {
    const done = await readBefore(() => newSince(earlier))
    if (done) return end(done)
  }
  // Only a refusal needs the state before: the browser may have repeated a request that was executed.
  const before =
    earlier ??
    (isAddition || browserMayRetry()
      ? await readBefore(async () => (await findStored(policy, input)).map(({ key }) => key))
      : [])
  // If the check is refused now, it would be refused afterwards, too.
  if (!before) return send()

  const known = isAddition ? before : []
  pendingWrites.add(fingerprint, known, Date.now() + REQUEST_LIFETIME_MS)
  try {
    return end({ reply: await send() })
  } catch (error) {
    if (isCanceled(error)) throw error
    const isRefusal = !isOutcomeUnknown(error)
    if (!isAmbiguous && (!isRefusal || earlier || browserMayRetry()))
      // At least twice: after a broken connection the server finishes soon.
      for (let ms = 1000, isLast = isRefusal; ; ms = Math.min(2 * ms, LONGEST_PAUSE_MS)) {
        const found = await findSoon(isRefusal ? before : known)
        if (found) return end(found)
        if (isLast) break
        await wait(ms)
        isLast = !isOpen()
      }
    // Refused, and nothing was stored.
    if (isRefusal && !earlier) pendingWrites.remove(fingerprint)
    else pendingWrites.add(fingerprint, known)
    throw error
  }
}

/** Checks before sending. Without a response nothing is sent. If the server refuses the check, the write is sent anyway. */
async function readBefore<Answer>(check: () => Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await check()
  } catch (error) {
    if (!isResponseLost(error) && !isCanceled(error)) return undefined
    throw Object.assign(error as HttpError, { isUnsent: true })
  }
}
