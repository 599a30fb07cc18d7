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

/** The papers of the order. Ticked ones go along with a claim. */
export function useDocuments(order: StoredOrderState) {
  const state = reactive({
    files: [] as OrderDocument[],
    /** Keys of the ticked ones. */
    ticked: new Set<string>(),
    phase: 'loading' as 'loading' | 'ready' | 'failed',
    /** How many are on their way. */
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

  /** Every file is a request of its own; one that fails is named, the others stay. Answers whether all are stored. */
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

  /** Takes the name without its ending, which stays. Answers whether the file bears it now. */
  async function rename({ key, fileName }: OrderDocument, typed: string): Promise<boolean> {
    const name = typed.trim()
    if (!name || name === nameWithoutExtension(fileName)) return false
    const ending = extensionOf(fileName)
    const wanted = ending ? `${name}.${fileName.slice(-ending.length)}` : name
    try {
      const { data } = await ask('PUT /orderImageUpdate', {
        orderId: order.id,
        imageKey: key,
        updateType: 'fileName',
        fileName: wanted,
      })
      replace(key, {
        fileName: wanted,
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
