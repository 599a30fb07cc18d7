/*
 * Finishes work that was cut off when the program closed. After mounting, it looks in
 * `localStorage` for traces of each job, loads the module only if there are some, and resumes the
 * pending entries one after the other. The user is told about finished and refused work, while
 * other failures stay pending for a later attempt.
 */
import { defineComponent, onMounted } from 'vue'
import { $notify, failureReason, type ResumableJob } from '@/core'

/** Jobs that closing the program can interrupt, by their name in the storage. */
const jobs: Record<string, { title: string; load: () => Promise<ResumableJob> }> = {
  extension: {
    title: '대여 연장과 결제',
    load: async () => (await import('@/rentals/detail/extension')).extension,
  },
  collection: {
    title: '회수등록과 자동이체 해지',
    load: async () => (await import('@/orders/collection/collect')).collection,
  },
  accountPayment: {
    title: '발송한 가상계좌의 결제 이력',
    load: async () => (await import('@/payments/accounts/sent-payment')).accountPayment,
  },
  registration: {
    title: '환자 등록 단계 저장',
    load: async () => (await import('@/documents/messages/branch/register-patient')).stageUpdate,
  },
}

/** Renders nothing. Handles interrupted work when a user has signed in. */
export default defineComponent({
  setup() {
    onMounted(async () => {
      // Runs beside the jobs below and is not awaited, so a failure here does not hold them up.
      if (Object.keys(localStorage).some((key) => key.startsWith('cmsUnsent_')))
        void import('@/payments/withdrawals/unsent')
          .then(({ reportUnsent }) => reportUnsent())
          .catch((error) => console.error('보내지 않은 출금 확인 실패:', (error as Error).message))
      for (const [name, { title, load }] of Object.entries(jobs)) {
        if (!Object.keys(localStorage).some((key) => key.startsWith(`act_${name}_`))) continue
        // After a failed import `catch` returns undefined, so this job is skipped and the next one
        // still gets its turn.
        const job = await load().catch((error) => console.error(`${title} 재개 실패:`, error.message))
        if (!job) continue
        for (const id of job.pendingIds()) {
          try {
            // Tells the user only if `resume` reports that it has finished something.
            if (await job.resume(id))
              $notify('info', '중단되었던 작업을 마쳤습니다', `${title} (주문번호 ${Number.parseInt(id)})`)
          } catch (error) {
            console.error(`${title} 재개 실패:`, (error as Error).message)
            // The job can also be resumed on its own page, unless it was refused.
            if (job.pendingIds().includes(id)) continue
            const text = `${title} (주문번호 ${Number.parseInt(id)})\n${failureReason(error, '')}`
            $notify('warning', '중단되었던 작업을 마치지 못했습니다', text)
          }
        }
      }
    })
    return () => null
  },
})
