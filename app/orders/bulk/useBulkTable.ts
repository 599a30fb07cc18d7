/*
 * Holds the rows of the bulk order table and changes them in place, so that the components, the
 * draft and the submission work on the same reactive list. `open` has to run first: it restores
 * the draft or adds empty rows, then sets `isReady`. Picked clients and institutions are spread
 * over several rows by `fillRows`, whereas products and addresses go to one given row. Locked rows
 * are left out in both cases, since their orders are already on the way or stored.
 */
import { computed, onBeforeUnmount, reactive, ref, toRaw, watch } from 'vue'
import { $dialog, searchAddress, $toast } from '@/core'
import { today } from '@/core/text/today'
import type { PickedClient, PickedInstitution } from '../pickers/picked'
import type { OrderLine } from '@/core/order/line'
import { toDraft, useBulkDraft } from './bulk-draft'
import {
  addLine,
  createEmptyRow,
  fillFromClient,
  fillFromInstitution,
  hasCustomer,
  isLocked,
  isSent,
  isUntouched,
  type BulkOrderRow,
} from './bulk-row'

const FIRST_ROWS = 3

/** Adds, fills and removes rows. Every change is saved in the draft. */
export function useBulkTable() {
  const rows = reactive<BulkOrderRow[]>([])
  const isReady = ref(false)
  // Kept in the draft with the rows, so restored and new rows don't share an id.
  let nextRowId = 1

  // Reads the raw rows at the time of each save, bypassing the reactive proxies.
  const draft = useBulkDraft(() => toDraft(toRaw(rows), nextRowId))
  // Added and removed rows. Each row component reports its own changes.
  watch(() => [...rows], draft.saveSoon)
  // Writes a change that is still waiting to be saved.
  onBeforeUnmount(draft.flush)

  // A row whose date differs from the previous day was given that date on purpose and keeps it.
  watch(today, (day, before) => {
    for (const row of rows) if (isUntouched(row) && row.orderdate === before) row.orderdate = day
  })

  async function open() {
    const kept = await draft.loadFromStorage()
    if (kept) {
      rows.push(...kept.rows)
      nextRowId = kept.nextRowId
    } else addRows(FIRST_ROWS)
    isReady.value = true
  }

  // Returns the row as read back from the list, which is the reactive proxy. Changes to the plain
  // object that was pushed would go unnoticed.
  function addRow(): BulkOrderRow {
    rows.push(createEmptyRow(nextRowId++))
    return rows[rows.length - 1]
  }
  function addRows(count: number) {
    for (let index = 0; index < count; index++) addRow()
  }

  async function showAddRowsDialog() {
    const count = await $dialog.prompt({
      title: '일괄 행 추가',
      text: '추가할 행 수를 입력하세요',
      type: 'number',
      placeholder: '숫자 입력',
      value: '5',
      // The negated comparison also refuses text that isn't a number, because NaN fails every
      // comparison.
      check: (text) => {
        if (!(Number(text) >= 1)) return '1 이상의 숫자를 입력해주세요.'
        return Number(text) > 100 ? '최대 100행까지 추가할 수 있습니다.' : ''
      },
      ok: '추가',
      cancel: '취소',
    })
    // Fractions are rounded down: "2.7" adds two rows.
    if (count) addRows(Math.floor(Number(count)))
  }

  // The row must be in the list, as an index of -1 would take the last one.
  const removeRow = (row: BulkOrderRow) => void rows.splice(rows.indexOf(row), 1)

  const unsent = computed(() => rows.filter((row) => !isSent(row)))
  // `every` is true for an empty list, so the length check keeps the box clear when all rows are
  // sent. Setting it leaves sent rows alone.
  const selectAllChecked = computed({
    get: () => unsent.value.length > 0 && unsent.value.every((row) => row._selected),
    set: (isChecked) => unsent.value.forEach((row) => (row._selected = isChecked)),
  })
  // Sent rows stay even if they were selected before they were sent.
  function removeSelectedRows() {
    rows.splice(0, rows.length, ...rows.filter((row) => isSent(row) || !row._selected))
  }

  async function resetAll() {
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '초기화',
      text: '입력한 모든 데이터가 삭제됩니다. 초기화하시겠습니까?',
      ok: '초기화',
      cancel: '취소',
      danger: true,
      focus: 'cancel',
    })
    if (answer !== 'ok') return
    // Ids can start over because all rows, sent ones included, are dropped before new ones are
    // added.
    nextRowId = 1
    rows.splice(0)
    addRows(FIRST_ROWS)
  }

  /**
   * Puts each pick into a row, starting at the one that opened the picker, or else at the top. Skips sent rows, adds rows
   * as needed, and asks before it replaces other customers.
   */
  async function fillRows<Pick>(
    picks: Pick[],
    opener: BulkOrderRow | null,
    fill: (row: BulkOrderRow, pick: Pick) => void,
  ) {
    // An opener that has been removed meanwhile gives -1, which becomes the top.
    const start = opener ? Math.max(0, rows.indexOf(opener)) : 0
    let free = rows.slice(start).filter((row) => !isLocked(row))
    // The opener may be overwritten without a question, since the user picked for it.
    const isInTheWay = (row: BulkOrderRow) => row !== opener && hasCustomer(row)
    // Looks only at the rows the picks would land in: two picks never ask about a customer in the
    // third free row.
    const replaced = free.slice(0, picks.length).filter(isInTheWay).length
    if (replaced) {
      const answer = await $dialog.confirm({
        kind: 'question',
        title: '이미 입력된 고객이 있습니다',
        text: `${replaced}개 행에 다른 고객이 입력되어 있습니다.\n비어 있는 행에 넣을까요?`,
        ok: '빈 행에 넣기',
        other: '바꾸기',
        cancel: '취소',
      })
      // Dismissing the dialog leaves all rows unchanged.
      if (!answer) return
      // "ok" passes over the occupied rows, while "other" keeps them in the list and overwrites
      // them.
      if (answer === 'ok') free = free.filter((row) => !isInTheWay(row))
    }
    // Picks beyond the free rows each get a new row.
    picks.forEach((pick, index) => fill(free[index] ?? addRow(), pick))
  }

  /** The row may have been sent while the picker or the search was open. */
  const isOpen = (row: BulkOrderRow) => rows.includes(row) && !isLocked(row)

  return {
    rows,
    isReady,
    draft,
    open,
    addRow,
    showAddRowsDialog,
    removeRow,
    selectAllChecked,
    removeSelectedRows,
    resetAll,
    handleClientMultiDetail: (clients: PickedClient[], opener: BulkOrderRow | null) =>
      fillRows(clients, opener, fillFromClient),
    handleCompanyMultiDetail: (institutions: PickedInstitution[]) =>
      fillRows(institutions, null, fillFromInstitution),
    // Checked when the product arrives, not when the picker opens.
    handleProductDetail: (line: OrderLine, row: BulkOrderRow) => {
      if (isOpen(row)) addLine(row, line)
      else $toast.warning('이미 제출된 주문입니다', '품목을 추가할 수 없습니다.')
    },
    // The building name replaces the detail address, which becomes empty if there is none.
    openDaumPostcode: (row: BulkOrderRow) =>
      searchAddress(({ zonecode, address, buildingName = '' }) => {
        if (isOpen(row)) Object.assign(row, { addressnum: zonecode, address, addressdetail: buildingName })
      }),
  }
}
export type BulkTable = ReturnType<typeof useBulkTable>
