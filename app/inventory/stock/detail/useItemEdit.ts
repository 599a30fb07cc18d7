/*
 * Keeps a form in step with an item that can change while it is open. `stored` is the item from
 * the latest read, on which a save builds, and `base` holds the field values that input is
 * compared with. A changed record either refills the form or, in edit mode, is merged with the
 * input.
 */
import { reactive, ref, watch } from 'vue'
import { $dialog, ask, mergeEdits } from '@/core'
import { useForm } from '@/shell/ui'
import { barcodeOf } from '../../catalogue/stock-item'
import { ITEM_LABELS, itemFieldsOf, savedFieldsOf, withFields, type ItemFields } from './item-fields'
import { isFreeBarcode } from './useBarcode'
import type { StoredItem } from './useItem'

/** Edits the descriptive fields, which are saved together. */
export function useItemEdit(item: StoredItem) {
  const isEditMode = ref(false)
  let stored = item.record
  let base = itemFieldsOf(stored)

  const form = useForm({
    fields: base,
    async read() {
      stored = await item.readStored()
      return itemFieldsOf(stored)
    },
    labels: ITEM_LABELS,
    // The list omits items without a name.
    required: ['name3'],
    // Only a new, non-empty barcode is looked up. If another item has it, false is returned before
    // anything is sent.
    async save(fields: ItemFields, request) {
      if (
        fields.bcode &&
        fields.bcode !== barcodeOf(stored) &&
        !(await isFreeBarcode(fields.bcode, item.num))
      )
        return false
      const changed = withFields(stored, fields)
      const { imageError } = await ask(
        'POST /updateProducts/:num',
        { num: item.num, ...savedFieldsOf(changed) },
        request,
      )
      return { changed, imageError }
    },
    failed: ['오류', '품목 수정 중 오류가 발생했습니다.'],
    done({ changed, imageError }) {
      // With edit mode off, the record replaced by `put` makes the watcher refill the form instead
      // of merging old input.
      isEditMode.value = false
      item.put(changed, Date.now())
      if (!imageError) return void $dialog.alert('success', '성공', '품목이 성공적으로 수정되었습니다.')
      const text = '품목 정보는 수정되었으나, 이미지 저장에 실패했습니다. 이미지 URL을 확인해주세요.'
      void $dialog.alert('warning', '일부 실패', text)
    },
  })

  function begin() {
    base = itemFieldsOf(item.record)
    form.reset(base)
  }
  // The item can change during editing, for example when its barcode is deleted. Input is kept.
  watch(
    () => item.record,
    (record) => {
      if (!isEditMode.value) return begin()
      const next = mergeEdits(base, { ...form.fields }, itemFieldsOf(record))
      base = next.base
      // The reset must come first, as it would otherwise replace the merged input. What still
      // differs from the new base then remains as the user's edit.
      form.reset(base)
      Object.assign(form.fields, next.merged)
    },
  )

  return reactive({
    isEditMode,
    form,
    startEdit() {
      begin()
      isEditMode.value = true
    },
    cancelEdit() {
      begin()
      isEditMode.value = false
    },
  })
}
export type ItemEdit = ReturnType<typeof useItemEdit>
