/*
 * Describes the editable columns of the client grid and remembers which of them are visible.
 * `useColumns` builds the full list once and keeps the visible keys in a ref, which starts from
 * localStorage and is written back on a change of choice. What the grid shows is derived from
 * both, so the full list determines the order.
 */
import type { ClientFields } from '@bridge/server'
import { computed, ref } from 'vue'
import { withCurrentValue, type Column } from '@/shell/ui'
import { CATEGORIES, eligibilitiesOf, normalizeSubType, RELATIONS } from '../client'
import { useManagers } from '../useManagers'

export type ClientGridRow = ClientFields & { num: number }

/**
 * The empty choice for a manager or relation. `storedFields` turns its empty value into null.
 */
const NONE = { value: '', label: '선택' }

/** The columns of the grid; the name can't be hidden. */
function allColumns(): Column<ClientGridRow>[] {
  const { options: managersFor } = useManagers()
  const columns: Column<ClientGridRow>[] = [
    { key: 'name', label: '고객명', width: '92px', sort: true, edit: true },
    { key: 'number', label: '주민번호', width: '132px', edit: true },
    {
      key: 'customer_type',
      label: '카테고리',
      width: '92px',
      edit: ({ customer_type }) => withCurrentValue(CATEGORIES, customer_type),
      // Keeps the pair valid: a row with 보장구 and 의료급여 that changes to 산소 gets 일반. `changedClient`
      // applies the same rule again, since the merge with stored data can produce another pair.
      also: ({ customer_type, sub_type }) => ({ sub_type: normalizeSubType(customer_type, sub_type) }),
    },
    {
      key: 'sub_type',
      label: '자격유형',
      width: '88px',
      // The choices depend on the category of the row: 일반 allows only itself, and 산소 leaves out
      // 의료급여.
      edit: ({ customer_type, sub_type }) => withCurrentValue(eligibilitiesOf(customer_type), sub_type),
    },
    { key: 'manager', label: '담당자', width: '88px', edit: ({ manager }) => managersFor(manager, [NONE]) },
    { key: 'guard_name', label: '보호자명', width: '84px', edit: true },
    {
      key: 'guard_target',
      label: '관계',
      width: '88px',
      edit: ({ guard_target }) => [NONE, ...withCurrentValue(RELATIONS, guard_target)],
    },
    { key: 'phone1', label: '연락처1', type: 'phone', width: '116px', edit: true },
    { key: 'phone2', label: '연락처2', type: 'phone', width: '116px', edit: true },
    { key: 'address', label: '주소', least: 190, edit: true },
    { key: 'address_detail', label: '상세주소', width: '136px', edit: true },
    { key: 'remark', label: '비고', width: '120px', edit: true },
  ]
  // Settings shared by all columns are added here, so a new column needs only what is special to
  // it.
  return columns.map((column) => ({ ...column, blur: true, field: { placeholder: column.label } }))
}

const REQUIRED = 'name'
const STORAGE_KEY = 'bulkEditClientsVisibleColumns'

/** The columns chosen last time, or null. */
function readStoredKeys(): unknown[] | null {
  try {
    // A missing entry is read as the text "null" and so gives null, like a stored value that isn't
    // an array.
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
    return Array.isArray(stored) ? stored : null
  } catch {
    // Malformed JSON or inaccessible storage counts as no choice, and all columns are shown.
    return null
  }
}

/** The columns of the grid. The choice of visible ones is stored on this computer. */
export function useColumns() {
  const all = allColumns()
  const stored = readStoredKeys()
  // Starts from the known columns, so stored keys that no longer exist are ignored. With
  // ["phone1"] stored, the name and 연락처1 are visible.
  const keys = ref(
    all.map(({ key }) => key).filter((key) => !stored || key === REQUIRED || stored.includes(key)),
  )
  function choose(chosen: string[]) {
    // Set before storing, so the choice takes effect even if the storage refuses it.
    keys.value = chosen
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(chosen))
    } catch (error) {
      console.error('표시 컬럼 저장 실패:', error)
    }
  }
  return {
    all,
    shown: computed(() => all.filter(({ key }) => keys.value.includes(key))),
    isRequired: (key: string) => key === REQUIRED,
    isShown: (key: string) => keys.value.includes(key),
    // A key that is switched on again goes to the end of `keys`, but its column returns to its
    // usual place because `shown` filters `all`.
    toggle: (key: string) =>
      choose(keys.value.includes(key) ? keys.value.filter((one) => one !== key) : [...keys.value, key]),
    showAll: () => choose(all.map(({ key }) => key)),
  }
}
