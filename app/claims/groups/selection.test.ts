import { expect, test } from 'vitest'
import { useSelection } from './selection'

test('"all" pressed again selects none, and deleted rows are deselected', () => {
  const { ids, toggle, hasAll, keepOnly } = useSelection()
  toggle([3])
  toggle([1, 2, 3])
  expect([[...ids], hasAll([1, 2]), hasAll([])]).toEqual([[3, 1, 2], true, false])
  keepOnly([{ id: 1 }, { id: 3 }, { id: 9 }])
  expect([...ids]).toEqual([3, 1])
  toggle([1, 3])
  expect(ids.size).toBe(0)
})
