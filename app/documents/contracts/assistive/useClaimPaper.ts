import { shallowRef } from 'vue'
import type { AssistiveClaim } from '@bridge/server'
import { $dialog } from '@/core'
import { useForm } from '@/shell/ui'
import type { OrderFacts } from '../order-facts'
import { claimPaper, readClaimPaper, saveClaimPaper, type ClaimPaper } from './claim-paper'

/** The claim of an order on its paper; what is corrected there is stored with the claim. */
export function useClaimPaper(orderId: number, facts: OrderFacts, stored: () => void) {
  /** Null as long as no claim has been entered. */
  const row = shallowRef<AssistiveClaim | null>(null)
  let before: ClaimPaper = claimPaper({}, facts)

  const form = useForm({
    comparesInSave: true,
    async read() {
      const claim = await readClaimPaper(orderId, facts)
      row.value = claim.row
      return (before = claim.paper)
    },
    async save(typed) {
      if (row.value && (await saveClaimPaper(orderId, facts, before, typed))) return true
      const text = '저장할 청구 데이터가 없습니다. 먼저 청구 정보를 등록해주세요.'
      await $dialog.alert('warning', '알림', text, { button: '확인' })
      return false
    },
    failed: ['오류', '청구서 저장 중 오류가 발생했습니다.'],
    done() {
      stored()
      void $dialog.alert('success', '저장 완료', '청구서 내용이 저장되었습니다.', { brief: true })
      // What a colleague has changed meanwhile stands on the sheet from now on.
      void form.reload()
    },
  })
  return { row, form }
}
