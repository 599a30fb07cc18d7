import type { RelayDocument } from '@bridge/server'
import { $dialog, failureReason, isOutcomeUnknown, pause, RefusedPayload } from '@/core'
import type { OxygenKind } from '@/core/order/insured-share'
import { kindOf, nextKey, parseRecord, previousKeys } from './document'
import type { DocumentKind, DocumentOwner, DocumentSlot, IssuedDocument, StoredDocument } from './document'
import { documentKey, findBlockingInvoice, followsReported, isMarker, partOfKey } from './keys'
import { isCancelledAtRelay, releaseKey, saveDocument, saveWithRetry, storedDocuments } from './records'
import { findDocument, registerDocument, type Papers } from './relay'

export interface Issued {
  /** "exists": it was issued before, perhaps on another computer. Nothing was sent. */
  outcome: 'issued' | 'exists'
  document: IssuedDocument
  /** False: the document is valid, but the claim or order does not show its number yet. */
  isSaved: boolean
}

const PREFIXES = { taxInvoice: 'TI', cashReceipt: 'CR', statement: 'ST' }

/** Time for another computer that started simultaneously to store its key. */
const CONFLICT_DELAY_MS = 300
const RECHECK_DELAY_MS = 1000

const PENDING_TEXTS = {
  all: '이 청구의 세금계산서 한 장(동시발행)이 먼저 시작되었고, 발행되었는지 아직 확인되지 않았습니다.',
  home: '가정용 세금계산서 발행이 먼저 시작되었고, 발행되었는지 아직 확인되지 않았습니다.',
  mobile: '휴대용 세금계산서 발행이 먼저 시작되었고, 발행되었는지 아직 확인되지 않았습니다.',
}
/** Another invoice for the same device must be finished first. */
const pendingError = ({ key }: StoredDocument) =>
  new RefusedPayload(
    `${PENDING_TEXTS[partOfKey(key) ?? 'all']}\n이중 발행을 막기 위해 보내지 않았습니다. 같은 방식으로 다시 발행하거나, 10분 뒤에 다시 시도해주세요.`,
  )

interface Reserved extends StoredDocument {
  /** Nothing was sent with this key yet. */
  isNew?: boolean
  /** The key that was stored before. */
  before?: string
}
interface ReserveOptions {
  /** Existing documents that don't prevent a new one. */
  ignored?: readonly StoredDocument[]
  /** The device the invoice is for, null for all. */
  part?: OxygenKind | null
  newKey?: (last: string) => string
}

/**
 * Returns the key for a new document, or the existing document. The key is stored before anything is sent, and the relay
 * accepts it once: a retry after a lost response, after a restart or on another computer uses the same key. Rejects while
 * another invoice for the same device is pending.
 */
export async function reserveKey(
  slot: DocumentSlot,
  of: DocumentOwner,
  { ignored = [], part = null, newKey }: ReserveOptions = {},
): Promise<Reserved> {
  const prefix = PREFIXES[kindOf(slot)]
  const keyFor = (last: string) =>
    newKey?.(last) ??
    (of.claimId
      ? documentKey(prefix, part, followsReported(last) ? 'R' : '')
      : (nextKey(last) ?? documentKey(prefix)))
  const startedAt = Date.now()
  const read = async () => {
    const status = await storedDocuments(of)
    const stored = status[slot]
    // The old number stays stored until the new one is known.
    const isIgnored = ignored.some(({ number }) => number === stored.number)
    const pending = of.claimId ? findBlockingInvoice(status, slot, part) : undefined
    return { stored: isIgnored ? { ...stored, number: '' } : stored, pending }
  }
  const { stored, pending } = await read()
  if (stored.number) return stored
  if (pending) throw pendingError(pending)
  const canResume = stored.key && !isMarker(stored.key) && (!of.claimId || partOfKey(stored.key) === part)
  if (canResume && !ignored.some(({ key }) => key === stored.key)) return stored
  const key = keyFor(stored.key)
  await saveDocument(of, slot, { key })
  await pause(Math.max(CONFLICT_DELAY_MS, 2 * (Date.now() - startedAt)))
  const current = await read()
  if (current.pending) {
    // Another computer has started one simultaneously.
    if (current.stored.key === key) await saveDocument(of, slot, { key: stored.key })
    throw pendingError(current.pending)
  }
  return { ...current.stored, isNew: current.stored.key === key, before: stored.key }
}

interface Sent {
  record: RelayDocument
  outcome: Issued['outcome']
}
const MAX_ATTEMPTS = 3

/** The relay has rejected this attempt, but an earlier one may have succeeded. */
class OutcomeUnknownError extends Error {}
const isUnknown = (error: unknown) => error instanceof OutcomeUnknownError || isOutcomeUnknown(error)

