import type { TrashedOrder } from '@bridge/server'
import { computed, ref } from 'vue'
import { companyKey, $dialog, ask, isReported, isTokenValid, latest, onPageEvents, tellPage } from '@/core'

export function useOrderTrash() {
  const isLoading = ref(false)
  const failed = ref(false)
  const trashItems = ref<TrashedOrder[]>([])
  const trashCount = ref(0)
  const selectedIds = ref<number[]>([])
  const selectAllChecked = computed({
    get: () => trashItems.value.length > 0 && selectedIds.value.length === trashItems.value.length,
    set: (all) => (selectedIds.value = all ? trashItems.value.map(({ num }) => num) : []),
  })

  const newest = latest()
  async function loadTrashOrders(): Promise<void> {
    if (!isTokenValid() || !companyKey()) return
    isLoading.value = true
    failed.value = false
    try {
      const reply = await newest(ask('GET /orderTrash', {}, { silent: true, silentUnauthorized: true }))
      trashItems.value = reply.data
      trashCount.value = reply.trashCount ?? 0
    } catch (error) {
      failed.value = true
      console.error('[휴지통] 목록 로드 오류:', (error as Error).message)
    }
    isLoading.value = false
    selectedIds.value = []
  }

  onPageEvents({ 'refresh-order-trash': loadTrashOrders })

  /** One after the other; a refusal does not stop the rest. Null when the session ended, which the user knows. */
  async function forSelected(busy: string, send: (num: number) => Promise<unknown>) {
    const notice = $dialog.busy(busy)
    const count = { done: 0, failed: 0 }
    try {
      for (const num of [...selectedIds.value]) {
        const accepted = await send(num).then(
          () => true,
          (error) => {
            if (isReported(error)) throw error
            return false
          },
        )
        count[accepted ? 'done' : 'failed']++
      }
      return count
    } catch {
      return null
    } finally {
      notice.close()
    }
  }

  const alsoFailed = (failed: number) => (failed ? ` (${failed}건 실패)` : '')

  async function restoreSelected(): Promise<void> {
    const chosen = selectedIds.value.length
    if (!chosen) return
    const text = `선택한 ${chosen}건의 주문서를 복원하시겠습니까?`
    const question = { kind: 'question', title: '주문서 복원', text, ok: '복원', cancel: '취소' } as const
    if ((await $dialog.confirm(question)) !== 'ok') return
    const count = await forSelected('복원 중...', (id) =>
      ask('PUT /orderRestore/:id', { id }, { silent: true }),
    )
    if (!count) return
    const { done, failed } = count
    await (done
      ? $dialog.alert('success', '복원 완료', `${done}건의 주문서가 복원되었습니다.${alsoFailed(failed)}`)
      : $dialog.alert('error', '복원 실패', '주문서 복원 중 오류가 발생했습니다.'))
    tellPage('refresh-order-list')
    await loadTrashOrders()
  }

  async function permanentDeleteSelected(): Promise<void> {
    const chosen = selectedIds.value.length
    if (!chosen) return
    const text = `선택한 ${chosen}건의 주문서를 영구 삭제합니다.\n이 작업은 되돌릴 수 없습니다.`
    const question = { kind: 'warning', title: '영구 삭제', text, ok: '영구 삭제', cancel: '취소' } as const
    if ((await $dialog.confirm({ ...question, danger: true })) !== 'ok') return
    const count = await forSelected('영구 삭제 중...', (id) =>
      ask('DELETE /orderPermanent/:id', { id }, { silent: true }),
    )
    if (!count) return
    const { done, failed } = count
    await (done
      ? $dialog.alert(
          'success',
          '영구 삭제 완료',
          `${done}건의 주문서가 영구 삭제되었습니다.${alsoFailed(failed)}`,
        )
      : $dialog.alert('error', '삭제 실패', '주문서 영구 삭제 중 오류가 발생했습니다.'))
    await loadTrashOrders()
  }

  return {
    isLoading,
    failed,
    trashItems,
    trashCount,
    selectedIds,
    selectAllChecked,
    loadTrashOrders,
    restoreSelected,
    permanentDeleteSelected,
  }
}
