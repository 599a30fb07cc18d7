import { defineComponent, onMounted } from 'vue'
import { $notify, type ResumableJob } from '@/core'

/** Acts that the end of the program can interrupt, by the name under which they are kept. */
const acts: Record<string, { title: string; load: () => Promise<ResumableJob> }> = {
  extension: {
    title: '대여 연장과 결제',
    load: async () => (await import('./rentals/detail/extension')).extension,
  },
}

/** Shows nothing: it is there with every signed-in user, and does the rest of what was interrupted. */
export default defineComponent({
  setup() {
    onMounted(async () => {
      if (Object.keys(localStorage).some((key) => key.startsWith('cmsUnsent_')))
        void import('./payments/withdrawals/unsent')
          .then(({ reportUnsent }) => reportUnsent())
          .catch((error) => console.error('보내지 않은 출금 확인 실패:', (error as Error).message))
      for (const [name, { title, load }] of Object.entries(acts)) {
        if (!Object.keys(localStorage).some((key) => key.startsWith(`act_${name}_`))) continue
        const act = await load()
        for (const orderId of act.pendingIds()) {
          try {
            if (await act.resume(orderId))
              $notify('info', `중단되었던 작업을 마쳤습니다`, `${title} (주문번호 ${orderId})`)
          } catch (error) {
            // It waits on its own page.
            console.error(`${title} 재개 실패:`, (error as Error).message)
          }
        }
      }
    })
    return () => null
  },
})
