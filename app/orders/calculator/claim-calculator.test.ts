// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { itemOfStock, lineOfItem } from '@/core/order/line-sources'
import ClaimCalculationPopup from './ClaimCalculationPopup.vue'

// The popup is attached to the document body, so one left mounted would still be found by a later
// test's queries.
enableAutoUnmount(afterEach)

test('every opening resets the quantities', async () => {
  const line = lineOfItem(itemOfStock({ name3: '시험지', price: 1000 }))
  // Mounted closed, so that the first opening is a change of show, just like the second.
  const popup = mount(ClaimCalculationPopup, {
    props: { show: false, selectedProducts: [line] },
    attachTo: document.body,
  })
  // Looks the field up on each call, because reopening may create a new element.
  const quantity = () => document.querySelector<HTMLInputElement>('[aria-label="시험지 수량"]')
  await popup.setProps({ show: true })
  document.querySelector<HTMLElement>('[aria-label="수량 늘리기"], [title="수량 늘리기"]')!.click()
  await vi.waitFor(() => expect(quantity()!.value).toBe('2'))
  await popup.setProps({ show: false })
  await popup.setProps({ show: true })
  await vi.waitFor(() => expect(quantity()!.value).toBe('1'))
})
