import { computed, reactive, ref } from 'vue'
import {
  $dialog,
  $getErrorMessage,
  ask,
  compareEdits,
  DELETED_ELSEWHERE,
  isReported,
  RefusedPayload,
  saveCompared,
  showFailure,
} from '@/core'
import { fetchCategories, findCategory, subcategoriesOf, type Subcategory } from './category-tree'
import { useCategoryName } from './useCategoryName'
import { useCategoryTree } from './useCategoryTree'

export type Level = 1 | 2
export interface AddedPair {
  category1Id: number
  category2Id: number
}
interface Rename {
  num: number
  parentId: number | null
  before: string
  name: string
}

async function compareName({ num, parentId, before }: Rename, name: string) {
  const tree = await fetchCategories()
  const stored = findCategory(parentId === null ? tree : subcategoriesOf(tree, parentId), num)
  if (!stored) throw new RefusedPayload(DELETED_ELSEWHERE)
  return compareEdits({ name: '카테고리 이름' }, { name: before }, { name }, { name: stored.name })
}

/** `onChange` is called after a category was renamed or deleted. */
export function useCategories(onChange: () => void) {
  const categories = useCategoryTree()
  const expandedCategories = reactive(new Set<number>())
  /** Each level can have one open rename. */
  const editing = reactive<Record<Level, Rename | null>>({ 1: null, 2: null })
  const first = useCategoryName(1)
  const second = useCategoryName(2)
  const isBusy = ref(false)
  const canCreate = computed(() => first.valid && second.valid)
  const isTouched = computed(
    () =>
      Boolean(first.name.trim() || second.name.trim()) ||
      [editing[1], editing[2]].some((rename) => rename && rename.name !== rename.before),
  )

  /** Does nothing while another change is being saved. */
  async function runExclusive<T>(work: () => Promise<T>): Promise<T | undefined> {
    if (isBusy.value) return
    isBusy.value = true
    return work().finally(() => (isBusy.value = false))
  }

  /** The ids of the added pair; null or undefined if nothing was added. */
  const createCategory = () =>
    runExclusive(async (): Promise<AddedPair | null> => {
      // Enter may be pressed before the last name has been checked.
      await Promise.all([first, second].map((field) => field.valid || field.validate()))
      if (!canCreate.value) return null
      try {
        const names = { category1_name: first.name.trim(), category2_name: second.name.trim() }
        const { category1Id, category2Id } = await ask('POST /createCategory', names)
        await $dialog.alert('success', '성공', '새 카테고리가 추가되었습니다.')
        return { category1Id, category2Id }
      } catch (error) {
        if (!isReported(error))
          await $dialog.alert('warning', '알림', $getErrorMessage(error, '이미 존재하는 카테고리입니다.'))
        return null
      }
    })

  function startEdit(level: Level, { num, name }: Subcategory, parentId: number | null = null) {
    editing[level] = { num, parentId, before: name, name }
  }
  const cancelEdit = (level: Level) => (editing[level] = null)

  async function reload() {
    onChange()
    await categories.renew()
  }

  const saveEdit = (level: Level) =>
    runExclusive(async () => {
      const rename = editing[level]
      if (!rename) return
      const name = rename.name.trim()
      if (!name) return $dialog.alert('warning', '오류', '카테고리 이름을 입력해주세요.')
      try {
        const { num: category_id, parentId: parent_id } = rename
        const isSaved = await saveCompared(
          () => compareName(rename, name),
          async ({ merged }, request) => {
            const renamed = { category_level: level, category_id, parent_id, new_name: merged.name }
            await ask('PUT /updateCategory', renamed, request)
            return true
          },
        )
        if (!isSaved) return
      } catch (error) {
        return showFailure(error, '카테고리 수정 중 오류가 발생했습니다.')
      }
      await reload()
      cancelEdit(level)
      await $dialog.alert('success', '성공', '카테고리가 수정되었습니다.')
    })

  async function confirmDeleteCategory(level: Level, num: number) {
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '카테고리 삭제',
      text:
        level === 1
          ? '하위 카테고리도 모두 삭제됩니다. 계속하시겠습니까?'
          : '이 카테고리를 삭제하시겠습니까?',
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer === 'ok') await deleteCategory(level, num)
  }

  const deleteCategory = (level: Level, num: number) =>
    runExclusive(async () => {
      try {
        await ask('DELETE /deleteCategory', { category_level: level, category_id: num }, { silent: true })
      } catch (error) {
        return showFailure(error, '카테고리 삭제 중 오류가 발생했습니다.')
      }
      for (const one of [1, 2] as const) {
        if ([editing[one]?.num, editing[one]?.parentId].includes(num)) cancelEdit(one)
      }
      await reload()
      await $dialog.alert('success', '성공', '카테고리가 삭제되었습니다.')
    })

  function toggleCategory(num: number) {
    if (!expandedCategories.delete(num)) expandedCategories.add(num)
  }

  return {
    categories,
    expandedCategories,
    toggleCategory,
    first,
    second,
    canCreate,
    createCategory,
    editing,
    startEdit,
    cancelEdit,
    saveEdit,
    confirmDeleteCategory,
    isBusy,
    isTouched,
  }
}
