// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { reactive } from 'vue'
import { expect, test } from 'vitest'
import { itemOfStock, lineOfItem } from '@/core/order/line-sources'
import QuantityInput from './QuantityInput.vue'

test.each([
  ['1,200', 1200],
  ['2박스', 2],
  ['12.5', 12],
  ['-5', 1],
])('"%s" pasted as a quantity is %i', async (pasted, quantity) => {
  const line = reactive(lineOfItem(itemOfStock({ name3: '알코올 솜' })))
  const field = mount(QuantityInput, { props: { line } }).get('input')
  await field.setValue(pasted)
  await field.trigger('change')
  expect([line.quantity, field.element.value]).toEqual([quantity, String(quantity)])
})
