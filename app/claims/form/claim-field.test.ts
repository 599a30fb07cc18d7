// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { createApp, h, ref } from 'vue'
import ClaimField from './ClaimField.vue'

test.each([
  ['12.5', '12'],
  ['0', '0'],
  ['', ''],
])('a typed count of "%s" is stored as "%s"', (typed, stored) => {
  // The stored value carries a unit, while the input is expected to show only the number.
  const text = ref('4회')
  const app = createApp(() =>
    h(ClaimField, {
      label: '혈당검사횟수',
      kind: 'count',
      modelValue: text.value,
      'onUpdate:modelValue': (value: string) => (text.value = value),
    }),
  )
  app.mount(document.body.appendChild(document.createElement('div')))
  const input = document.querySelector('input')!
  expect(input.value).toBe('4')
  // An empty `typed` starts at 0, so the loop runs once and clears the field. Otherwise the first
  // key replaces the old "4", and later keys are appended to whatever the field shows by then,
  // including its own corrections.
  for (let end = typed ? 1 : 0; end <= typed.length; end++) {
    // Like a person, one key after the other.
    input.value = end > 1 ? input.value + typed[end - 1] : typed.slice(0, end)
    input.dispatchEvent(new Event('input'))
  }
  input.dispatchEvent(new Event('change'))
  expect(text.value).toBe(stored)
  app.unmount()
})
