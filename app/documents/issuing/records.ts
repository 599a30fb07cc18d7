import { ask, overwrite } from '@/core'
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

export const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

/** What the claim or order keeps; rejects when that cannot be read. */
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

/** What was begun under this key has ended in nothing. */
export async function releaseKey(
  of: DocumentOwner,
  slot: DocumentSlot,
  key: string,
  before = '',
): Promise<void> {
  const kept = await storedDocuments(of).catch(() => null)
  if (kept?.[slot].key !== key || kept[slot].number) return
  const note = isMarker(before) ? before : followsReported(key) ? documentKey('TI', partOfKey(key), 'X') : ''
  await saveDocument(of, slot, { key: note }).catch(() => {})
}

const NOTE_PAUSES = [500, 2000]

/** Tries until it is written; false when it never was. */
export async function saveWithRetry(...document: Parameters<typeof saveDocument>): Promise<boolean> {
  for (const wait of [...NOTE_PAUSES, 0]) {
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

/** A revocation is a document of its own, always under the same key: it cannot be made twice. */
export const revocationKey = (key: string): string => `CR_C${digitsOf(key) || Date.now()}`

/** Whether the relay itself says that the document was cancelled, here or elsewhere. */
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
 * Another document may stand in its place by now. Of one that the tax office has, a note stays with the claim: whoever issues
 * the next one must know.
 */
export async function clearDocument(document: IssuedDocument, { isReported = false } = {}): Promise<boolean> {
  const { of, slot, key, number } = document
  const kept = await storedDocuments(of).catch(() => null)
  if (kept && (kept[slot].key !== key || kept[slot].number !== number)) return true
  const hasEarlier = isReported || followsReported(key)
  const note = hasEarlier ? documentKey('TI', partOfInvoice(document), 'X') : ''
  return saveWithRetry(of, slot, { key: note, number: '', date: '', amount: 0 })
}

/**
 * All documents of a kind that were issued for an order, the newest first, cancelled ones too. The stored number can be
 * that of an earlier one: the key is written down before its document is sent.
 */
async function documentsOfOrder(
  of: DocumentOwner,
  slot: DocumentSlot,
  stored: StoredDocument,
): Promise<IssuedDocument[]> {
  const keys = stored.key ? [stored.key, ...previousKeys(stored.key)] : []
  const listed = keys.length ? listDocuments(kindOf(slot), keys) : Promise.resolve([])
  const records = await listed.catch((error: Error) => {
    // One was begun: whether it has come to be is unknown, and not "no".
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
    // The relay does not tell of it, or not of its number yet.
    if (newest) newest.number = stored.number
    else documents.unshift({ of, slot, ...stored })
  }
  return documents
}

/**
 * What is issued for a claim or an order. A key alone was reserved for a document: the relay knows whether it has come to
 * be, and what is missing of it is written down now.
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
      // It was begun: whether it has come to be is unknown, and not "no".
      if (!document.number) throw error
      console.error('팝빌 상세정보 조회 실패:', error.message)
      isUnread = true
      return null
    })
    if (!record && !document.number) return null
    if (!record && (await isCancelledAtRelay(document))) {
      // Boards go by the number of a claim.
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
