/*
 * Connects the printed claim form to the server: reading turns the order's claim into a paper, and
 * saving sends the paper back as fields of that same claim. The row from the last read is kept,
 * because saving needs its number and the values that the form doesn't show.
 */
import { shallowRef } from 'vue'
import type { AssistiveClaim } from '@bridge/server'
import { $dialog, ask } from '@/core'
import { useForm } from '@/shell/ui'
import type { OrderFacts } from '../order-facts'
import { CLAIM_LABELS, createClaimPaper, toServerFields } from './claim-paper'

/** The claim form of an order. Edits are saved to the claim. */
export function useClaimPaper(orderId: number, facts: OrderFacts, onSaved: () => void) {
  /** Null if the order has no claim. */
  const row = shallowRef<AssistiveClaim | null>(null)

  const form = useForm({
    async read(request) {
      const { data } = await ask('GET /assistanceClaimData/:orderId', { orderId }, request)
      // Only the first claim is used. Without one, the form still opens, filled from the order.
      row.value = data.at(0) ?? null
      return createClaimPaper(row.value ?? {}, facts)
    },
    labels: CLAIM_LABELS,
    async save(paper, request) {
      const claim = row.value
      if (claim) {
        await ask(
          'PUT /assistanceClaimData/:num',
          { num: claim.num, ...toServerFields(paper, claim) },
          request,
        )
        return true
      }
      // Without a claim there is nothing to update, and none is created here; false tells the form
      // that nothing was saved.
      const text = '저장할 청구 데이터가 없습니다. 먼저 청구 정보를 등록해주세요.'
      await $dialog.alert('warning', '알림', text, { button: '확인' })
      return false
    },
    failed: ['오류', '청구서 저장 중 오류가 발생했습니다.'],
    done() {
      onSaved()
      void $dialog.alert('success', '저장 완료', '청구서 내용이 저장되었습니다.', { brief: true })
      // Shows changes that colleagues have made meanwhile.
      void form.reload()
    },
  })
  return { row, form }
}
