import { isReported } from '@/core'
import { storeOrderDocument } from '@/core/order/order-documents'
import { guessDocumentType } from './documents'

/**
 * Stores files with an order, one after the other. The server lists the newest document first, so the last file goes first.
 * Returns the failures.
 */
export async function storeDocuments(
  orderId: number,
  files: readonly File[],
): Promise<{ name: string; error: unknown }[]> {
  const failures: { name: string; error: unknown }[] = []
  for (const file of [...files].reverse()) {
    try {
      await storeOrderDocument(orderId, file, guessDocumentType(file.name), { silent: true })
    } catch (error) {
      failures.unshift({ name: file.name, error })
      // The session has ended.
      if (isReported(error)) break
    }
  }
  return failures
}
