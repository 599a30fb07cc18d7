// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import DateField from './DateField.vue'

test('a whole day counts as soon as it is typed, half a one or one out of reach does not', async () => {
  const field = mount(DateField, { props: { min: '2026-01-01' } })
  for (const typed of ['2026010', '20251231', '20260102']) await field.find('input').setValue(typed)
  expect(field.emitted('update:modelValue')).toEqual([['2026-01-02']])
})
