import { computed, ref, shallowRef } from 'vue'
import type { ProductSet } from '@bridge/server'
import { $dialog, ask, mayDiscard, tellFailure } from '@/core'
import { useList } from '@/shell/ui'
import { fetchCategories, type ProductCategory } from '../categories/category-tree'
import { blankRow, isBlankRow, rowsOfSet, setItemsOf, type SetRowDraft } from './set-rows'

const LARGEST_ADDITION = 50

/** The company's sets, and the one that is being made or edited. */
export function useSetEditor(onCreated: (set: ProductSet) => void) {
  const setName = ref('')
  const setRows = ref<SetRowDraft[]>([blankRow()])
  const editingSetId = ref<number | null>(null)
  const categoryList = shallowRef<ProductCategory[]>([])
  const mySets = useList({
    key: 'id',
    failed: '세트를 불러오지 못했습니다.',
    read: async (_, request) => (await ask('GET /getSets', {}, request)).data,
  })
  const isSaving = ref(false)
  /** The button that has just added rows. */
  const activeButton = ref<'single' | 'multiple' | null>(null)

  /** Without categories, sets are still made with typed ones. */
  async function loadCategories() {
    try {
      categoryList.value = await fetchCategories()
    } catch (error) {
      console.error('카테고리 조회 실패:', (error as Error).message)
    }
  }

  void loadCategories()

  // Rows
  const content = computed(() => JSON.stringify([setName.value, setRows.value]))
  const untouched = ref(content.value)
  const isTouched = computed(() => content.value !== untouched.value)

  function begin(name = '', rows = [blankRow()], id: number | null = null) {
    setName.value = name
    setRows.value = rows
    editingSetId.value = id
    untouched.value = content.value
  }
  const cancelEdit = () => begin()

  function addRows(count = 1) {
    const last = setRows.value[setRows.value.length - 1]
    setRows.value.push(...Array.from({ length: count }, () => ({ ...last })))
  }

  function handleAddRow() {
    addRows()
    activeButton.value = 'single'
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
        if (!/^\d+$/.test(text.trim()) || Number(text) < 1) return '1 이상의 숫자를 입력해주세요'
        return Number(text) > LARGEST_ADDITION
          ? `한 번에 최대 ${LARGEST_ADDITION}개까지만 추가할 수 있습니다`
          : null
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
    if (setRows.value.length > 1) setRows.value.splice(index, 1)
  }

  /** A picked item takes the first row that nobody has filled. */
  function handleAddProducts(rows: SetRowDraft[]) {
    for (const row of rows) {
      const blank = setRows.value.findIndex(isBlankRow)
      if (blank < 0) setRows.value.push(row)
      else setRows.value[blank] = row
    }
  }

  // Sets
  async function saveSet() {
    if (isSaving.value) return
    const categories = setItemsOf(setRows.value, categoryList.value)
    const name = setName.value.trim()
    if (!categories.length) {
      return $dialog.alert('warning', '입력 오류', '최소 하나의 품목명을 입력해주세요.')
    }
    if (!name) return $dialog.alert('warning', '입력 오류', '세트명을 입력해주세요.')

    const id = editingSetId.value
    const [done, failed] = id
      ? ['세트가 수정되었습니다.', '세트 수정 중 오류가 발생했습니다.']
      : ['세트가 생성되었습니다.', '세트 생성 중 오류가 발생했습니다.']
    const set = { name, categories }
    isSaving.value = true
    try {
      if (id) await ask('PUT /updateSet/:id', { id, ...set }, { silent: true })
      else onCreated((await ask('POST /createSet', set, { silent: true })).data)
      await mySets.reload()
      begin()
    } catch (error) {
      return tellFailure(error, failed)
    } finally {
      isSaving.value = false
    }
    await $dialog.alert('success', '성공', done)
  }

  async function editSet(set: ProductSet) {
    if (set.id === editingSetId.value) return
    if (isTouched.value && !(await mayDiscard('작성 중인 세트를 닫을까요?'))) return
    begin(set.name, rowsOfSet(set), set.id)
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
      return tellFailure(error, '세트 삭제 중 오류가 발생했습니다.')
    }
    if (id === editingSetId.value) cancelEdit()
    await mySets.reload()
    await $dialog.alert('success', '삭제 완료', '세트가 삭제되었습니다.')
  }

  return {
    setName,
    setRows,
    editingSetId,
    categoryList,
    mySets,
    isSaving,
    isTouched,
    activeButton,
    handleAddRow,
    handleMultipleAddRows,
    removeRow,
    handleAddProducts,
    saveSet,
    editSet,
    cancelEdit,
    deleteSet,
  }
}
