/*
 * Asks the user for what editing a plan needs: the size of a new shelf, texts and names, the
 * location of a cell, consent to removals, and the side to keep in a conflict. Nothing here
 * changes the plan; the answers go back to the caller, who applies them.
 */
import type { DrawingNode, GenericNode, LocationStockSummary, ShelfNode } from '@bridge/server'
import { $dialog, $format } from '@/core'
import AddShelfForm from './AddShelfForm.vue'
import { isLocation, isShelf } from './drawing'
import type { PlanConflict, Side } from './merge'
import PlanConflicts from './PlanConflicts.vue'

/** Dialogs of the plan. Null or false: cancelled. */

export const askShelf = () =>
  $dialog.form<{ name: string; rows: number; cols: number }>(
    AddShelfForm,
    {},
    { title: '선반 추가', ok: '추가', focus: 'first' },
  )

/** The version to keep for each conflict key. */
export const askSides = (conflicts: readonly PlanConflict[]) =>
  $dialog.form<ReadonlyMap<string, Side>>(
    PlanConflicts,
    { conflicts },
    { title: '다른 사용자가 먼저 저장했습니다', ok: '저장', cancel: '취소', width: '560px' },
  )

export async function confirmRemoval(node: DrawingNode): Promise<boolean> {
  // A node that is neither a shelf nor a location gets the general question about a figure.
  const question = isShelf(node)
    ? { title: '선반 삭제', text: `'${node.shelfName}' 선반을 도면에서 제거하시겠습니까?`, ok: '삭제' }
    : isLocation(node)
      ? { title: '위치 제거', text: `'${node.location}' 위치를 도면에서 제거하시겠습니까?`, ok: '제거' }
      : { title: '도형 삭제', text: '이 도형을 삭제하시겠습니까?', ok: '삭제' }
  // Only an explicit 'ok' counts as consent.
  return (await $dialog.confirm({ kind: 'question', danger: true, ...question })) === 'ok'
}

export async function confirmBackgroundRemoval(): Promise<boolean> {
  const question = { title: '배경 제거', text: '배경 이미지를 제거하시겠습니까?', ok: '제거' }
  return (await $dialog.confirm({ kind: 'question', danger: true, ...question })) === 'ok'
}

/**
 * Builds a check for a prompt: null accepts the input, a text is the message to show. Input of
 * spaces alone is refused.
 */
const requireText = (message: string) => (typed: string) => (typed.trim() ? null : message)

export const askNewText = () => $dialog.prompt({ title: '텍스트 입력', value: '텍스트', ok: '추가' })

export const askText = ({ textContent }: GenericNode) =>
  $dialog.prompt({
    title: '텍스트 편집',
    value: textContent || '텍스트',
    check: requireText('텍스트를 입력하세요.'),
    ok: '확인',
  })

export async function askShelfName({ shelfName }: ShelfNode): Promise<string | null> {
  const check = requireText('이름을 입력하세요.')
  const name = await $dialog.prompt({ title: '선반 이름 변경', value: shelfName, check, ok: '변경' })
  // The check trims only for its test, so the name is trimmed again here. A cancelled prompt stays
  // null.
  return name?.trim() ?? null
}

/**
 * Serves as both value and label of the option, so it must never equal a location code.
 */
const RELEASE = '── 할당 해제 ──'

/** Asks for the location of a cell; "" empties it. `free`: the locations to choose from. */
export async function askLocation(
  shelf: ShelfNode,
  cell: string,
  free: readonly string[],
  stock: Record<string, LocationStockSummary>,
): Promise<string | null> {
  const held = shelf.cellMap[cell] ?? ''
  // If the cell holds a location, the dialog opens even with nothing free, because releasing it is
  // still possible.
  if (!free.length && !held) {
    await $dialog.alert('info', '알림', '할당할 수 있는 재고위치가 없습니다.')
    return null
  }
  const labelOf = (code: string) =>
    stock[code] ? `${code} (${$format.price(stock[code].stockCount)}개)` : code
  // Keys count from 0, the title from 1: '1_2' becomes row 2, column 3.
  const [row, col] = cell.split('_').map((index) => Number(index) + 1)
  const answer = await $dialog.prompt({
    title: `[${row}행, ${col}열] 위치 할당`,
    type: 'select',
    placeholder: '재고위치를 선택하세요',
    value: held,
    options: [...(held ? [RELEASE] : []), ...free].map((value) => ({ value, label: labelOf(value) })),
    ok: '확인',
  })
  // Null for a cancelled dialog passes through, so callers can tell it from "", which empties the
  // cell.
  return answer === RELEASE ? '' : answer
}
