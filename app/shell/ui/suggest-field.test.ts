// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import SuggestField from './SuggestField.vue'

const DOWN = { key: 'ArrowDown' }
const UP = { key: 'ArrowUp' }
const ENTER = { key: 'Enter' }

test.each([
  ['Enter alone leaves what stands there', {}, [ENTER], undefined],
  ['the first arrow opens nothing that is open', {}, [DOWN, ENTER], '가'],
  ['arrows stop at both ends', {}, [DOWN, DOWN, DOWN, DOWN, UP, ENTER], '나'],
  ['after typing Enter leaves the text', {}, ['ㄱ', ENTER], undefined],
  ['unless the field only searches', { markFirst: true }, ['ㄱ', ENTER], '가'],
  ['where blanks search for nothing', { markFirst: true }, [' ', ENTER], undefined],
  ['Enter that ends a syllable chooses nothing', {}, [DOWN, { ...ENTER, isComposing: true }], undefined],
  ['typing unmarks', {}, [DOWN, 'ㄱ', ENTER], undefined],
  ['nothing is suggested before something was typed', { onlyTyped: true }, [DOWN, DOWN, ENTER], undefined],
  ['but then it is', { onlyTyped: true }, ['ㄱ', DOWN, ENTER], '가'],
  ['what was chosen is chosen once', {}, [DOWN, ENTER, ENTER], '가'],
])('%s', async (_, props, keys, chosen) => {
  const field = mount(SuggestField<string>, {
    props: { modelValue: '', items: ['가', '나', '다'], ...props },
    global: { stubs: { teleport: true } },
  })
  const input = field.find('input')
  await input.trigger('focus')
  for (const key of keys)
    await (typeof key === 'string' ? input.setValue(key) : input.trigger('keydown', key))
  expect(field.emitted('choose')).toEqual(chosen && [[chosen]])
})
