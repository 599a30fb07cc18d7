/*
 * Copies an earlier order into the draft and later stores the ticked claims under the new order's
 * id. Filling the draft records whom it was copied from and puts in at most one claim, the one
 * nearestClaim picks for today. From then on line changes reach that claim through the
 * onLinesChanged hook, while the computed selection becomes empty once the customer differs or the
 * oxygen generator is gone. Creating the records needs an order id, so it comes after the order is
 * stored.
 */
import { computed } from 'vue'
import { ask } from '@/core'
import {
  claimGroupsOf,
  claimRecordOf,
  nearestClaim,
  syncWithLines,
  toClaimEntry,
  type ClaimCopyEntry,
} from '../shared/claim-copy'
import { copyLines } from '@/core/order/line-sources'
import { copyOrderFields, fetchChoices, type OrderCopyHandoff } from './copied-order'
import { isSameCustomer } from './customer'
import type { OrderDraft } from './order-draft'
import type { OrderLines } from './useOrderLines'

/** Fills the form from a copied order, and copies its oxygen claim. */
export function useClaimCopy(draft: OrderDraft, lines: OrderLines) {
  function initializeFromCopy({ order, eligibility, products, claimHistory }: OrderCopyHandoff): void {
    copyOrderFields(draft, order)
    draft.client_data_obj.eligibility = eligibility ?? ''
    // Replaces the contents but keeps the array, because useOrderLines holds a reference to this
    // same list.
    draft.store_products.splice(0, Infinity, ...copyLines(products))
    draft.store_products.forEach((line) => void fetchChoices(line))
    draft.isCopyMode = true
    const { name, number } = draft.client_data_obj
    // Taken after copyOrderFields and as a separate object, so that later edits of name or number
    // can be compared with the copied customer.
    draft.copiedFrom = { name, number }
    const claim = nearestClaim(claimHistory ?? [], new Date())
    if (claim) draft.claimHistoryForCopy = [toClaimEntry(claim)]
  }

  function syncOxygenProductsToClaims() {
    if (draft.isCopyMode)
      draft.claimHistoryForCopy.forEach((claim) => syncWithLines(claim, draft.store_products))
  }
  lines.onLinesChanged(syncOxygenProductsToClaims)

  /** A claim belongs to its patient, so it is not copied for another customer. */
  const isClaimOfCustomer = computed(
    () => draft.copiedFrom !== null && isSameCustomer(draft.copiedFrom, draft.client_data_obj),
  )
  /** An oxygen claim needs a concentrator. */
  const selectedClaims = computed(() =>
    isClaimOfCustomer.value && lines.hasOxygenGenerator.value
      ? draft.claimHistoryForCopy.filter((claim) => claim._selected)
      : [],
  )

  // The claim record goes first because its groups need the returned oxygenDataId. If it fails,
  // the error reaches the caller and counts as a failure; a failed group is logged and the next
  // one follows.
  async function createClaim(claim: ClaimCopyEntry, orderId: number): Promise<void> {
    const silent = { silent: true }
    const { data } = await ask('POST /oxygenClaimData', { orderId, ...claimRecordOf(claim) }, silent)
    for (const group of claimGroupsOf(claim)) {
      await ask('POST /claimGroup', { oxygenDataId: data.oxygenDataId, ...group }, silent).catch((error) =>
        console.error('청구 그룹 등록 실패:', (error as Error).message),
      )
    }
  }

  /** One record for each ticked claim, one after the other; a failure does not stop the next. */
  async function createClaimRecordsForCopy(orderId: number, claims = selectedClaims.value) {
    const result = { successCount: 0, failCount: 0 }
    for (const claim of claims) {
      try {
        await createClaim(claim, orderId)
        result.successCount++
      } catch (error) {
        console.error('청구 이력 복사 실패:', (error as Error).message)
        result.failCount++
      }
    }
    return result
  }

  return {
    initializeFromCopy,
    isClaimOfCustomer,
    selectedClaims,
    selectedClaimCount: computed(() => selectedClaims.value.length),
    createClaimRecordsForCopy,
  }
}
export type ClaimCopy = ReturnType<typeof useClaimCopy>
