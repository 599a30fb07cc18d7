import { isCancelled, keyOfRecord, kindOf, listDocuments, type DocumentSlot } from '../issuing'
import { clearDocument } from '../issuing/records'
import type { BulkClaim } from './bulk-rows'

const SLOTS: DocumentSlot[] = ['taxInvoice', 'taxInvoice2', 'cashReceipt']

/** Removes documents that were cancelled on the relay's own pages, so that their claims can get new ones. */
export async function clearCancelled(claims: readonly BulkClaim[]): Promise<void> {
  const documents = claims.flatMap(({ claim, issued }) =>
    SLOTS.flatMap((slot) => {
      const document = issued[slot]
      const of = { orderId: claim.orderId, claimType: claim.claimType, claimId: claim.num }
      return document?.key ? [{ ...document, of, slot, issued }] : []
    }),
  )
  await Promise.all(
    (['taxInvoice', 'cashReceipt'] as const).map(async (kind) => {
      const own = documents.filter(({ slot }) => kindOf(slot) === kind)
      if (!own.length) return
      const listed = await listDocuments(
        kind,
        own.map(({ key }) => key),
      )
      const cancelled = new Set(listed.filter(isCancelled).map(keyOfRecord))
      for (const { issued, part: _, ...document } of own) {
        if (!cancelled.has(document.key)) continue
        issued[document.slot] = undefined
        // The claim boards show a document as long as its number is stored.
        await clearDocument(document)
      }
    }),
  )
}
