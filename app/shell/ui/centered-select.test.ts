// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import CenteredSelect from './CenteredSelect.vue'

const O = { key: 'o', code: 'KeyO' }

test.each([
  ['a letter chooses, closed as it is', [O], 'O'],
  ['also while Hangul is written', [{ key: 'Process', code: 'KeyX' }], 'X'],
  ['once more, the next that begins with it', [O, O], 'on'],
  ['in the open list it only marks', [{ key: 'Enter' }, O], undefined],
  ['until Enter', [{ key: 'Enter' }, O, { key: 'Enter' }], 'O'],
  ['or Tab', [{ key: 'Enter' }, O, { key: 'Tab' }], 'O'],
  ['a shortcut is none', [{ ...O, ctrlKey: true }], undefined],
])('%s', async (_, keys, chosen) => {
  const field = mount(CenteredSelect<string>, {
    props: {
      options: [{ value: '', label: '-' }, 'O', 'X', 'on'],
      'onUpdate:modelValue': (modelValue: string) => field.setProps({ modelValue }),
    },
    global: { stubs: { teleport: true } },
  })
  for (const key of keys) await field.find('button').trigger('keydown', key)
  expect(field.emitted('change')?.at(-1)?.[0]).toBe(chosen)
})
