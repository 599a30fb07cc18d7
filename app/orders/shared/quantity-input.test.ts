// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { reactive } from 'vue'
import { expect, test } from 'vitest'
import { itemOfStock, lineOfItem } from '@/core/order/line-sources'
import QuantityInput from './QuantityInput.vue'

// Rows without a number are refused: the line stays at 1, the pasted text remains and the field is
// invalid. An empty field counts as 1.
test.each([['1,200', 1200], ['2박스', 2], ['', 1], ['12.5'], ['-5'], ['5만'], ['01012345678']])(
  '"%s" pasted as a quantity is %s',
  async (pasted, quantity?: number) => {
    const line = reactive(lineOfItem(itemOfStock({ name3: '알코올 솜' })))
    const field = mount(QuantityInput, { props: { line } }).get('input')
    // Setting the value fires only the input event, so the change event has to follow separately.
    await field.setValue(pasted)
    await field.trigger('change')
    const { value, validity } = field.element as HTMLInputElement
    expect([line.quantity, value, validity.valid]).toEqual([
      quantity ?? 1,
      String(quantity ?? pasted),
      quantity !== undefined,
    ])
  },
)
