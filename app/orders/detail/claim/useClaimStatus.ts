import { computed, reactive, ref, watch } from 'vue'
import { $dialog, $toast, ask, onPageEvents, showFailure } from '@/core'
import { CLAIM_DONE, CLAIM_REJECTED, CLAIM_STEPS } from '../../list/claim-status'
import type { OrderEditor } from '../record/order-editor'
import type { Claim } from './useClaim'

export const CLAIM_STATES = [...CLAIM_STEPS, CLAIM_REJECTED]

interface Reject {
  rejectCategory: string
  rejectReason: string
}

/** The claim status that staff set for the order list. It doesn't change the claim's stage. */
export function useClaimStatus(order: OrderEditor, claim: Claim) {
  /** Set by the user or by completed claims since the order was loaded. */
  const chosen = ref<string | null>(null)
  watch(
    () => order.stored,
    ({ claim_display_status: now }, { claim_display_status: before }) => {
      chosen.value = null
      // A claim was withdrawn, or a colleague has changed the status.
      if (now && before && now !== before) order.notify.claimStatusChanged(now)
    },
  )
  onPageEvents({
    'claim-display-status-completed': ({ orderIds = [] }) => {
      if (!orderIds.includes(order.id)) return
      chosen.value = CLAIM_DONE
      order.notify.claimStatusChanged(CLAIM_DONE)
    },
  })

  /** If only the status fails to be stored, the user isn't asked for the reason again. */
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
    const texts = { title: '반려 사유 기록', ok: '기록', cancel: '취소', width: '460px' }
    if (!(await $dialog.form<Reject>(RejectForm, {}, { ...texts, store }))) return false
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
