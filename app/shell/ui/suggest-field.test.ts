// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import SuggestField from './SuggestField.vue'

const DOWN = { key: 'ArrowDown' }
const UP = { key: 'ArrowUp' }
const ENTER = { key: 'Enter' }

// Strings are typed and objects are key presses, in order; the last value is the item chosen, or
// undefined for none. Four Downs stop at '다', the last of three items, so one Up gives '나'.
test.each([
  ['Enter without a highlight keeps the text', {}, [ENTER], undefined],
  ['the first arrow highlights in the open list', {}, [DOWN, ENTER], '가'],
  ['arrows stop at both ends', {}, [DOWN, DOWN, DOWN, DOWN, UP, ENTER], '나'],
  ['Enter after typing keeps the text', {}, ['ㄱ', ENTER], undefined],
  ['markFirst: Enter after typing chooses the first', { markFirst: true }, ['ㄱ', ENTER], '가'],
  ['markFirst: blanks highlight nothing', { markFirst: true }, [' ', ENTER], undefined],
  ['Enter that ends a syllable chooses nothing', {}, [DOWN, { ...ENTER, isComposing: true }], undefined],
  ['typing removes the highlight', {}, [DOWN, 'ㄱ', ENTER], undefined],
  ['onlyTyped: no suggestions before typing', { onlyTyped: true }, [DOWN, DOWN, ENTER], undefined],
  ['onlyTyped: suggestions after typing', { onlyTyped: true }, ['ㄱ', DOWN, ENTER], '가'],
  ['a second Enter chooses nothing', {}, [DOWN, ENTER, ENTER], '가'],
])('%s', async (_, props, keys, chosen) => {
  const field = mount(SuggestField<string>, {
    props: { modelValue: '', items: ['가', '나', '다'], ...props },
    global: { stubs: { teleport: true } },
  })
  const input = field.find('input')
  await input.trigger('focus')
  // Awaiting each step lets Vue render the result before the next key arrives.
  for (const key of keys)
    await (typeof key === 'string' ? input.setValue(key) : input.trigger('keydown', key))
  // `emitted` gives undefined for an event that never fired. Otherwise the list must hold exactly
  // one call, so a second Enter that chose again would fail here.
  expect(field.emitted('choose')).toEqual(chosen && [[chosen]])
})
