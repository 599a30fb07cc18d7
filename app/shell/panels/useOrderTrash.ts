/*
 * Loads the orders in the trash and restores or permanently deletes the selected ones. `useList`
 * holds the rows and the selection, and each load also updates the total count. Both actions take
 * the same path: confirm, send one request per order behind a busy dialog, report the outcome,
 * then reload the trash.
 */
import { ref } from 'vue'
import {
  $dialog,
  ask,
  companyKey,
  emitPageEvent,
  isTokenValid,
  onPageEvents,
  reportRun,
  runEach,
  withBusyDialog,
} from '@/core'
import { useList } from '../ui'

/** The orders in the trash, loaded while the panel is visible. */
export function useOrderTrash(isVisible: () => boolean) {
  // Comes from the reply and not from the number of rows, so the two can differ; a reply without a
  // count gives 0.
  const trashCount = ref(0)
  const trash = useList({
    key: 'num',
    enabled: () => isVisible() && isTokenValid() && Boolean(companyKey()),
    failed: '휴지통을 불러오지 못했습니다.',
    async read(_, request) {
      const reply = await ask('GET /orderTrash', {}, { ...request, silentUnauthorized: true })
      trashCount.value = reply.trashCount ?? 0
      return reply.data
    },
  })
  // Lets other code on the page ask for a reload without a reference to this list.
  onPageEvents({ 'refresh-order-trash': () => trash.reload() })

  /** Runs one by one; a refusal does not stop the rest. Null if the session ended, which the user was told. */
  const forSelected = (busy: string, fault: string, send: (num: number) => Promise<unknown>) =>
    withBusyDialog(busy, '', () =>
      runEach(trash.selected, {
        // Names the order in the list of failures.
        name: ({ order_name }) => order_name || '-',
        fault,
        send: ({ num }) => send(num),
      }),
    ).catch(() => null)

  async function restoreSelected(): Promise<void> {
    const chosen = trash.selected.length
    if (!chosen) return
    const text = `선택한 ${chosen}건의 주문서를 복원하시겠습니까?`
    const question = { kind: 'question', title: '주문서 복원', text, ok: '복원', cancel: '취소' } as const
    if ((await $dialog.confirm(question)) !== 'ok') return
    const fault = '주문서 복원 중 오류가 발생했습니다.'
    const outcome = await forSelected('복원 중...', fault, (id) =>
      ask('PUT /orderRestore/:id', { id }, { silent: true }),
    )
    // Null means that the session ended. The user already knows, so there is no report and no
    // reload.
    if (!outcome) return
    await reportRun(outcome, {
      title: '복원 완료',
      summary: `${outcome.done}건의 주문서가 복원되었습니다.`,
      unit: '건',
      failed: { title: '복원 실패', summary: fault },
    })
    // Restored orders belong in the order list again, so it must load anew. Permanent deletion
    // sends no such event, as its orders do not return there.
    emitPageEvent('refresh-order-list')
    await trash.reload()
  }

  async function permanentDeleteSelected(): Promise<void> {
    const chosen = trash.selected.length
    if (!chosen) return
    const text = `선택한 ${chosen}건의 주문서를 영구 삭제합니다.\n이 작업은 되돌릴 수 없습니다.`
    const question = { kind: 'warning', title: '영구 삭제', text, ok: '영구 삭제', cancel: '취소' } as const
    if ((await $dialog.confirm({ ...question, danger: true })) !== 'ok') return
    const fault = '주문서 영구 삭제 중 오류가 발생했습니다.'
    const outcome = await forSelected('영구 삭제 중...', fault, (id) =>
      ask('DELETE /orderPermanent/:id', { id }, { silent: true }),
    )
    if (!outcome) return
    await reportRun(outcome, {
      title: '영구 삭제 완료',
      summary: `${outcome.done}건의 주문서가 영구 삭제되었습니다.`,
      unit: '건',
      failed: { title: '삭제 실패', summary: fault },
    })
    // Brings the rows in line with the server: deleted orders disappear, refused ones stay.
    await trash.reload()
  }

  return { trash, trashCount, restoreSelected, permanentDeleteSelected }
}
