import type { RelayDocument } from '@bridge/server'
import { $dialog, failureReason, isOutcomeUnknown, RefusedPayload } from '@/core'
import type { OxygenKind } from './amounts'
import { kindOf, nextKey, parseRecord, previousKeys } from './document'
import type { DocumentKind, DocumentOwner, DocumentSlot, IssuedDocument, StoredDocument } from './document'
import { documentKey, findBlockingInvoice, followsReported, isMarker, partOfKey } from './keys'
import {
  isCancelledAtRelay,
  pause,
  releaseKey,
  saveDocument,
  saveWithRetry,
  storedDocuments,
} from './records'
import { findDocument, registerDocument, type Papers } from './relay'

export interface Issued {
  /** "exists": it had been issued before, perhaps on another computer, and nothing was sent now. */
  outcome: 'issued' | 'exists'
  document: IssuedDocument
  /** False: the document is valid, but the claim or order does not show its number yet. */
  isSaved: boolean
}

const PREFIXES = { taxInvoice: 'TI', cashReceipt: 'CR', statement: 'ST' }

/** Long enough for another computer that began at the same moment to have written its key, too. */
const SETTLES_AFTER_MS = 300
const SHOWS_AFTER_MS = 1000

const BEGUN = {
  all: '이 청구의 세금계산서 한 장(동시발행)이 먼저 시작되었고, 발행되었는지 아직 확인되지 않았습니다.',
  home: '가정용 세금계산서 발행이 먼저 시작되었고, 발행되었는지 아직 확인되지 않았습니다.',
  mobile: '휴대용 세금계산서 발행이 먼저 시작되었고, 발행되었는지 아직 확인되지 않았습니다.',
}
/** Something that was begun stands in the way of this invoice: it is to be ended first. */
const pendingError = ({ key }: StoredDocument) =>
  new RefusedPayload(
    `${BEGUN[partOfKey(key) ?? 'all']}\n이중 발행을 막기 위해 보내지 않았습니다. 같은 방식으로 다시 발행하거나, 10분 뒤에 다시 시도해주세요.`,
  )

interface Reserved extends StoredDocument {
  /** Nothing can have been sent under this key. */
  isNew?: boolean
  /** What stood there before. */
  before?: string
}
interface ReserveOptions {
  /** Documents that do not stand in the way. */
  done?: readonly StoredDocument[]
  /** Of two devices the one that the invoice is for. */
  part?: OxygenKind | null
  newKey?: (last: string) => string
}

/**
 * The key under which this document is issued, or what there is already. It is written down before anything is sent:
 * whoever comes next, after a lost answer, a restart or on another computer, goes on under the same key, and the relay
 * takes a key once. It rejects while another invoice over the same is under way.
 */
export async function reserveKey(
  slot: DocumentSlot,
  of: DocumentOwner,
  { done = [], part = null, newKey }: ReserveOptions = {},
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
    // Their number stands there until that of the new one is known.
    const isDone = done.some(({ number }) => number === stored.number)
    const begun = of.claimId ? findBlockingInvoice(status, slot, part) : undefined
    return { stored: isDone ? { ...stored, number: '' } : stored, begun }
  }
  const { stored, begun } = await read()
  if (stored.number) return stored
  if (begun) throw pendingError(begun)
  const goesOn = stored.key && !isMarker(stored.key) && (!of.claimId || partOfKey(stored.key) === part)
  if (goesOn && !done.some(({ key }) => key === stored.key)) return stored
  const key = keyFor(stored.key)
  await saveDocument(of, slot, { key })
  await pause(Math.max(SETTLES_AFTER_MS, 2 * (Date.now() - startedAt)))
  const kept = await read()
  if (kept.begun) {
    // Begun on another computer at the same moment.
    if (kept.stored.key === key) await saveDocument(of, slot, { key: stored.key })
    throw pendingError(kept.begun)
  }
  return { ...kept.stored, isNew: kept.stored.key === key, before: stored.key }
}

interface Sent {
  record: RelayDocument
  outcome: Issued['outcome']
}
const TRIES = 3

/** Refused, and nobody can say whether an earlier try has come to be. */
class OutcomeUnknownError extends Error {}
const isUnknown = (error: unknown) => error instanceof OutcomeUnknownError || isOutcomeUnknown(error)

/** A look-up that is refused is no "no" either: nothing that was begun ends by it. */
const checkRelay = (kind: DocumentKind, key: string) =>
  findDocument(kind, key).catch((error: Error) => {
    throw new OutcomeUnknownError(error.message)
  })

