// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, nextTick, shallowReactive } from 'vue'
import type { DiabetesClaim, RentalListRow } from '@bridge/server'
import { diabetesRow, type DiabetesRow } from './rows'
import { useDiabetesBoard } from './useDiabetesBoard'

const orders = shallowReactive({
  rows: [] as DiabetesRow[],
  isWhole: false,
  newestBefore: Infinity,
  left: 0,
  // Never settles, so whatever the board does after waiting for it stays out of this test.
  begun: () => new Promise(() => {}),
})
// Vitest moves this call above the imports. `orders` is read only when the inner function runs, by
// which time it has been initialised.
vi.mock('./diabetes-orders', () => ({ useDiabetesOrders: () => orders }))

const row = (num: number, status?: string) => {
  const claims = status ? [{ num, status } as DiabetesClaim] : []
  return diabetesRow({ num } as RentalListRow, status ? { claims, patientType: '' } : undefined, new Set())
}

test('rows keep their places until the query changes; only new orders come first', async () => {
  let board!: ReturnType<typeof useDiabetesBoard>
  mount(defineComponent(() => ((board = useDiabetesBoard()), () => null)))
  const shown = async (state: Partial<typeof orders>) => {
    // The object is reactive at its top level only, so `rows` must be replaced as a whole for the
    // board to notice.
    Object.assign(orders, state)
    await nextTick()
    return board.list.rows.map(({ id }) => id)
  }
  expect(await shown({ rows: [row(3), row(2)], left: 2 })).toEqual([3, 2])
  const rows = [row(3, '청구완료'), row(2, '청구등록'), row(4, '청구등록'), row(1, '청구정보저장')]
  // Orders 3 and 2 stay in place although their stages are now known. The added ones follow by
  // stage: 1 is saved, 4 is pending.
  expect(await shown({ rows, isWhole: true, left: 0 })).toEqual([3, 2, 1, 4])
  expect(await shown({ rows: [row(5), ...rows], newestBefore: 4 })).toEqual([5, 3, 2, 1, 4])

  board.list.filter.tab = 'pending'
  expect(await shown({})).toEqual([2, 4])
  board.list.filter.tab = ''
  // Changing the tab sorts the list afresh: saved 1, pending 2 and 4, completed 3, then the unread
  // 5.
  expect(await shown({})).toEqual([1, 2, 4, 3, 5])
})
