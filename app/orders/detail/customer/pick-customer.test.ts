// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, reactive } from 'vue'
import type { PickedClient } from '../../pickers/picked'
import { fieldsOf } from '../../shared/order-fields'
import { $dialog } from '@/core'
import { openedScreens, registerScreens } from '@/core/dialogs/screens'
import { fakeServer } from '@/testing/fake-server'
import AutoSendSwitch from './AutoSendSwitch.vue'
import { createOrderEditor, provideOrder } from '../record/order-editor'
import AddressFields from './AddressFields.vue'
import { fillFromClient } from './pick-customer'

// Starts from a form that belongs to another customer, so name and number both differ from the
// picked client. Resident and email are missing from the picked record, which shows that they are
// emptied and not just overwritten.
test('a new customer replaces all data of the last one except the manager', () => {
  const fields = fieldsOf({ name: '김하늘', number: '1', resident: '1', email: 'a@b.kr', manager: '한지우' })
  // The empty manager counts as a value and overwrites the form's manager at first. The order's
  // own manager is then put back.
  fillFromClient(fields, { name: '박정자', number: '2', address: '수원시', manager: '' } as PickedClient)
  expect(fields).toMatchObject({
    name: '박정자',
    number: '2',
    address: '수원시',
    resident: '',
    email: '',
    manager: '한지우',
  })
})

// Each row gives the end of the test name, the steps in order and the postcode expected after the
// last one. The start is always postcode 01000 with address 서울 1.
test.each<[string, steps: ['postcode' | 'address' | 'left', string?][], kept: string]>([
  ['of the last address is cleared', [['address', '서울 2']], ''],
  [
    'typed just before stays',
    [
      ['postcode', '04524'],
      ['address', '서울 2'],
    ],
    '04524',
  ],
  [
    'typed between two edits of the address stays',
    [
      ['address', '서울 2'],
      ['postcode', '04524'],
      ['address', '서울 2-1'],
    ],
    '04524',
  ],
  [
    'typed for an earlier address is cleared',
    [
      ['postcode', '04524'],
      ['address', '서울 2'],
      ['address', '부산 3'],
    ],
    '',
  ],
  ['corrected earlier is cleared', [['postcode', '01001'], ['left'], ['address', '부산 3']], ''],
])('after a new address is typed, a postcode %s', async (_, steps, kept) => {
  // Reactive, so that a value sent up by the component comes back to it as a new prop, as in a
  // real parent.
  const fields = reactive({ postcode: '01000', address: '서울 1', detail: '' })
  const region = mount(() =>
    h(AddressFields, {
      label: '주소1',
      ...fields,
      'onUpdate:postcode': (text: string) => (fields.postcode = text),
      'onUpdate:address': (text: string) => (fields.address = text),
    }),
  )
  const inputs = region.findAll('input')
  for (const [step, text] of steps) {
    // The first input is the postcode and the second the address. The step "left" has no text and
    // sends focusout from the postcode input, which separates a finished correction from one made
    // just before the address.
    const input = inputs[step === 'address' ? 1 : 0]
    await (step === 'left' ? input.trigger('focusout') : input.setValue(text))
  }
  expect(fields.postcode).toBe(kept)
})

test('a message that a colleague has changed is replaced only after a confirmation', async () => {
  // An empty screen is enough here, because the test calls the store function from its props
  // directly.
  registerScreens({ 'expiry-message': () => Promise.resolve({ default: {} }) })
  const order = { num: 7, auto_send: 0, auto_send_message: '' }
  fakeServer({
    'GET /orderDetail/:id': () => ({ order, products: [] }),
    'POST /notification/toggle-auto-send': (input) =>
      void Object.assign(order, { auto_send: 1, auto_send_message: input.auto_send_message }),
  })
  // The first question is dismissed and later ones are accepted.
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValueOnce(null).mockResolvedValue('ok')
  const state = createOrderEditor(7, {}, { isOrder: true })
  const page = defineComponent(() => {
    provideOrder(state)
    return () => h(AutoSendSwitch)
  })
  await mount(page).get('button').trigger('click')
  const { store } = openedScreens[0].props as { store: (text: string) => Promise<boolean> }
  // Changes the server's order after the page has read it, as a colleague's save would.
  order.auto_send_message = '동료의 문자'
  expect([await store('내 문자'), order.auto_send_message]).toEqual([false, '동료의 문자'])
  expect([await store('내 문자'), order.auto_send_message]).toEqual([true, '내 문자'])
  expect(question).toHaveBeenCalledTimes(2)
})
