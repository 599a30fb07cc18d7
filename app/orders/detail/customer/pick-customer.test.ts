import { expect, test } from 'vitest'
import type { PickedClient } from '../../pickers/picked'
import { fieldsOf } from '../record/order-fields'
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
