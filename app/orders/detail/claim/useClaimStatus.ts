import { computed, reactive, ref, watch } from 'vue'
import { $dialog, $toast, ask, onPageEvents, showFailure } from '@/core'
import { CLAIM_DONE, CLAIM_REJECTED, CLAIM_STEPS } from '../../list/claim-status'
import type { StoredOrderState } from '../record/stored-order'
import type { Claim } from './useClaim'

export const CLAIM_STATES = [...CLAIM_STEPS, CLAIM_REJECTED]

interface Reject {
  rejectCategory: string
  rejectReason: string
}

/** What staff say of the order's claim, for the list of orders. It moves no claim. */
export function useClaimStatus(order: StoredOrderState, claim: Claim) {
  /** Chosen here since the order was read, or reached by its claims. */
  const chosen = ref<string | null>(null)
  watch(
    () => order.stored,
    ({ claim_display_status: now }, { claim_display_status: before }) => {
      chosen.value = null
      // A claim was taken back, or a colleague has said how it stands.
      if (now && before && now !== before) order.notify.claimStatusChanged(now)
    },
  )
  onPageEvents({
    'claim-display-status-completed': ({ orderIds = [] }) => {
      if (orderIds.includes(order.id)) chosen.value = CLAIM_DONE
    },
  })

  /** The reason is stored already, though the state is not: it is not asked for again. */
  let isReasonStored = false
  async function recordClaimReject(): Promise<boolean> {
    const { default: RejectForm } = await import('./RejectForm.vue')
    const facts = { orderId: order.id, claimType: claim.kind, claimDataId: claim.latest?.num ?? null }
    async function store(reject: Reject): Promise<boolean> {
      try {
        await ask('POST /claimReject', { ...facts, ...reject })
        return true
      } catch (error) {
        await showFailure(error, '반려 기록 실패', '처리 중 오류가 발생했습니다.')
        return false
      }
    }
    const look = { title: '반려 사유 기록', ok: '기록', cancel: '취소', width: '460px' }
    if (!(await $dialog.form<Reject>(RejectForm, {}, { ...look, store }))) return false
    void claim.loadRejects()
    $toast.success('반려 사유를 기록했습니다')
    return true
  }

  async function saveClaimDisplayStatus(status: string): Promise<void> {
    if (state.isSaving || status === state.current) return
    state.isSaving = true
    const before = chosen.value
    try {
      if (status === CLAIM_REJECTED && !isReasonStored) {
        isReasonStored = await recordClaimReject()
        if (!isReasonStored) return
      }
      chosen.value = status
      await ask('POST /updateClaimDisplayStatus', { orderId: order.id, status })
      isReasonStored = false
      order.notify.claimStatusChanged(status)
    } catch (error) {
      chosen.value = before
      await showFailure(error, '오류', '청구 상태 저장에 실패했습니다.')
    } finally {
      state.isSaving = false
    }
  }

  const state = reactive({
    current: computed((): string => chosen.value ?? (order.stored.claim_display_status || CLAIM_STATES[0])),
    isSaving: false,
    saveClaimDisplayStatus,
  })
  return state
}
