import { computed, reactive } from 'vue'
import { guessDocumentType } from '@/claims'
import { $dialog, $toast, ask, failureReason, isReported, latest, showFailure, saveFile } from '@/core'
import {
  extensionOf,
  nameWithoutExtension,
  readOrderDocuments,
  storeOrderDocument,
  type OrderDocument,
} from '@/core/order/order-documents'
import type { StoredOrderState } from '../record/stored-order'

/** The documents of the order. Ticked ones are sent with a claim. */
export function useDocuments(order: StoredOrderState) {
  const state = reactive({
    files: [] as OrderDocument[],
    /** Keys of documents. */
    ticked: new Set<string>(),
    phase: 'loading' as 'loading' | 'ready' | 'failed',
    /** Number of files. */
    uploading: 0,
    selected: computed((): OrderDocument[] => state.files.filter(({ key }) => state.ticked.has(key))),
    load,
    add,
    rename,
    setType,
    save,
    remove,
    toggle: (key: string) => void (state.ticked.delete(key) || state.ticked.add(key)),
    toggleAll() {
      const all = state.selected.length < state.files.length ? state.files : []
      state.ticked = new Set(all.map(({ key }) => key))
    },
  })

  const newest = latest()
  async function load(): Promise<void> {
    try {
      state.files = await newest(readOrderDocuments(order.id, { silent: true }))
      state.phase = 'ready'
    } catch (error) {
      console.error('파일 조회 중 오류:', (error as Error).message)
      if (state.phase === 'loading') state.phase = 'failed'
    }
  }
  void load()

  /** Stores each file separately and reports those that failed. Returns whether all are stored. */
  async function add(files: readonly File[]): Promise<boolean> {
    state.uploading += files.length
    const failures: string[] = []
    let isOver = false
    await Promise.all(
      files.map(async (file) => {
        try {
          await storeOrderDocument(order.id, file, guessDocumentType(file.name), { silent: true })
        } catch (error) {
          isOver ||= isReported(error)
          failures.push(`${file.name}: ${failureReason(error, '파일 업로드 중 오류가 발생했습니다.')}`)
        }
        state.uploading--
      }),
    )
    if (isOver) return false
    await load()
    if (failures.length) await $dialog.alert('error', '파일 업로드 실패', failures.join('\n'))
    else await $dialog.alert('success', '파일 등록 완료', '파일이 성공적으로 등록되었습니다.')
    return !failures.length
  }

  const replace = (key: string, fields: Partial<OrderDocument>) => {
    state.files = state.files.map((file) => (file.key === key ? { ...file, ...fields } : file))
    if (fields.key && fields.key !== key && state.ticked.delete(key)) state.ticked.add(fields.key)
  }

  /** `typed`: the new name without the extension, which stays. Returns whether the file was renamed. */
  async function rename({ key, fileName }: OrderDocument, typed: string): Promise<boolean> {
    const name = typed.trim()
    if (!name || name === nameWithoutExtension(fileName)) return false
    const extension = extensionOf(fileName)
    const newName = extension ? `${name}.${fileName.slice(-extension.length)}` : name
    try {
      const { data } = await ask('PUT /orderImageUpdate', {
        orderId: order.id,
        imageKey: key,
        updateType: 'fileName',
        fileName: newName,
      })
      replace(key, {
        fileName: newName,
        ...(data?.key && { key: data.key }),
        ...(data?.url && { url: data.url }),
      })
      const description = '파일명이 성공적으로 변경되었습니다.'
      $toast.success('파일명 변경 완료', description)
      return true
    } catch (error) {
      await showFailure(error, '파일명 변경 실패', '파일명 변경 중 오류가 발생했습니다.')
      return false
    }
  }

  async function setType({ key, fileName, documentType }: OrderDocument, type: string): Promise<void> {
    if (type === documentType) return
    replace(key, { documentType: type })
    try {
      const change = { orderId: order.id, imageKey: key, updateType: 'tag', tag: type, fileName } as const
      await ask('PUT /orderImageUpdate', change)
    } catch (error) {
      replace(key, { documentType })
      if (isReported(error)) return
      $toast.error('서류 유형 변경 실패', failureReason(error, '잠시 후 다시 시도하세요.'))
    }
  }

  async function save({ fileName, url }: OrderDocument): Promise<void> {
    if (!url) return $dialog.alert('warning', '다운로드 실패', '파일 URL을 찾을 수 없습니다.')
    try {
      const reply = await fetch(url)
      if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
      await saveFile(fileName || 'download', await reply.blob())
    } catch (error) {
      console.error('파일 다운로드 중 오류:', (error as Error).message)
      await $dialog.alert('error', '다운로드 실패', '파일 다운로드 중 오류가 발생했습니다.')
    }
  }

  async function remove({ key }: OrderDocument): Promise<void> {
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '삭제 확인',
      text: '문서를 삭제하시겠습니까?',
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer !== 'ok') return
    try {
      await ask('POST /orderImageDelete', { orderId: order.id, imageKey: key })
    } catch (error) {
      return showFailure(error, '삭제 실패', '문서 삭제 중 오류가 발생했습니다.')
    }
    state.files = state.files.filter((file) => file.key !== key)
    state.ticked.delete(key)
    await $dialog.alert('success', '성공', '파일이 성공적으로 삭제되었습니다.')
    void load()
    order.notify.imagesUploaded()
  }

  return state
}
export type Documents = ReturnType<typeof useDocuments>
