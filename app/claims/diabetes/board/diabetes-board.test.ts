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
  left: 0,
  begun: () => new Promise(() => {}),
})
vi.mock('./diabetes-orders', () => ({ useDiabetesOrders: () => orders }))

const row = (num: number, status?: string) => {
  const claims = status ? [{ num, status } as DiabetesClaim] : []
  return diabetesRow({ num } as RentalListRow, status ? { claims, patientType: '' } : undefined, new Set())
}

test('no row moves while claims are loading', async () => {
  let board!: ReturnType<typeof useDiabetesBoard>
  mount(defineComponent(() => ((board = useDiabetesBoard()), () => null)))
  const shown = async (state: Partial<typeof orders>) => {
    Object.assign(orders, state)
    await nextTick()
    return board.list.rows.map(({ id }) => id)
  }
  expect(await shown({ rows: [row(1), row(2), row(3)], left: 3 })).toEqual([1, 2, 3])
  expect(await shown({ rows: [row(1, '청구완료'), row(2), row(3)], isWhole: true, left: 2 })).toEqual([
    1, 2, 3,
  ])
  const whole = [row(1, '청구완료'), row(2, '청구등록'), row(3, '청구등록')]
  expect(await shown({ rows: whole, left: 0 })).toEqual([2, 3, 1])
})
