/*
 * Checks the batch sizes, and that no entry is lost or moved.
 */
import { expect, test } from 'vitest'
import { splitFaxBatches } from './fax-batches'

test.each([
  [
    [5, 18],
    [5, 18],
  ],
  [[3, 17], [20]],
  [
    [12, 12],
    [12, 12],
  ],
  [
    [25, 10],
    [20, 15],
  ],
  [
    [20, 1],
    [20, 1],
  ],
  [[45], [20, 20, 5]],
  [[], []],
])('orders with %j files go in faxes of %j', (orders, faxes) => {
  // For [25, 10], the second fax takes the last 5 files of order 0 and all 10 of order 1.
  const entries = orders.flatMap((count, orderId) => Array.from({ length: count }, () => ({ orderId })))
  const batches = splitFaxBatches(entries)
  expect(batches.map(({ length }) => length)).toEqual(faxes)
  expect(batches.flat()).toEqual(entries)
})
