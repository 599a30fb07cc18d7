import { isCancelled, keyOfRecord, kindOf, listDocuments, type DocumentSlot } from '../issuing'
import { clearDocument } from '../issuing/records'
import type { BulkClaim } from './bulk-rows'

const SLOTS: DocumentSlot[] = ['taxInvoice', 'taxInvoice2', 'cashReceipt']

/** Documents can be cancelled in the relay's own pages: their claims can be issued for again. One request for each kind. */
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
        // Boards go by the number of a claim.
        await clearDocument(document)
      }
    }),
  )
}
