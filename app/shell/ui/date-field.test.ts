// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import DateField from './DateField.vue'

test('a whole day counts as soon as it is typed, half a one or one out of reach does not', async () => {
  const field = mount(DateField, { props: { min: '2026-01-01' } })
  const input = field.find('input')
  for (const typed of ['2026010', '20251231', '20260102']) {
    input.element.value = typed
    await input.trigger('input')
  }
  expect(field.emitted('update:modelValue')).toEqual([['2026-01-02']])
})
