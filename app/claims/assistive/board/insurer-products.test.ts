// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeServer, refusal } from '@/testing/fake-server'
import { useInsurerProducts } from './useInsurerProducts'

test('a failed page is requested again with the same search, and the selection stays', async () => {
  // Records page and search of each request, also of those that are refused.
  const asked: unknown[] = []
  let isDown = false
  fakeServer({
    'GET /getNhisProductList': ({ page, search }) => {
      asked.push([page, search])
      if (isDown) throw refusal(500)
      // One product per page and a total of 3, so further pages remain after the first.
      return { products: [{ id: page }], total: 3 }
    },
  })
  let products!: ReturnType<typeof useInsurerProducts>
  mount({
    setup() {
      products = useInsurerProducts(
        async () => {},
        () => {},
      )
      return () => null
    },
  })
  await products.reset()
  products.toggle(1)
  isDown = true
  await products.more()
  isDown = false
  // Changed without a reset: the retry must still use the search of the failed request.
  products.choice.search = '휠'
  // Coming back online sets off the retry.
  dispatchEvent(new Event('online'))
  await flushPromises()
  expect(asked).toEqual([
    [1, ''],
    [2, ''],
    [2, ''],
  ])
  // The retried page is appended to the first, and product 1 stays chosen.
  expect([products.rows.length, [...products.chosen]]).toEqual([2, [1]])
})
