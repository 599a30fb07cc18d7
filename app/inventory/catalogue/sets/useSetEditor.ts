/*
 * Edits product sets in one form that serves both creation and changes: `id` is null for a new set
 * and decides between the two requests. `editSet` loads a stored set into the form and remembers
 * it in `edited`, which saving later compares with the server's current state. Rows come from the
 * user, from copies of the last row or from selected stock items, and `setItemsOf` turns them into
 * the request. The list of sets is reloaded after saving and deleting.
 */
import { computed, ref } from 'vue'
import type { ProductSet } from '@bridge/server'
import {
  $dialog,
  ask,
  compareEdits,
  DELETED_ELSEWHERE,
  RefusedPayload,
  saveCompared,
  showFailure,
} from '@/core'
import { useForm, useList } from '@/shell/ui'
import { useCategoryTree } from '../categories/useCategoryTree'
import {
  blankRow,
  CUSTOM,
  isBlankRow,
  rowsOfSet,
  setContentOf,
  setItemsOf,
  type SetContent,
  type SetRowDraft,
} from './set-rows'

const MAX_NEW_ROWS = 50

const readSets = async (request: { silent: true }) => (await ask('GET /getSets', {}, request)).data

/**
 * Compares three versions: as editing began, as sent and as stored now. Both stored versions pass
 * through `setContentOf` to get the same defaults as the sent one. Otherwise a stored quantity of
 * 0, which the form sends as 1, would look like an edit.
 */
async function compareSet(before: ProductSet, sent: SetContent) {
  const stored = (await readSets({ silent: true })).find(({ id }) => id === before.id)
  if (!stored) throw new RefusedPayload(DELETED_ELSEWHERE)
  const labels = { name: '세트명', categories: '품목' }
  return compareEdits(labels, setContentOf(before), sent, setContentOf(stored))
}

export function useSetEditor(onCreated: (set: ProductSet) => void) {
  /** If the categories can't be read, they can still be typed. */
  const categories = useCategoryTree()
  const categoryList = computed(() => categories.data ?? [])
  const mySets = useList({
    key: 'id',
    failed: '세트를 불러오지 못했습니다.',
    read: (_, request) => readSets(request),
  })
  /** The highlighted button. */
  const activeButton = ref<'single' | 'multiple' | null>(null)

  /** The edited set as it was stored when editing began. */
  let edited: ProductSet | undefined
  const set = useForm({
    fields: { id: null as number | null, name: '', rows: [blankRow()] },
    question: '작성 중인 세트를 닫을까요?',
    check: ({ name, rows }) => ({
      rows: !setItemsOf(rows, categoryList.value).length && '최소 하나의 품목명을 입력해주세요.',
      name: !name.trim() && '세트명을 입력해주세요.',
    }),
    async save({ id, name, rows }, request) {
      const sent = { name: name.trim(), categories: setItemsOf(rows, categoryList.value) }
      // A new set has no earlier version to compare, so it is posted directly and the server's
      // answer goes to `onCreated`.
      if (!id) return onCreated((await ask('POST /createSet', sent, request)).data)
      // Sends the merged content from the comparison rather than the form's own.
      return saveCompared(
        () => compareSet(edited!, sent),
        async ({ merged }, request) => void (await ask('PUT /updateSet/:id', { id, ...merged }, request)),
      )
    },
    failed: (): string =>
      set.fields.id ? '세트 수정 중 오류가 발생했습니다.' : '세트 생성 중 오류가 발생했습니다.',
    // `id` is that of the saved values, so the message doesn't depend on the form, which is reset
    // first.
    done(_, { id }) {
      set.reset()
      void mySets.reload()
      void $dialog.alert('success', '성공', id ? '세트가 수정되었습니다.' : '세트가 생성되었습니다.')
    },
  })

  // Rows
  function addRows(count = 1) {
    const { rows } = set.fields
    const last = rows[rows.length - 1]
    const { category, quantity, price } = last
    // New rows repeat the last one, including its item name. An empty or zero quantity becomes 1,
    // but a price of 0 is kept.
    const next = { ...last, category: category || CUSTOM, quantity: quantity || 1, price: price ?? 0 }
    // Each row needs its own object, or typing in one would change the others.
    rows.push(...Array.from({ length: count }, () => ({ ...next })))
  }

  function handleAddRow() {
    addRows()
    activeButton.value = 'single'
    // Clears only its own highlight. If the prompt for several rows has opened within the second,
    // 'multiple' stays.
    setTimeout(() => activeButton.value === 'single' && (activeButton.value = null), 1000)
  }

  async function handleMultipleAddRows() {
    activeButton.value = 'multiple'
    const answer = await $dialog.prompt({
      title: '여러 품목 추가',
      text: '추가할 품목 수를 입력해주세요',
      type: 'number',
      value: '1',
      placeholder: '숫자를 입력하세요',
      check: (text) => {
        // The pattern refuses "2.5" and "-1", the comparison refuses "0". 50 is accepted, 51 is
        // not.
        if (!/^\d+$/.test(text.trim()) || Number(text) < 1) return '1 이상의 숫자를 입력해주세요'
        return Number(text) > MAX_NEW_ROWS ? `한 번에 최대 ${MAX_NEW_ROWS}개까지만 추가할 수 있습니다` : null
      },
      ok: '추가',
      cancel: '취소',
    })
    activeButton.value = null
    if (!answer) return
    addRows(Number(answer))
    await $dialog.alert('success', `${Number(answer)}개의 테이블이 추가되었습니다`, undefined, {
      brief: true,
    })
  }

  function removeRow(index: number) {
    // The last row can't be removed, because `addRows` copies from it.
    if (set.fields.rows.length > 1) set.fields.rows.splice(index, 1)
  }

  /** Selected items fill blank rows first. */
  function handleAddProducts(picked: SetRowDraft[]) {
    const { rows } = set.fields
    for (const row of picked) {
      // Searched again for each item, as the previous one may have filled a blank row. With one
      // blank row and three items, the first replaces it and two are appended. A row whose
      // quantity was changed to 2 no longer counts as blank.
      const blank = rows.findIndex(isBlankRow)
      if (blank < 0) rows.push(row)
      else rows[blank] = row
    }
  }

  // Sets
  async function editSet(stored: ProductSet) {
    // Choosing the set that is already open keeps its unsaved entries. For another set the user
    // may refuse, and then `edited` still matches the form.
    if (stored.id === set.fields.id || !(await set.mayClose())) return
    edited = stored
    set.reset({ id: stored.id, name: stored.name, rows: rowsOfSet(stored) })
  }

  async function deleteSet(id: number) {
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '세트 삭제',
      text: '정말로 이 세트를 삭제하시겠습니까?',
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer !== 'ok') return
    try {
      await ask('DELETE /deleteSet/:id', { id }, { silent: true })
    } catch (error) {
      return showFailure(error, '세트 삭제 중 오류가 발생했습니다.')
    }
    // If the deleted set is open, the form is emptied, since saving it would be refused as deleted
    // elsewhere.
    if (id === set.fields.id) set.reset()
    await mySets.reload()
    await $dialog.alert('success', '삭제 완료', '세트가 삭제되었습니다.')
  }

  return {
    set,
    categories,
    categoryList,
    mySets,
    activeButton,
    handleAddRow,
    handleMultipleAddRows,
    removeRow,
    handleAddProducts,
    editSet,
    deleteSet,
  }
}
