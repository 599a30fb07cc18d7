// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import type { PickedClient } from '../../pickers/picked'
import { fieldsOf } from '../../shared/order-fields'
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
