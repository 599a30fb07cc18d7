// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import CenteredSelect from './CenteredSelect.vue'

/**
 * `code` names the physical key, which stays the same when an input method reports `Process` as
 * the key.
 */
const O = { key: 'o', code: 'KeyO' }

// Each case lists the keys pressed and the value of the last change; undefined means that no
// change was emitted.
test.each([
  ['a letter selects in the closed list', [O], 'O'],
  ['a letter selects in Hangul mode, too', [{ key: 'Process', code: 'KeyX' }], 'X'],
  ['the same letter again selects the next match', [O, O], 'on'],
  ['a letter only highlights in the open list', [{ key: 'Enter' }, O], undefined],
  ['Enter selects the highlighted option', [{ key: 'Enter' }, O, { key: 'Enter' }], 'O'],
  ['Tab selects the highlighted option', [{ key: 'Enter' }, O, { key: 'Tab' }], 'O'],
  ['a shortcut selects nothing', [{ ...O, ctrlKey: true }], undefined],
])('%s', async (_, keys, chosen) => {
  // Feeds each chosen value back like a parent with `v-model`; the second O needs it to move on
  // from the current option.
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
