import type { Input, PathName, Reply } from '@bridge/server'
import { pause } from '../pause'
import { companyKey } from '../session/global-state'
import { session } from '../session/session'
import type { EditRequest, NeedsComparison } from './edits'
import { CanceledError, isCanceled, type HttpError } from './error'
import { reportServerFailure } from './failure-notice'
import { fingerprintOf } from './pending-writes'
import { sendRequest, type AskOptions } from './send-request'
import { editKey, sendAwaited } from './waiting'
import { sendWrite } from './write'
import { retryPolicyOf } from './writes'
import type { AnyRetryPolicy } from './writes/retry-policy'

export type { AskOptions }

/**
 * Sends a request to the central server: `const { data } = await ask('GET /getAllFeedbacks', {}, { silent: true })`. The
 * response comes without its envelope. Every failure rejects with an `HttpError`. After a lost response to a write,
 * `writes/` says how to find out whether it was executed. A path that edits a stored record needs an `EditRequest`.
 */
export async function ask<On extends PathName>(
  on: On,
  input: Input<On>,
  ...[options = {}]: NeedsComparison<On> extends true
    ? [options: EditRequest & AskOptions]
    : [options?: AskOptions]
): Promise<Reply<On>> {
  const retryPolicy = retryPolicyOf(on)
  try {
    if (retryPolicy !== 'read') return await write(on, input, options, retryPolicy)
    return await sendAwaited(null, (end) => {
      const signal = end && options.signal ? AbortSignal.any([end, options.signal]) : (end ?? options.signal)
      return sendRequest(on, input, { ...options, signal, silent: true })
    })
  } catch (error) {
    if (!options.silent && !options.signal?.aborted && !isCanceled(error))
      reportServerFailure(error as HttpError)
    throw error
  }
}

async function write<On extends PathName>(
  on: On,
  input: Input<On>,
  options: AskOptions,
  retryPolicy: AnyRetryPolicy,
): Promise<Reply<On>> {
  const isCompared = options.edit === 'compared'
  const { number } = session
  const assertSameUser = () => {
    if (session.number !== number) throw new CanceledError({ url: on })
  }
  const send = async () => {
    assertSameUser()
    return sendRequest(on, input, { ...options, silent: true }, true)
  }
  const { subject } = options
  const fingerprint = fingerprintOf(companyKey(), on, input, ...(subject ? [subject] : []))
  // The caller compares again before it retries.
  const policy = isCompared && typeof retryPolicy === 'string' ? 'manual' : retryPolicy
  const wait = (ms: number) => pause(ms).then(assertSameUser)
  return sendAwaited(
    isCompared ? editKey(on, input) : fingerprint,
    () => sendWrite(policy, input, fingerprint, send, wait) as Promise<Reply<On>>,
  )
}
