import { ask, overwrite, pause } from '@/core'
import { digitsOf } from '@/core/text/digits'
import {
  infoOf,
  kindOf,
  parseRecord,
  previousKeys,
  SLOTS,
  storedIn,
  type DocumentOwner,
  type DocumentSlot,
  type IssuedDocument,
  type StoredDocument,
  type StoredDocuments,
} from './document'
import { documentKey, followsReported, isMarker, partOfInvoice, partOfKey } from './keys'
import { findDocument, isCancelled, isNotFound, keyOfRecord, listDocuments } from './relay'

/** Rejects if the claim or order can't be read. */
export async function storedDocuments({
  orderId,
  claimType,
  claimId,
}: DocumentOwner): Promise<StoredDocuments> {
  const named = claimType === 'diabetes' ? { diabetesDataId: claimId } : { claimId }
  const status = await ask(
    'GET /checkDocumentIssuance',
    { orderId, claimType, ...(claimId && named) },
    { silent: true },
  ).catch((error: unknown) => {
    if (isNotFound(error)) return {}
    throw error
  })
  return Object.fromEntries(SLOTS.map((slot) => [slot, storedIn(status, slot)])) as StoredDocuments
}

export function saveDocument(
  of: DocumentOwner,
  slot: DocumentSlot,
  fields: Partial<StoredDocument>,
): Promise<unknown> {
  const documentInfo = infoOf(slot, of, fields)
  const { orderId, claimType } = of
  return ask('PUT /updateClaimDocumentInfo', { orderId, claimType, documentInfo }, overwrite)
}

/** Removes a reserved key after the relay has rejected its document. */
export async function releaseKey(
  of: DocumentOwner,
  slot: DocumentSlot,
  key: string,
  before = '',
): Promise<void> {
  const current = await storedDocuments(of).catch(() => null)
  if (current?.[slot].key !== key || current[slot].number) return
  const marker = isMarker(before)
    ? before
    : followsReported(key)
      ? documentKey('TI', partOfKey(key), 'X')
      : ''
  await saveDocument(of, slot, { key: marker }).catch(() => {})
}

const RETRY_DELAYS_MS = [500, 2000]

/** Returns false if all attempts fail. */
export async function saveWithRetry(...document: Parameters<typeof saveDocument>): Promise<boolean> {
  for (const wait of [...RETRY_DELAYS_MS, 0]) {
    try {
      await saveDocument(...document)
      return true
    } catch (error) {
      console.error('문서 정보 업데이트 실패:', (error as Error).message)
      if (wait) await pause(wait)
    }
  }
  return false
}

/** A revocation is a separate document. Its key follows from the receipt's, so it can't be issued twice. */
export const revocationKey = (key: string): string => `CR_C${digitsOf(key) || Date.now()}`

/** Also true if it was cancelled on the relay's own pages. */
export async function isCancelledAtRelay({
  slot,
  key,
}: Pick<IssuedDocument, 'slot' | 'key'>): Promise<boolean> {
  if (!key) return false
  const kind = kindOf(slot)
  const [listed] = await listDocuments(kind, [key]).catch(() => [])
  if (listed && isCancelled(listed)) return true
  return kind === 'cashReceipt' && (await findDocument(kind, revocationKey(key)).catch(() => null)) !== null
}

/**
 * Removes a document from its claim or order, unless another one is stored there by now. If the tax office has it, a marker
 * remains in the key as a warning for the next invoice.
 */
export async function clearDocument(document: IssuedDocument, { isReported = false } = {}): Promise<boolean> {
  const { of, slot, key, number } = document
  const current = await storedDocuments(of).catch(() => null)
  if (current && (current[slot].key !== key || current[slot].number !== number)) return true
  const hasEarlier = isReported || followsReported(key)
  const marker = hasEarlier ? documentKey('TI', partOfInvoice(document), 'X') : ''
  return saveWithRetry(of, slot, { key: marker, number: '', date: '', amount: 0 })
}

/**
 * All documents of a kind that were issued for an order, newest first, including cancelled ones. The stored number may
 * belong to an earlier document, because a key is stored before its document is sent.
 */
async function documentsOfOrder(
  of: DocumentOwner,
  slot: DocumentSlot,
  stored: StoredDocument,
): Promise<IssuedDocument[]> {
  const keys = stored.key ? [stored.key, ...previousKeys(stored.key)] : []
  const listed = keys.length ? listDocuments(kindOf(slot), keys) : Promise.resolve([])
  const records = await listed.catch((error: Error) => {
    // A reserved key without a number: the document may exist.
    if (!stored.number) throw error
    console.error('팝빌 발행 내역 조회 실패:', error.message)
    return []
  })
  const documents = keys.flatMap((key): IssuedDocument[] => {
    const record = records.find((one) => keyOfRecord(one) === key)
    return record ? [{ of, slot, key, ...parseRecord(record), record }] : []
  })
  const newest = documents.find(({ key }) => key === stored.key)
  if (newest?.number && newest.number !== stored.number) await saveWithRetry(of, slot, newest)
  else if (stored.number && !documents.some(({ number }) => number === stored.number)) {
    // The relay doesn't return the document, or not its number yet.
    if (newest) newest.number = stored.number
    else documents.unshift({ of, slot, ...stored })
  }
  return documents
}

/**
 * The issued documents of a claim or an order. A stored key without a number is only reserved: if the relay has a document
 * with this key, its number is stored now.
 */
export async function issuedDocuments(of: DocumentOwner): Promise<IssuedDocument[]> {
  const stored = await storedDocuments(of)
  if (!of.claimId)
    return (await Promise.all(SLOTS.map((slot) => documentsOfOrder(of, slot, stored[slot])))).flat()
  const found = SLOTS.map(async (slot): Promise<IssuedDocument | null> => {
    const document = { of, slot, ...stored[slot] }
    if (!document.key || isMarker(document.key)) return document.number ? document : null
    let isUnread = false
    const record = await findDocument(kindOf(slot), document.key).catch((error: Error) => {
      // A reserved key without a number: the document may exist.
      if (!document.number) throw error
      console.error('팝빌 상세정보 조회 실패:', error.message)
      isUnread = true
      return null
    })
    if (!record && !document.number) return null
    if (!record && (await isCancelledAtRelay(document))) {
      // The claim boards show a document as long as its number is stored.
      await clearDocument(document)
      return null
    }
    if (!record) return isUnread ? { ...document, isUnread } : document
    if (document.number) return { ...document, record }
    const facts = parseRecord(record)
    await saveWithRetry(of, slot, { key: document.key, ...facts })
    return { ...document, ...facts, record }
  })
  return (await Promise.all(found)).filter((document) => document !== null)
}
