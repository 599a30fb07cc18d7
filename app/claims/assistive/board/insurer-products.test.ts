// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeServer, refusal } from '@/testing/fake-server'
import { useInsurerProducts } from './useInsurerProducts'

test('more products that did not come are read again as they were asked for, and what was chosen stays', async () => {
  const asked: unknown[] = []
  let isDown = false
  fakeServer({
    'GET /getNhisProductList': ({ page, search }) => {
      asked.push([page, search])
      if (isDown) throw refusal(500)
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
  products.choice.search = '휠'
  dispatchEvent(new Event('online'))
  await flushPromises()
  expect(asked).toEqual([
    [1, ''],
    [2, ''],
    [2, ''],
  ])
  expect([products.rows.length, [...products.chosen]]).toEqual([2, [1]])
})
