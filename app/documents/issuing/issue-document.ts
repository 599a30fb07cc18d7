import type { RelayDocument } from '@bridge/server'
import { failureReason, mayBeCarriedOut } from '@/core'
import { keyAfter, keysBefore, kindOf, storedOf } from './document'
import type { DocumentKind, DocumentOwner, DocumentSlot, IssuedDocument, StoredDocument } from './document'
import { isGone, noteDocument, noteSurely, pause, storedDocuments } from './records'
import { findDocument, refuseInDemo, registerDocument, type Papers } from './relay'

export interface Issued {
  /** "exists": it had been issued before, perhaps on another computer, and nothing was sent now. */
  outcome: 'issued' | 'exists'
  document: IssuedDocument
  /** False: the document is valid, but the claim or order does not show its number yet. */
  isNoted: boolean
}

const PREFIXES = { taxInvoice: 'TI', cashReceipt: 'CR', statement: 'ST' }
let lastKey = 0
/** No two are the same. */
export function documentKey(prefix: string): string {
  lastKey = Math.max(Date.now(), lastKey + 1)
  return prefix + lastKey
}

/** Long enough for another computer that began at the same moment to have written its key, too. */
const SETTLES_AFTER_MS = 300
const SHOWS_AFTER_MS = 1000

interface Reserved extends StoredDocument {
  /** Nothing can have been sent under this key. */
  isNew?: boolean
}

/**
 * The key under which this document is issued, or what there is already. It is written down before anything is sent:
 * whoever comes next, after a lost answer, a restart or on another computer, goes on under the same key, and the relay
 * takes a key once. `done` are documents that do not stand in the way.
 */
export async function reserveKey(
  slot: DocumentSlot,
  of: DocumentOwner,
  done: readonly StoredDocument[] = [],
  newKey = (last: string) => keyAfter(last) ?? documentKey(PREFIXES[kindOf(slot)]),
): Promise<Reserved> {
  const begun = Date.now()
  const read = async () => {
    const stored = (await storedDocuments(of))[slot]
    // Their number stands there until that of the new one is known.
    return done.some(({ number }) => number === stored.number) ? { ...stored, number: '' } : stored
  }
  const stored = await read()
  if (stored.number || (stored.key && !done.some(({ key }) => key === stored.key))) return stored
  const key = newKey(stored.key)
  await noteDocument(of, slot, { key })
  await pause(Math.max(SETTLES_AFTER_MS, 2 * (Date.now() - begun)))
  const kept = await read()
  return { ...kept, isNew: kept.key === key }
}

interface Sent {
  record: RelayDocument
  outcome: Issued['outcome']
}
const TRIES = 3

/**
 * Without an answer, the document is looked up, and sent again under its key. The browser, too, sends a second time when
 * a connection breaks: what stands under a key of our own is ours, also when the relay refuses it as known.
 */
async function sendUnder<Kind extends DocumentKind>(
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
      const isRefused = !mayBeCarriedOut(error)
      isUnsure ||= !isRefused
      const record = await findDocument(kind, key).catch(() => null)
      if (record) return { record, outcome: isUnsure ? 'issued' : 'exists' }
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
  const known = await findDocument(kind, key)
  if (known) return { record: known, outcome: 'exists' }
  try {
    return await sendUnder(kind, paper, key)
  } catch (error) {
    if (mayBeCarriedOut(error)) throw error
    // Another computer may be sending it just now.
    await pause(SHOWS_AFTER_MS)
    const record = await findDocument(kind, key)
    return record && { record, outcome: 'exists' }
  }
}

/**
 * Issues a document once, however often and wherever it is asked for. It asks first what exists, and stops when nobody
 * can say. `beside` are the issued documents to which the user wants another one.
 */
export async function issueDocument<Slot extends DocumentSlot>(
  slot: Slot,
  paper: Papers[Slot extends 'taxInvoice2' ? 'taxInvoice' : Slot],
  { of, beside = [] }: { of: DocumentOwner; beside?: readonly IssuedDocument[] },
): Promise<Issued> {
  refuseInDemo()
  const kind = kindOf(slot)
  const wanted = paper as Papers[DocumentKind]
  // A key of which the relay has not told can still be free: the document goes under it.
  const done: StoredDocument[] = beside.map((one) => (one.record ? one : { ...one, key: '' }))
  for (;;) {
    const { isNew, ...reserved } = await reserveKey(slot, of, done)
    const { key } = reserved
    if (reserved.number) {
      if (!(await isGone({ slot, key }))) {
        return { outcome: 'exists', document: { of, slot, ...reserved }, isNoted: true }
      }
      done.push(reserved)
      continue
    }
    // A key that follows another can be one that somebody else has found at the same moment.
    const sent = await (isNew
      ? sendUnder(kind, wanted, key, !keysBefore(key).length)
      : resume(kind, wanted, key))
    if (!sent) {
      done.push(reserved)
      continue
    }
    let { record } = sent
    if (!storedOf(record).number) {
      await pause(SHOWS_AFTER_MS)
      record = { ...record, ...(await findDocument(kind, key).catch(() => null)) }
    }
    const stored = { ...storedOf({ ...(paper as RelayDocument), ...record }), key }
    const isNoted = await noteSurely(of, slot, stored)
    return { outcome: sent.outcome, document: { of, slot, ...stored, record }, isNoted }
  }
}

const NOBODY_KNOWS =
  '발행 결과를 확인하지 못했습니다. 잠시 후 다시 발행을 누르면 같은 문서번호로 먼저 확인하므로 이중으로 발행되지 않습니다.'

/** What the user is told when `issueDocument` rejects. */
export const issuingFault = (error: unknown, fallback: string): string =>
  mayBeCarriedOut(error) ? NOBODY_KNOWS : failureReason(error, fallback)