/**
 * Without an answer, the document is looked up, and sent again under its key. The browser, too, sends a second time when
 * a connection breaks: what stands under a key of our own is ours, also when the relay refuses it as known.
 */
async function sendWithKey<Kind extends DocumentKind>(
  kind: Kind,
  paper: Papers[Kind],
  key: string,
  isOwn = false,
): Promise<Sent> {
  let isUnsure = isOwn
  for (let attempt = 1; ; attempt++) {
    try {
      return { record: await registerDocument(kind, paper, key), outcome: 'issued' }
    } catch (error) {
      const isRefused = !isOutcomeUnknown(error)
      isUnsure ||= !isRefused
      const record = await findDocument(kind, key).catch(() => undefined)
      if (record) return { record, outcome: isUnsure ? 'issued' : 'exists' }
      // A no may mean that the key is known: only a look tells.
      if (isRefused && record === undefined) throw new OutcomeUnknownError((error as Error).message)
      if (isRefused || attempt === TRIES) throw error
    }
  }
}

/** Goes on under a key that was used before; null when it leads to nothing, as that of a cancelled document. */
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
    // Another computer may be sending it just now.
    await pause(SHOWS_AFTER_MS)
    const record = await checkRelay(kind, key)
    return record && { record, outcome: 'exists' }
  }
}

interface IssueOptions {
  of: DocumentOwner
  beside?: readonly IssuedDocument[]
  /** Of a claim's two devices the one that this invoice is for; null is for all. */
  part?: OxygenKind | null
}

/**
 * Issues a document once, however often and wherever it is asked for. It asks first what exists, and stops when nobody
 * can say. `beside` are the issued documents to which the user wants another one.
 */
export async function issueDocument<Slot extends DocumentSlot>(
  slot: Slot,
  paper: Papers[Slot extends 'taxInvoice2' ? 'taxInvoice' : Slot],
  { of, beside = [], part = null }: IssueOptions,
): Promise<Issued> {
  const kind = kindOf(slot)
  const wanted = paper as Papers[DocumentKind]
  // A key of which the relay has not told can still be free: the document goes under it.
  const done: StoredDocument[] = beside.map((one) => (one.record ? one : { ...one, key: '' }))
  for (;;) {
    const { isNew, before = '', ...reserved } = await reserveKey(slot, of, { done, part })
    const { key } = reserved
    if (reserved.number) {
      if (!(await isCancelledAtRelay({ slot, key }))) {
        return { outcome: 'exists', document: { of, slot, ...reserved }, isSaved: true }
      }
      done.push(reserved)
      continue
    }
    // A key that follows another can be one that somebody else has found at the same moment.
    const sent = await (
      isNew ? sendWithKey(kind, wanted, key, !previousKeys(key).length) : resume(kind, wanted, key)
    ).catch(async (error: unknown) => {
      // A clear no ends what was begun, and the claim's other invoices are free again.
      if (of.claimId && !isUnknown(error)) await releaseKey(of, slot, key, before)
      throw error
    })
    if (!sent) {
      done.push(reserved)
      continue
    }
    let { record } = sent
    if (!parseRecord(record).number) {
      await pause(SHOWS_AFTER_MS)
      record = { ...record, ...(await findDocument(kind, key).catch(() => null)) }
    }
    const stored = { ...parseRecord({ ...(paper as RelayDocument), ...record }), key }
    const isSaved = await saveWithRetry(of, slot, stored)
    return { outcome: sent.outcome, document: { of, slot, ...stored, record }, isSaved }
  }
}

const NOBODY_KNOWS =
  '발행 결과를 확인하지 못했습니다. 잠시 후 다시 발행을 누르면 같은 문서번호로 먼저 확인하므로 이중으로 발행되지 않습니다.'

/** What the user is told when `issueDocument` rejects. */
export const issuingErrorText = (error: unknown, fallback: string): string =>
  isUnknown(error) ? NOBODY_KNOWS : failureReason(error, fallback)

/** The same as a dialog: what may have been issued is not called failed. */
export const showIssuingError = (error: unknown, fallback: string): Promise<void> =>
  $dialog.alert(
    isUnknown(error) ? 'warning' : 'error',
    isUnknown(error) ? '발행 여부 확인 필요' : '발행 실패',
    issuingErrorText(error, fallback),
  )
