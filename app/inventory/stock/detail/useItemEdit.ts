import { reactive, ref, watch } from 'vue'
import { $dialog, ask, mergeEdits } from '@/core'
import { useForm } from '@/shell/ui'
import { itemFieldsOf, savedFieldsOf, withFields, type ItemFields } from './item-fields'
import { isFreeBarcode } from './useBarcode'
import type { StoredItem } from './useItem'

/** The descriptive fields, changed together and saved as a whole. What was not touched stays as it is stored by then. */
export function useItemEdit(item: StoredItem) {
  const isEditMode = ref(false)
  let read = itemFieldsOf(item.record)

  const form = useForm({
    fields: read,
    // The list shows no item without one.
    required: ['name3'],
    async save(fields: ItemFields, request) {
      if (fields.bcode && fields.bcode !== read.bcode && !(await isFreeBarcode(fields.bcode, item.num)))
        return false
      const stored = await item.readStored()
      const { merged } = mergeEdits(read, fields, itemFieldsOf(stored))
      const changed = withFields(stored, merged)
      const { imageError } = await ask(
        'POST /updateProducts/:num',
        { num: item.num, ...savedFieldsOf(changed) },
        request,
      )
      return { changed, imageError }
    },
    failed: ['오류', '품목 수정 중 오류가 발생했습니다.'],
    done({ changed, imageError }) {
      isEditMode.value = false
      item.put(changed, Date.now())
      if (!imageError) return void $dialog.alert('success', '성공', '품목이 성공적으로 수정되었습니다.')
      const text = '품목 정보는 수정되었으나, 이미지 저장에 실패했습니다. 이미지 URL을 확인해주세요.'
      void $dialog.alert('warning', '일부 실패', text)
    },
  })

  function begin() {
    read = itemFieldsOf(item.record)
    form.reset(read)
  }
  // Beside the form the barcode can be deleted and the item read anew: what was typed stays.
  watch(
    () => item.record,
    () => {
      const { merged } = mergeEdits(read, { ...form.fields }, itemFieldsOf(item.record))
      begin()
      if (isEditMode.value) Object.assign(form.fields, merged)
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