/** A failed lookup doesn't prove that the document is missing. */
const checkRelay = (kind: DocumentKind, key: string) =>
  findDocument(kind, key).catch((error: Error) => {
    throw new OutcomeUnknownError(error.message)
  })

/**
 * Without a response, the document is looked up and sent again with its key. The browser also repeats requests after a
 * broken connection: a document with a key that only this computer uses is ours, even if the relay rejects the key as taken.
 */
async function sendWithKey<Kind extends DocumentKind>(
  kind: Kind,
  paper: Papers[Kind],
  key: string,
  isOwn = false,
): Promise<Sent> {
  let isOurs = isOwn
  for (let attempt = 1; ; attempt++) {
    try {
      return { record: await registerDocument(kind, paper, key), outcome: 'issued' }
    } catch (error) {
      const isRefused = !isOutcomeUnknown(error)
      isOurs ||= !isRefused
      const record = await findDocument(kind, key).catch(() => undefined)
      if (record) return { record, outcome: isOurs ? 'issued' : 'exists' }
      // The relay may have rejected the key as taken. Without a lookup this stays unknown.
      if (isRefused && record === undefined) throw new OutcomeUnknownError((error as Error).message)
      if (isRefused || attempt === MAX_ATTEMPTS) throw error
    }
  }
}

/** Retries with a key that was used before. Returns null if the relay rejects it, for example after a cancellation. */
async function resume<Kind extends DocumentKind>(
  kind: Kind,
  paper: Papers[Kind],
  key: string,
): Promise<Sent | null> {
  const known = await checkRelay(kind, key)
  if (known) return { record: known, outcome: 'exists' }
  try {
    return await sendWithKey(kind, paper, key)
  } catch (error) {
    if (isUnknown(error)) throw error
    // Another computer may be sending it at this moment.
    await pause(RECHECK_DELAY_MS)
    const record = await checkRelay(kind, key)
    return record && { record, outcome: 'exists' }
  }
}

interface IssueOptions {
  of: DocumentOwner
  beside?: readonly IssuedDocument[]
  /** The device the invoice is for, null for all. */
  part?: OxygenKind | null
}

/**
 * Issues a document once, even if several calls or computers request it. Rejects if existing documents can't be read.
 * `beside` holds issued documents to which the user wants another one.
 */
export async function issueDocument<Slot extends DocumentSlot>(
  slot: Slot,
  paper: Papers[Slot extends 'taxInvoice2' ? 'taxInvoice' : Slot],
  { of, beside = [], part = null }: IssueOptions,
): Promise<Issued> {
  const kind = kindOf(slot)
  const wanted = paper as Papers[DocumentKind]
  // Without a record, the key may be unused. Then the document gets this key.
  const ignored: StoredDocument[] = beside.map((one) => (one.record ? one : { ...one, key: '' }))
  for (;;) {
    const { isNew, before = '', ...reserved } = await reserveKey(slot, of, { ignored, part })
    const { key } = reserved
    if (reserved.number) {
      if (!(await isCancelledAtRelay({ slot, key }))) {
        return { outcome: 'exists', document: { of, slot, ...reserved }, isSaved: true }
      }
      ignored.push(reserved)
      continue
    }
    // Another computer may have computed the same next key.
    const sent = await (
      isNew ? sendWithKey(kind, wanted, key, !previousKeys(key).length) : resume(kind, wanted, key)
    ).catch(async (error: unknown) => {
      // After a clear rejection, the claim's other invoices are no longer blocked.
      if (of.claimId && !isUnknown(error)) await releaseKey(of, slot, key, before)
      throw error
    })
    if (!sent) {
      ignored.push(reserved)
      continue
    }
    let { record } = sent
    if (!parseRecord(record).number) {
      await pause(RECHECK_DELAY_MS)
      record = { ...record, ...(await findDocument(kind, key).catch(() => null)) }
    }
    const stored = { ...parseRecord({ ...(paper as RelayDocument), ...record }), key }
    const isSaved = await saveWithRetry(of, slot, stored)
    return { outcome: sent.outcome, document: { of, slot, ...stored, record }, isSaved }
  }
}

const OUTCOME_UNKNOWN =
  '발행 결과를 확인하지 못했습니다. 잠시 후 다시 발행을 누르면 같은 문서번호로 먼저 확인하므로 이중으로 발행되지 않습니다.'

/** Message for the user after `issueDocument` has rejected. */
export const issuingErrorText = (error: unknown, fallback: string): string =>
  isUnknown(error) ? OUTCOME_UNKNOWN : failureReason(error, fallback)

/** Never calls a document failed that may have been issued. */
export const showIssuingError = (error: unknown, fallback: string): Promise<void> =>
  $dialog.alert(
    isUnknown(error) ? 'warning' : 'error',
    isUnknown(error) ? '발행 여부 확인 필요' : '발행 실패',
    issuingErrorText(error, fallback),
  )
