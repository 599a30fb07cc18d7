// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import type { PickedClient } from '../../pickers/picked'
import { fieldsOf } from '../../shared/order-fields'
import { $dialog } from '@/core'
import { openedScreens, registerScreens } from '@/core/screens'
import { fakeServer } from '@/testing/fake-server'
import AutoSendSwitch from './AutoSendSwitch.vue'
import { createOrder, provideOrder } from '../record/stored-order'
import AddressFields from './AddressFields.vue'
import { takeClient } from './pick-customer'

test('of the last customer nothing stays; whoever is in charge of the order does', () => {
  const fields = fieldsOf({ name: '김하늘', number: '1', resident: '1', email: 'a@b.kr', manager: '한지우' })
  takeClient(fields, { name: '박정자', number: '2', address: '수원시', manager: '' } as PickedClient)
  expect(fields).toMatchObject({
    name: '박정자',
    number: '2',
    address: '수원시',
    resident: '',
    email: '',
    manager: '한지우',
  })
})

test.each([
  ['of the last address goes', [], ''],
  ['that was typed stays', ['04524'], '04524'],
])('a postcode %s when another address is typed', async (_, typed, kept) => {
  const region = mount(AddressFields, {
    props: { label: '주소1', postcode: '01000', address: '서울 1', detail: '' },
  })
  const [postcode, address] = region.findAll('input')
  for (const text of typed) {
    await postcode.setValue(text)
    await postcode.trigger('change')
  }
  await address.setValue('서울 2')
  await address.trigger('change')
  const updates = region.emitted('update:postcode') ?? []
  expect(updates.at(-1)).toEqual([kept])
})

test('a message that a colleague has written meanwhile is not replaced unasked', async () => {
  registerScreens({ 'expiry-message': () => Promise.resolve({ default: {} }) })
  const order = { num: 7, auto_send: 0, auto_send_message: '' }
  fakeServer({
    'GET /orderDetail/:id': () => ({ order, products: [] }),
    'POST /notification/toggle-auto-send': (input) =>
      void Object.assign(order, { auto_send: 1, auto_send_message: input.auto_send_message }),
  })
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValueOnce(null).mockResolvedValue('ok')
  const state = createOrder(7, {}, { isOrder: true })
  const page = defineComponent(() => {
    provideOrder(state)
    return () => h(AutoSendSwitch)
  })
  await mount(page).get('button').trigger('click')
  const { store } = openedScreens[0].props as { store: (text: string) => Promise<boolean> }
  order.auto_send_message = '동료의 문자'
  expect([await store('내 문자'), order.auto_send_message]).toEqual([false, '동료의 문자'])
  expect([await store('내 문자'), order.auto_send_message]).toEqual([true, '내 문자'])
  expect(question).toHaveBeenCalledTimes(2)
})
