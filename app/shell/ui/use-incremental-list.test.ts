/*
 * Checks that a long list is drawn a few items at a time, one step per animation frame. The
 * stubbed requestAnimationFrame only collects its callbacks, so the tests run each frame by hand.
 * The lists live in effect scopes instead of components.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, reactive } from 'vue'
import { useIncrementalList } from './useIncrementalList'

afterEach(() => vi.unstubAllGlobals())

test('a long list is drawn in steps, an added item at once', () => {
  const frames: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (work: () => void) => frames.push(work))
  const all = reactive([1, 2, 3, 4, 5])
  const drawn = effectScope().run(() => useIncrementalList(() => all, 2))!
  expect(drawn.value).toEqual([1, 2])
  while (frames.length) frames.shift()!()
  expect(drawn.value).toEqual(all)
  all.push(6)
  expect(drawn.value).toEqual(all)
  all.splice(0, 5)
  expect(drawn.value).toEqual([6])
})

test('each frame extends one of two long lists; a disposed one does not block the other', () => {
  const frames: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (work: () => void) => frames.push(work))
  const scope = effectScope()
  const first = scope.run(() => useIncrementalList(() => [1, 2, 3, 4, 5], 2))!
  const second = effectScope().run(() => useIncrementalList(() => [1, 2, 3], 2))!
  // One frame serves only one list: the first grows from 2 to 4 items while the second waits.
  frames.shift()!()
  expect([first.value.length, second.value.length]).toEqual([4, 2])
  scope.stop()
  while (frames.length) frames.shift()!()
  expect(second.value).toEqual([1, 2, 3])
})
