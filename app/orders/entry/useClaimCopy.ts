import { computed } from 'vue'
import { $apiUrls, $http, companyKey } from '@/core'
import {
  claimGroupsOf,
  followLines,
  nearestClaim,
  toClaimEntry,
  writtenClaim,
  type ClaimCopyEntry,
} from '../shared/claim-copy'
import { copyLines, copyOrderFields, fetchChoices, type OrderCopyHandoff } from './copied-order'
import { isSameCustomer } from './customer'
import type { OrderDraft } from './order-draft'
import type { OrderLines } from './useOrderLines'

/** An order that begins as a copy, and the oxygen claim that comes along. */
export function useClaimCopy(draft: OrderDraft, lines: OrderLines) {
  function initializeFromCopy({ order, products, claimHistory }: OrderCopyHandoff): void {
    copyOrderFields(draft, order)
    draft.store_products.splice(0, Infinity, ...copyLines(products))
    draft.store_products.forEach((line) => void fetchChoices(line))
    draft.isCopyMode = true
    const claim = nearestClaim(claimHistory ?? [], new Date())
    if (!claim) return
    const { name, number } = draft.client_data_obj
    draft.claimPatient = { name, number }
    draft.claimHistoryForCopy = [toClaimEntry(claim)]
  }

  function syncOxygenProductsToClaims() {
    if (draft.isCopyMode)
      draft.claimHistoryForCopy.forEach((claim) => followLines(claim, draft.store_products))
  }
  lines.onLinesChanged(syncOxygenProductsToClaims)

  /** A claim is its patient's. Whoever makes the order out to somebody else does not copy it. */
  const isClaimOfCustomer = computed(
    () => draft.claimPatient !== null && isSameCustomer(draft.claimPatient, draft.client_data_obj),
  )
  const selectedClaims = computed(() =>
    isClaimOfCustomer.value ? draft.claimHistoryForCopy.filter((claim) => claim._selected) : [],
  )

  async function createClaim(claim: ClaimCopyEntry, orderId: unknown): Promise<void> {
    const path = $apiUrls.corvanta
    const companykey = companyKey()
    const { data: reply } = await $http.post(
      `${path}/oxygenClaimData`,
      writtenClaim(claim, orderId, companykey),
      { silent: true },
    )
    if (reply.success !== true) throw new Error(reply.message || '청구 이력이 저장되지 않았습니다.')
    const { oxygenDataId } = reply.data
    for (const group of claimGroupsOf(claim)) {
      await $http
        .post(`${path}/claimGroup`, { oxygenDataId, companykey, ...group }, { silent: true })
        .catch((error: Error) => console.error('청구 그룹 등록 실패:', error.message))
    }
  }

  /** One record for each ticked claim, one after the other; a failure does not stop the next. */
  async function createClaimRecordsForCopy(orderId: unknown, claims = selectedClaims.value) {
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
