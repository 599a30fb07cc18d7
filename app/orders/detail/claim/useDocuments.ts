/*
 * Keeps the list of an order's documents and which of them are ticked, and uploads, renames,
 * classifies, downloads and deletes them. Names and types both go through `change`, which compares
 * what the user saw with what is stored now, so that a colleague's edit isn't replaced unasked.
 * Ticks are kept by ID apart from the files, so they survive a reload. When a change fails, the
 * list is loaded again to match the server.
 */
import { computed, reactive } from 'vue'
import { storeDocuments } from '@/claims'
import {
  $dialog,
  $toast,
  ask,
  downloadFile,
  failureReason,
  isReported,
  latest,
  saveText,
  showFailure,
  type EditRequest,
} from '@/core'
import {
  extensionOf,
  fetchDocument,
  nameWithoutExtension,
  readOrderDocuments,
  type OrderDocument,
} from '@/core/order/order-documents'
import type { OrderEditor } from '../record/order-editor'

/** The documents of the order. Ticked ones are sent with a claim. */
export function useDocuments(order: OrderEditor) {
  // `selected` has the order of `files`, not that of ticking, and an ID whose file is gone has no
  // effect on it.
  const state = reactive({
    files: [] as OrderDocument[],
    /** IDs of documents. */
    ticked: new Set<OrderDocument['id']>(),
    phase: 'loading' as 'loading' | 'ready' | 'failed',
    /** Number of files. */
    uploading: 0,
    selected: computed((): OrderDocument[] => state.files.filter(({ id }) => state.ticked.has(id))),
    load,
    add,
    rename,
    setType,
    save,
    remove,
    // `delete` returns true if the ID was ticked, so `add` runs only if it wasn't.
    toggle: ({ id }: OrderDocument) => void (state.ticked.delete(id) || state.ticked.add(id)),
    toggleAll() {
      // With 2 of 3 ticked, this ticks all 3; with 3 of 3, none.
      const all = state.selected.length < state.files.length ? state.files : []
      state.ticked = new Set(all.map(({ id }) => id))
    },
  })

  // One for all calls of `load`, so that it can tell the latest request from older ones.
  const newest = latest()
  async function load(): Promise<void> {
    try {
      state.files = await newest(readOrderDocuments(order.id, { silent: true }))
      state.phase = 'ready'
    } catch (error) {
      console.error('파일 조회 중 오류:', (error as Error).message)
      // A failed reload keeps the files already shown; only the first load ends in 'failed'.
      if (state.phase === 'loading') state.phase = 'failed'
    }
  }
  void load()

  /** Reports the files that are not stored. Returns whether all are. */
  async function add(files: readonly File[]): Promise<boolean> {
    // Added and subtracted rather than set, so that uploads that overlap are counted together.
    state.uploading += files.length
    // Null: the session has ended.
    const fault = await storeDocuments(order.id, files).catch(() => null)
    state.uploading -= files.length
    if (fault === null) return false
    // Comes before the message and also after a fault, since part of the files may have been
    // stored.
    await load()
    if (fault) await $dialog.alert('error', '파일 업로드 실패', fault)
    else await $dialog.alert('success', '파일 등록 완료', '파일이 성공적으로 등록되었습니다.')
    return !fault
  }

  // Makes new objects instead of changing the old ones, so a document that a caller still holds
  // keeps its earlier values.
  const replace = (id: OrderDocument['id'], fields: Partial<OrderDocument>) =>
    void (state.files = state.files.map((file) => (file.id === id ? { ...file, ...fields } : file)))

  /** Returns whether it is stored; false if the user keeps what a colleague has stored meanwhile. */
  async function change(
    { id, ...shown }: OrderDocument,
    field: 'fileName' | 'documentType',
    typed: string,
  ): Promise<boolean> {
    // Filled by `read` and then used by `save` and by the lines after `saveText`, so `read` has to
    // run first.
    let stored: OrderDocument | undefined
    const text = {
      title: field === 'fileName' ? '파일명' : '서류 유형',
      value: shown[field],
      // Looks the file up by ID, because its key is another one once a colleague has renamed it.
      read: async (request: { silent: true }) => {
        stored = (await readOrderDocuments(order.id, request)).find((file) => file.id === id)
        return stored?.[field]
      },
      async save(value: string, request: EditRequest) {
        // Takes the key from the latest reading, not from the document on screen, whose key may be
        // outdated.
        const { key, url, fileName } = stored!
        const { data } = await ask(
          'PUT /orderImageUpdate',
          {
            orderId: order.id,
            imageKey: key,
            ...(field === 'fileName'
              ? { updateType: 'fileName', fileName: value }
              : { updateType: 'tag', tag: value, fileName }),
          },
          request,
        )
        // A document with ID 1 keeps it. One whose ID is its key 'a' gets 'a+' for both when the
        // server returns that key; without a new key, both stay.
        const newKey = data?.key || key
        // Old documents have no ID but their key.
        stored = {
          ...stored!,
          [field]: value,
          id: id === key ? newKey : id,
          key: newKey,
          url: data?.url || url,
        }
      },
    }
    const saved = await saveText(text, typed)
    // Runs even if the user keeps the colleague's version, so that the list shows what is stored.
    // The tick then moves to the new ID, as otherwise a renamed old document would drop out of
    // `selected`.
    replace(id, stored!)
    if (state.ticked.delete(id)) state.ticked.add(stored!.id)
    return saved !== false
  }

  /** `typed`: the new name without the extension, which stays. Returns whether the file was renamed. */
  async function rename(file: OrderDocument, typed: string): Promise<boolean> {
    const { fileName } = file
    const name = typed.trim()
    // An empty or unchanged name is no error: nothing is sent or reported.
    if (!name || name === nameWithoutExtension(fileName)) return false
    const extension = extensionOf(fileName)
    try {
      // The extension is cut from the name itself, so its spelling stays. For '처방전.pdf', typing
      // '2월' gives '2월.pdf', and typing '2월.png' gives '2월.png.pdf'.
      const newName = extension ? `${name}.${fileName.slice(-extension.length)}` : name
      if (!(await change(file, 'fileName', newName))) return false
      $toast.success('파일명 변경 완료', '파일명이 성공적으로 변경되었습니다.')
      return true
    } catch (error) {
      void load()
      await showFailure(error, '파일명 변경 실패', '파일명 변경 중 오류가 발생했습니다.')
      return false
    }
  }

  async function setType(file: OrderDocument, type: string): Promise<void> {
    const { id, documentType } = file
    if (type === documentType) return
    // Shown at once, before the server answers. `file` still has the old type, which `change`
    // needs as the value the user saw.
    replace(id, { documentType: type })
    try {
      await change(file, 'documentType', type)
    } catch (error) {
      // Puts the old type back right away; the reload then brings what is really stored.
      replace(id, { documentType })
      void load()
      // The user already knows of this error, so a toast would repeat it.
      if (isReported(error)) return
      $toast.error('서류 유형 변경 실패', failureReason(error, '잠시 후 다시 시도하세요.'))
    }
  }

  async function save({ fileName, url }: OrderDocument): Promise<void> {
    if (!url) return $dialog.alert('warning', '다운로드 실패', '파일 URL을 찾을 수 없습니다.')
    try {
      await downloadFile(fileName || 'download', await fetchDocument({ fileName, url }))
    } catch (error) {
      await showFailure(error, '다운로드 실패', '파일 다운로드 중 오류가 발생했습니다.')
    }
  }

  async function remove({ id, key }: OrderDocument): Promise<void> {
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
      // The server finds the file by its key, while the list and the ticks go by ID.
      await ask('POST /orderImageDelete', { orderId: order.id, imageKey: key })
    } catch (error) {
      // A colleague may have deleted or renamed it.
      void load()
      return showFailure(error, '삭제 실패', '문서 삭제 중 오류가 발생했습니다.')
    }
    // Removed here at once, so that it is gone while the message is open; the reload follows after
    // that.
    state.files = state.files.filter((file) => file.id !== id)
    state.ticked.delete(id)
    await $dialog.alert('success', '성공', '파일이 성공적으로 삭제되었습니다.')
    void load()
    order.notify.imagesUploaded()
  }

  return state
}
export type Documents = ReturnType<typeof useDocuments>
